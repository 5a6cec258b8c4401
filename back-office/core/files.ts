import { readFileSync, statSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import { gzipSync } from 'node:zlib';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
};

/** A reply that goes out as it is: a page, a picture, a download. An entry may return one when it is `bare`. */
export class Content {
  readonly type: string;
  readonly bytes: Buffer;
  /** Makes it a download. */
  readonly fileName: string | undefined;
  private packed: Buffer | undefined;

  constructor(type: string, body: string | Buffer, fileName?: string) {
    this.type = type;
    this.fileName = fileName;
    this.bytes = typeof body === 'string' ? Buffer.from(body) : body;
  }

  /** Nothing when packing isn't worth it. */
  gzipped(level: number): Buffer | undefined {
    if (this.bytes.length < 1024 || !/text|json|xml/.test(this.type)) return undefined;
    return (this.packed ??= gzipSync(this.bytes, { level }));
  }
}

export const html = (page: string): Content => new Content(TYPES['.html'], page);

const cache = new Map<string, { changed: number; content: Content }>();

/** The file at `address` under `folder`; nothing when there is none or the address leads out of the folder. */
export function fileUnder(folder: string, address: string): Content | undefined {
  const file = join(resolve(folder), address.endsWith('/') ? `${address}index.html` : address);
  if (!file.startsWith(resolve(folder) + sep) || file.includes('\0')) return undefined;
  const stats = statSync(file, { throwIfNoEntry: false });
  if (!stats?.isFile()) return undefined;
  let kept = cache.get(file);
  if (kept?.changed !== stats.mtimeMs) {
    const content = new Content(TYPES[extname(file)] ?? 'application/octet-stream', readFileSync(file));
    cache.set(file, (kept = { changed: stats.mtimeMs, content }));
  }
  return kept.content;
}

/** A picture or page that comes with the seeds. */
export function publicFile(address: string): Content | undefined {
  return fileUnder(join(import.meta.dirname, '../seed/public'), address);
}
