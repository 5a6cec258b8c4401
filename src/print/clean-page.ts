import DOMPurify from 'dompurify';

/** A whole document with its markup and styles, but nothing that runs or leads away. */
export function cleanPage(html: string): string {
  return DOMPurify.sanitize(html, {
    WHOLE_DOCUMENT: true,
    ADD_TAGS: ['meta'],
    ADD_ATTR: ['charset'],
    FORBID_TAGS: ['form'],
  });
}
