import { checkNumberMultiple, encodeRaster, type Raster, rasterOf } from './esc-pos.ts';
import { within } from './within.ts';

/** Dots of the printer for a pixel of the page. */
const PRINTER_SCALE = 1.33;
const PRINTER_STYLE =
  'table{border-spacing: 0;border-collapse: unset} table td {height: 0 !important;} td + td {padding-left: 0.3em}';
/** Such as a web address, which may break anywhere. */
const LONG_WORD = /\S{21}/;
const IMAGE_WAIT_MS = 3000;
const DRAWING_TIMEOUT_MS = 20_000;
/** Lines wrap as they were measured. In one go: a capture in slices never ends in WebKit. */
const CAPTURE = { dpr: 1, backgroundColor: '#fff', reconcile: true, fast: true };

export interface DrawnPage {
  canvas: HTMLCanvasElement;
  /** What the picture says, row by row. */
  text: string;
}

/** The rasteriser is large; asking early saves the first ticket the wait. */
export const loadRasteriser = () => import('@zumer/snapdom');

export const forPaper = (html: string): string => `<style>${PRINTER_STYLE}</style>${html}`;

/** Out of sight, and out of reach of the application's styles, until its host is removed. */
export async function placePage(
  html: string,
  width: string,
): Promise<{ page: HTMLElement; shrinkage: number }> {
  const host = Object.assign(document.createElement('div'), { inert: true });
  host.style.cssText = 'all:initial;position:fixed;top:0;left:-200vw;width:100vw;contain:layout style';
  const page = Object.assign(document.createElement('div'), { innerHTML: html });
  page.style.cssText = `width:${width};background:#fff;color:#000;font-family:sans-serif;overflow-wrap:break-word`;
  const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (LONG_WORD.test(text.nodeValue!)) text.parentElement!.style.overflowWrap = 'anywhere';
  }
  host.attachShadow({ mode: 'open' }).append(page);
  document.body.append(host);
  const images = Array.from(page.querySelectorAll('img'), (image) => image.decode());
  await within(IMAGE_WAIT_MS, Promise.allSettled(images));
  const shrinkage = page.clientWidth / page.scrollWidth || 1;
  if (shrinkage < 1) page.style.width = `${page.scrollWidth}px`;
  return { page, shrinkage };
}

/** Draws a cleaned page, `width` wide in CSS, on white. Words stay whole: one that needs more room is drawn smaller. */
export async function drawPage(html: string, width: string, scale: number): Promise<DrawnPage> {
  const { snapdom } = await loadRasteriser();
  const { page, shrinkage } = await placePage(html, width);
  try {
    const drawing = snapdom.toCanvas(page, { ...CAPTURE, scale: scale * shrinkage });
    const canvas = await within(DRAWING_TIMEOUT_MS, drawing);
    if (!canvas) throw new Error('The page could not be drawn.');
    return {
      canvas,
      text: page.innerText
        .replace(/\t+/g, ' ')
        .replace(/ *\n\s*/g, '\n')
        .trim(),
    };
  } finally {
    (page.getRootNode() as ShadowRoot).host.remove();
  }
}

/** A page as a receipt printer takes it. */
export async function pageAsRaster(html: string, width: string): Promise<{ raster: Raster; text: string }> {
  const { canvas, text } = await drawPage(forPaper(html), width, PRINTER_SCALE);
  const [across, down] = [canvas.width, canvas.height].map((size) => checkNumberMultiple(size) || 8);
  const paper = Object.assign(document.createElement('canvas'), { width: across, height: down });
  const context = paper.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, across, down);
  context.drawImage(canvas, 0, 0);
  const raster = rasterOf(context.getImageData(0, 0, across, down));
  // Safari keeps a canvas's memory until it is made empty.
  canvas.width = paper.width = 0;
  return { raster, text };
}

/** The same with the printer's commands. */
export async function pageAsDots(html: string, width: string): Promise<{ bytes: Uint8Array; text: string }> {
  const { raster, text } = await pageAsRaster(html, width);
  return { bytes: encodeRaster(raster), text };
}
