import { drawPage } from '../platform/printing/html-picture.ts';
import { enlargeCells } from '../platform/printing/page-markup.ts';

/** In millimetres. There is no margin at the top. */
const PAGE = { width: 80, height: 230, margin: 2 };
const PIXELS_PER_MM = 96 / 25.4;
const SCALE = 2;
const ENLARGEMENT = 1.8;

/** A receipt as it is shown and saved: with larger letters and more air than on a till roll. */
export function adjustStyle(html: string): string {
  return enlargeCells(html, ENLARGEMENT, (page) => {
    for (const element of Array.from(page.querySelectorAll<HTMLElement>('tr, th, td, div'))) {
      element.style.borderBottom = 'none';
      if (element.localName === 'td') element.style.height = '20px';
    }
  });
}

/** The receipt as a picture, which keeps every script and currency sign, on as many pages as it needs. */
export async function receiptPdf(html: string): Promise<Blob> {
  const width = PAGE.width - 2 * PAGE.margin;
  const [{ jsPDF }, { canvas }] = await Promise.all([
    import('jspdf'),
    drawPage(html, `${Math.round(width * PIXELS_PER_MM)}px`, SCALE),
  ]);
  const pdf = new jsPDF({ unit: 'mm', format: [PAGE.width, PAGE.height], orientation: 'portrait' });
  const dotsPerMm = canvas.width / width;
  for (let top = 0; top < canvas.height;) {
    const height = pageHeightFrom(canvas, top, Math.floor((PAGE.height - PAGE.margin) * dotsPerMm));
    const part = Object.assign(document.createElement('canvas'), { width: canvas.width, height });
    part.getContext('2d')!.drawImage(canvas, 0, -top);
    if (top) pdf.addPage();
    pdf.addImage(part.toDataURL('image/jpeg', 1), 'JPEG', PAGE.margin, 0, width, height / dotsPerMm);
    top += height;
  }
  return pdf.output('blob');
}

/** A page ends at a white row where it can, and not in the middle of a line or a code. */
function pageHeightFrom(canvas: HTMLCanvasElement, top: number, most: number): number {
  if (canvas.height - top <= most) return canvas.height - top;
  const { data } = canvas.getContext('2d')!.getImageData(0, top, canvas.width, most);
  const rowSize = canvas.width * 4;
  for (let height = most; height > most / 2; height--) {
    if (data.subarray((height - 1) * rowSize, height * rowSize).every((value) => value === 255))
      return height;
  }
  return most;
}
