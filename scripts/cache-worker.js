import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const WORKER = 'cache-worker.js';

/**
 * Writes the cache worker into a built application, with the list of its files and a name made from their contents.
 * @param {string} folder
 */
export function stampCacheWorker(folder) {
  const source = readFileSync(join(import.meta.dirname, '../web', WORKER), 'utf8');
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name !== WORKER && !name.endsWith('.map') && statSync(join(folder, name)).isFile())
    .sort();
  const hash = createHash('sha256').update(source);
  for (const name of names) hash.update(name).update(readFileSync(join(folder, name)));

  // Many servers redirect index.html to its folder, and a browser refuses a redirected start page from a cache.
  const files = names.map((name) => (name === 'index.html' ? './' : name.replaceAll(sep, '/')));
  const build = { id: hash.digest('hex').slice(0, 12), files };
  writeFileSync(join(folder, WORKER), `const BUILD = ${JSON.stringify(build)};\n${source}`);
  return build;
}
