// What a test printer makes of the bytes that it is sent.
import { crc32, deflateSync } from 'node:zlib';
import { HIGH_SIGNS } from '../../src/platform/printing/esc-pos.ts';

export interface Paper {
  text: string;
  /** A PNG as a data URL; empty when nothing came as dots. */
  picture: string;
  cuts: number;
  drawer: boolean;
}

const [LF, ESC, GS] = [0x0a, 0x1b, 0x1d];
/** Commands by their second byte, with their whole length. */
const LENGTHS: Partial<Record<string, number>> = { '@': 2, t: 3, p: 5, V: 4 };

export function readPaper(bytes: Buffer): Paper {
  const paper = { text: '', picture: '', cuts: 0, drawer: false };
  const rows: Buffer[] = [];
  for (let at = 0; at < bytes.length;) {
    const [byte, command] = [bytes[at], String.fromCharCode(bytes[at + 1])];
    if (byte === GS && command === 'v' && at + 8 <= bytes.length) {
      const [width, height] = [bytes.readUInt16LE(at + 4), bytes.readUInt16LE(at + 6)];
      at += 8;
      for (let row = 0; row < height && at + width <= bytes.length; row++)
        rows.push(bytes.subarray(at, (at += width)));
    } else if (byte === ESC || byte === GS) {
      paper.drawer ||= command === 'p';
      if (command === 'V') paper.cuts++;
      at += LENGTHS[command] ?? 2;
    } else {
      if (byte >= 0x20 || byte === LF) paper.text += HIGH_SIGNS[byte - 0x80] ?? String.fromCharCode(byte);
      at++;
    }
  }
  return { ...paper, text: paper.text.replace(/ +$/gm, '').replace(/^\n+|\n+$/g, ''), picture: pngOf(rows) };
}

/** One bit a dot, where a set one is black. */
function pngOf(rows: Buffer[]): string {
  if (!rows.length) return '';
  const number = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex');
  const chunk = (type: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(type), data]);
    return Buffer.concat([number(data.length), content, number(crc32(content))]);
  };
  const png = Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', Buffer.concat([number(rows[0].length * 8), number(rows.length), Buffer.of(1, 0, 0, 0, 0)])),
    chunk(
      'IDAT',
      deflateSync(Buffer.concat(rows.flatMap((row) => [Buffer.of(0), row.map((dots) => ~dots)]))),
    ),
    chunk('IEND', Buffer.of()),
  ]);
  return `data:image/png;base64,${png.toString('base64')}`;
}

const ENTITIES: Partial<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' };

/** The words of HTML or XML, a line for each row. */
export function linesOfMarkup(markup: string): string[] {
  return markup
    .replace(/<(style|title)[^]*?<\/\1>/gi, '')
    .replace(/<\/t[dh]>/gi, ' ')
    .replace(/<(br|\/tr|\/p|\/div|\/h\d)[^>]*>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(#?)(\w+);/g, (all, numbered: string, name: string) =>
      numbered ? String.fromCharCode(Number(name)) : (ENTITIES[name] ?? all),
    )
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean);
}
