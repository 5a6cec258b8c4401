import { Directive, inject, Input } from '@angular/core';
import { ExternalLinks } from '../external-links.ts';

/** Shows formatted text from outside, through the sanitiser. Its links don't take the application's window. */
@Directive({
  selector: '[outsideHtml]',
  host: { class: 'outside-html', '[innerHTML]': 'outsideHtml ?? ""', '(click)': 'followLink($event)' },
})
export class OutsideHtmlDirective {
  private readonly externalLinks = inject(ExternalLinks);

  @Input() outsideHtml?: string;

  protected followLink(event: Event): void {
    const link = (event.target as Element).closest('[href]');
    if (!link) return;
    event.preventDefault();
    const address = link.getAttribute('href') ?? '';
    if (/^https?:/i.test(address)) this.externalLinks.open(address);
  }
}
