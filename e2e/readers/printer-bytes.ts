// What we send to printers, as other people's programs read it.
import { equal } from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

interface Raster {
  width: number;
  height: number;
  getPixel(x: number, y: number): number;
}

interface Parsed {
  tree: { ascii?: string; fn?: string; offset: number; length: number }[];
  entries: ({ type: 'text'; data: Buffer } | { type: 'raster'; data: Raster })[];
}

const npos = createRequire(import.meta.url)('npos') as {
  parser(): { parse(bytes: Buffer): Promise<Parsed> };
};

/** The commands, such as "GS V", and the pictures. Rejects an unknown command and one that is cut off. */
export async function readEscPos(
  bytes: Uint8Array,
): Promise<{ commands: string[]; texts: string[]; pictures: Raster[] }> {
  const sent = Buffer.from(bytes);
  const { tree, entries } = await npos.parser().parse(sent);
  const last = tree[tree.length - 1];
  equal(last.offset + last.length, sent.length, 'The last command must end at the last byte.');
  return {
    commands: tree.flatMap(({ ascii, fn }) => (ascii && fn ? [`${ascii} ${fn}`] : [])),
    texts: entries.flatMap((entry) => (entry.type === 'text' ? [entry.data.toString('latin1')] : [])),
    pictures: entries.flatMap((entry) => (entry.type === 'raster' ? [entry.data] : [])),
  };
}

export const isInstalled = (program: string): boolean => spawnSync('which', [program]).status === 0;

/** What a shell command prints, in a folder that holds `content` as the file "given". */
function outputOf(command: string, content: Uint8Array): string {
  const folder = mkdtempSync(join(tmpdir(), 'printed-'));
  try {
    writeFileSync(join(folder, 'given'), content);
    return spawnSync(command, { cwd: folder, shell: true, encoding: 'utf8' }).stdout.trim();
  } finally {
    rmSync(folder, { recursive: true });
  }
}

const ZBAR = 'zbarimg -q --nodbus';

/** The QR codes and barcodes in the dots of a ticket, such as "CODE-128:4711". */
export async function codesOnTicket(bytes: Uint8Array): Promise<string[]> {
  const { pictures } = await readEscPos(bytes);
  const [{ width }] = pictures;
  const dots = pictures.map((band) =>
    Buffer.from(
      Array.from({ length: width * band.height }, (_, at) =>
        band.getPixel(at % width, Math.floor(at / width)),
      ),
    ),
  );
  const height = pictures.reduce((sum, band) => sum + band.height, 0);
  const greyMap = Buffer.concat([Buffer.from(`P5 ${width} ${height} 255\n`), ...dots]);
  return outputOf(`mv given ticket.pgm && ${ZBAR} ticket.pgm`, greyMap).split('\n').sort();
}

/** The size of a PDF's pages in points, and the codes on them. */
export function readPdf(pdf: Uint8Array): { pageSize: number[]; codes: string[] } {
  const [, ...size] = /Page size:\s+([\d.]+) x ([\d.]+)/.exec(outputOf('pdfinfo given', pdf)) ?? [];
  const codes = outputOf(`pdftoppm -r 300 -gray given page && ${ZBAR} page*.pgm`, pdf).split('\n').sort();
  return { pageSize: size.map((points) => Math.round(Number(points))), codes };
}
