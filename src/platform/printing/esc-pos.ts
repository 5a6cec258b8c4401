// The bytes that receipt printers take. Plain TypeScript: the demo's print service and the benchmark use it too.

/** What a canvas gives: four bytes a dot, row by row. */
export interface Picture {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

const [LF, ESC, GS] = [0x0a, 0x1b, 0x1d];
const INITIALISE = [ESC, 0x40];
const WINDOWS_1252 = [ESC, 0x74, 16];
const FEED_AND_CUT = [GS, 0x56, 66, 0];
/** Prints as a question mark. */
const UNKNOWN = 0x3f;
/** Printers hold only so many rows of a picture at once. */
const BAND_ROWS = 1024;
/** The signs of Windows-1252 from 0x80 on, where it isn't Latin-1. */
export const HIGH_SIGNS = '€?‚ƒ„…†‡ˆ‰Š‹Œ?Ž??‘’“”•–—˜™š›œ?žŸ';

export const INITIALISE_AND_CUT = Uint8Array.of(...INITIALISE, ...FEED_AND_CUT);
export const BEGIN_TEXT = Uint8Array.of(...INITIALISE, ...WINDOWS_1252);

/** One byte a character, so that columns stay in line. No control byte gets through. */
function byteOf(code: number): number {
  if ((code >= 0x20 && code < 0x7f) || (code >= 0xa0 && code <= 0xff)) return code;
  if (code < 0xa0) return 0x20;
  const sign = String.fromCharCode(code);
  const high = HIGH_SIGNS.indexOf(sign);
  if (high >= 0) return 0x80 + high;
  const plain = sign.normalize('NFKD').charCodeAt(0);
  return plain >= 0x20 && plain < 0x7f ? plain : UNKNOWN;
}

/** Whether every letter has a sign of its own, or a plain one that is much like it. */
export const canWrite = (line: string): boolean =>
  line.split('').every((sign) => sign === '?' || byteOf(sign.charCodeAt(0)) !== UNKNOWN);

/** Text whose line breaks are meant. */
export function textBytes(text: string): Uint8Array {
  return Uint8Array.from(text.split(''), (sign) => (sign === '\n' ? LF : byteOf(sign.charCodeAt(0))));
}

/** Each page is followed by a cut. */
export function encodeText(pages: readonly (readonly string[])[]): Uint8Array {
  let size = BEGIN_TEXT.length;
  for (const lines of pages) {
    size += lines.length + 1 + FEED_AND_CUT.length;
    for (const line of lines) size += line.length;
  }
  const bytes = new Uint8Array(size);
  bytes.set(BEGIN_TEXT);
  let at = BEGIN_TEXT.length;
  for (const lines of pages) {
    for (const line of lines) {
      for (let index = 0; index < line.length; index++) bytes[at++] = byteOf(line.charCodeAt(index));
      bytes[at++] = LF;
    }
    bytes[at++] = LF;
    bytes.set(FEED_AND_CUT, at);
    at += FEED_AND_CUT.length;
  }
  return bytes;
}

/** What prints of a picture: eight dots a byte, row by row. */
export interface Raster {
  width: number;
  height: number;
  dots: Uint8Array;
}

/** Of an opaque picture whose width is a multiple of 8. What is darker than mid grey prints. */
export function rasterOf({ width, height, data }: Picture): Raster {
  const colours = new Int32Array(data.buffer, data.byteOffset, width * height);
  const dots = new Uint8Array(colours.length / 8);
  for (let at = 0; at < dots.length; at++) dots[at] = eightDots(colours, 8 * at);
  return { width, height, dots };
}

/** A picture, then a cut. */
export function encodeRaster({ width, height, dots }: Raster): Uint8Array {
  const rowBytes = width / 8;
  const end = [LF, LF, LF, ...FEED_AND_CUT];
  const bytes = new Uint8Array(
    INITIALISE.length + Math.ceil(height / BAND_ROWS) * 8 + dots.length + end.length,
  );
  bytes.set(INITIALISE);
  let at = INITIALISE.length;
  for (let top = 0; top < height; top += BAND_ROWS) {
    const rows = Math.min(BAND_ROWS, height - top);
    bytes.set([GS, 0x76, 0x30, 0, rowBytes & 0xff, rowBytes >> 8, rows & 0xff, rows >> 8], at);
    bytes.set(dots.subarray(top * rowBytes, (top + rows) * rowBytes), at + 8);
    at += 8 + rows * rowBytes;
  }
  bytes.set(end, at);
  return bytes;
}

export const encodePicture = (picture: Picture): Uint8Array => encodeRaster(rasterOf(picture));

function eightDots(dots: Int32Array, first: number): number {
  let byte = 0;
  for (let dot = first; dot < first + 8; dot++) {
    const colour = dots[dot];
    byte <<= 1;
    // White, which most of a ticket is.
    if (colour === -1) continue;
    const brightness = (colour & 0xff) * 77 + ((colour >> 8) & 0xff) * 150 + ((colour >> 16) & 0xff) * 29;
    if (brightness < 128 * 256) byte |= 1;
  }
  return byte;
}

/** `code` lists the bytes as decimal numbers, such as "{27, 112, 0, 25, 250}". */
export function encodeDrawerPulse(code: string): Uint8Array {
  const numbers = code.split(/[^a-z\d]+/i).filter(Boolean);
  return Uint8Array.of(...INITIALISE, ...numbers.map(Number));
}

/** The nearest multiple of 8; a remainder of 4 goes up. */
export const checkNumberMultiple = (size: number): number => Math.round(size / 8) * 8;

export const inBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
