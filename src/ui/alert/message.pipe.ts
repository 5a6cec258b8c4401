import { inject, Pipe, type PipeTransform } from '@angular/core';
import { DomSanitizer, type SafeHtml } from '@angular/platform-browser';
import createPurifier from 'dompurify';

const FORMATTING = 'b strong i em br p ul ol li span div table thead tbody tfoot tr th td'.split(' ');
/** Whatever lets a style fetch something, and the escapes that could spell it differently. */
const FETCHING_STYLE = /(url|src|image|image-set)\(|\\/i;

// An instance of its own, because hooks hold for all users of one.
const purifier = createPurifier(window);
purifier.addHook('uponSanitizeAttribute', (_, attribute) => {
  if (attribute.attrName === 'style' && FETCHING_STYLE.test(attribute.attrValue)) attribute.keepAttr = false;
});

/** The message of an alert with nothing left in it but formatting. */
@Pipe({ name: 'message' })
export class MessagePipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(
    html: string | null | undefined,
    styles: 'keep styles' | 'drop styles' = 'keep styles',
  ): SafeHtml {
    const clean = purifier.sanitize(html ?? '', {
      ALLOWED_TAGS: FORMATTING,
      ALLOWED_ATTR: styles === 'keep styles' ? ['class', 'width', 'style'] : ['class', 'width'],
      ALLOW_DATA_ATTR: false,
      ALLOW_ARIA_ATTR: false,
    });
    return this.sanitizer.bypassSecurityTrustHtml(clean);
  }
}
