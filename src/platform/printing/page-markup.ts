// Changes to a rendered page on its way to paper.

const REPORT_ENLARGEMENT = 1.75;

/** The outlet's logo as a data URL, once the session has read it. */
const outletLogo = (): string => (globalThis as { veltra?: { logo?: string } }).veltra?.logo ?? '';

/** Puts the logo in place of the first "{logo}". No guest reads the tag, also where the outlet has no logo. */
export function withLogo(html: string, logo = outletLogo()): string {
  const image = logo && `<img src="${logo.replaceAll('"', '%22')}" alt="" width="100%">`;
  return html.replace('{logo}', () => image).replaceAll('{logo}', '');
}

/** The page with the font of every cell that has a size enlarged; `restyle` may change more. */
export function enlargeCells(html: string, factor: number, restyle?: (page: Document) => void): string {
  const page = new DOMParser().parseFromString(html, 'text/html');
  for (const { style } of Array.from(page.querySelectorAll('td'))) {
    if (style.fontSize.endsWith('px')) style.fontSize = `${parseFloat(style.fontSize) * factor}px`;
  }
  restyle?.(page);
  return page.documentElement.outerHTML;
}

/** A report with the point sizes of its style block enlarged for a picture printer. */
export function enlargeReport(html: string): string {
  return html.replace(/<style[^]*<\/style>/, (block) =>
    block.replace(/\b(\d{1,4}(?:\.\d{1,4})?)pt/g, (_, size: string) => {
      return `${Number((Number(size) * REPORT_ENLARGEMENT).toFixed(6))}pt`;
    }),
  );
}
