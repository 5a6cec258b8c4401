import { checkNumberMultiple, encodePicture } from './esc-pos.ts';
import { within } from './within.ts';

/** Dots of the printer for a pixel of the page. */
const PRINTER_SCALE = 1.33;
const PRINTER_STYLE = 'table{border-spacing: 0;border-collapse: unset} table td {height: 0 !important;}';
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

/** Draws a cleaned page on white, at a CSS `width`, out of sight and out of reach of the application's styles. */
export async function drawPage(html: string, width: string, scale: number): Promise<DrawnPage> {
  const { snapdom } = await loadRasteriser();
  const host = Object.assign(document.createElement('div'), { inert: true });
  host.style.cssText = 'all:initial;position:fixed;top:0;left:-200vw;width:100vw;contain:layout style';
  const page = Object.assign(document.createElement('div'), { innerHTML: html });
  page.style.cssText = `width:${width};background:#fff;color:#000;font-family:sans-serif;overflow-wrap:anywhere`;
  host.attachShadow({ mode: 'open' }).append(page);
  document.body.append(host);
  try {
    const images = Array.from(page.querySelectorAll('img'), (image) => image.decode());
    await within(IMAGE_WAIT_MS, Promise.allSettled(images));
    const canvas = await within(DRAWING_TIMEOUT_MS, snapdom.toCanvas(page, { ...CAPTURE, scale }));
    if (!canvas) throw new Error('The page could not be drawn.');
    return {
      canvas,
      text: page.innerText
        .replace(/\t+/g, ' ')
        .replace(/ *\n\s*/g, '\n')
        .trim(),
    };
  } finally {
    host.remove();
  }
}

/** A page as the bytes of a picture for a receipt printer. */
export async function pageAsDots(html: string, width: string): Promise<{ bytes: Uint8Array; text: string }> {
  const { canvas, text } = await drawPage(`<style>${PRINTER_STYLE}</style>${html}`, width, PRINTER_SCALE);
  const [across, down] = [canvas.width, canvas.height].map((size) => checkNumberMultiple(size) || 8);
  const paper = Object.assign(document.createElement('canvas'), { width: across, height: down });
  const context = paper.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, across, down);
  context.drawImage(canvas, 0, 0);
  const bytes = encodePicture(context.getImageData(0, 0, across, down));
  // Safari keeps a canvas's memory until it is made empty.
  canvas.width = paper.width = 0;
  return { bytes, text };
}
