import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const WORKER = 'cache-worker.js';
/** Edited on the server. */
const SETTINGS = ['environment.js', 'platform.js'];

/**
 * Writes the cache worker into a built application, with the digests of its files and a name made from their contents.
 * @param {string} folder
 */
export function stampCacheWorker(folder) {
  const source = readFileSync(join(import.meta.dirname, '../web', WORKER), 'utf8');
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name !== WORKER && !name.endsWith('.map') && statSync(join(folder, name)).isFile())
    .sort();
  const hash = createHash('sha256').update(source);
  /** @type {Record<string, string>} */
  const files = {};
  for (const name of names) {
    const content = readFileSync(join(folder, name));
    hash.update(name).update(content);
    // Many servers redirect index.html to its folder, and a browser refuses a redirected start page from a cache.
    const address = name === 'index.html' ? './' : name.replaceAll(sep, '/');
    const digest = createHash('sha256').update(content).digest('base64');
    files[address] = SETTINGS.includes(name) ? '' : `sha256-${digest}`;
  }
  const build = { id: hash.digest('hex').slice(0, 12), files };
  writeFileSync(join(folder, WORKER), `const BUILD = ${JSON.stringify(build)};\n${source}`);
  return build;
}
