// Chromium compiles a classic script once, when the cache worker stores it; a module it compiles anew at every
// start. So the built modules are rewritten as classic scripts, and what a start needs is put into few of them.
import { createHash } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { rollup } from 'rollup';
import { inAscii } from '../src/core/in-ascii.ts';

const STATS = 'browser-stats.json';
const MODULE_TAGS =
  /<script src="(polyfills[^"]+)" type="module"><\/script><script src="(main[^"]+)" type="module"><\/script>/;

const LOGIN = ['src/pages/login/login.page.ts'];
const ORDERING = ['src/pages/order-screen/order-screen.page.ts', 'src/shell/landing/new-order.service.ts'];

/** @typedef {Record<string, { entryPoint?: string, imports: { path: string, kind: string }[] }>} Modules */

/**
 * Rewrites, in place, a build that was made with `--stats-json`.
 * @param {string} output
 */
export async function writeClassicScripts(output) {
  const folder = join(output, 'browser');
  const read = (/** @type {string} */ name) => readFileSync(join(folder, name), 'utf8');
  const page = read('index.html');
  const [tags, polyfills, main] = page.match(MODULE_TAGS) ?? [];
  if (!tags) throw new Error('The start page does not load the polyfills and the main module.');
  const scriptOf = assignScripts(JSON.parse(read(`../${STATS}`)).outputs, main);

  const bundle = await rollup({
    input: { main: join(folder, main) },
    // The PDF library would load these to print HTML, which nobody asks it to do.
    external: ['html2canvas', 'canvg'],
    treeshake: false,
    preserveEntrySignatures: false,
  });
  const written = await bundle.write({
    dir: folder,
    format: 'system',
    compact: true,
    generatedCode: 'es2015',
    entryFileNames: '[name]-[hash].js',
    chunkFileNames: ({ name }) => `${name === 'ordering' ? name : 'chunk'}-[hash].js`,
    plugins: [{ name: 'ascii', renderChunk: inAscii }],
    manualChunks: (file) => scriptOf.get(basename(file)),
  });
  const orderingScript = written.output.find(({ name }) => name === 'ordering')?.fileName;
  const mainScript = written.output[0].fileName;
  const start = startScript(read(polyfills), mainScript);
  const startName = `start-${createHash('sha256').update(start).digest('hex').slice(0, 8)}.js`;
  writeFileSync(join(folder, startName), start);
  writeFileSync(
    join(folder, 'index.html'),
    page.replace(tags, scriptTags(startName, mainScript, orderingScript)),
  );
  for (const file of [...bundle.watchFiles, join(folder, polyfills), join(output, STATS)]) rmSync(file);
}

/**
 * The order screen becomes one script; what it shares with the login page joins the main one, so that the first
 * visit doesn't wait for it. All other modules stay files of their own.
 * @param {Modules} modules @param {string} main
 */
function assignScripts(modules, main) {
  const madeOf = (/** @type {string[]} */ sources) =>
    Object.keys(modules).filter((name) => sources.includes(modules[name].entryPoint ?? ''));
  const login = withImports(modules, [main, ...madeOf(LOGIN)]);
  const ordering = withImports(modules, [main, ...madeOf(ORDERING)]);
  return new Map(ordering.map((name) => [name, login.includes(name) ? 'main' : 'ordering']));
}

/** @param {Modules} modules @param {string[]} names */
function withImports(modules, names) {
  const found = new Set(names);
  for (const name of found) {
    for (const { path, kind } of modules[name].imports) if (kind === 'import-statement') found.add(path);
  }
  return [...found];
}

/**
 * The order screen is fetched ahead only from the cache: a first visit needs the line for the login page.
 * @param {string} start @param {string} main @param {string} [ordering]
 */
function scriptTags(start, main, ordering) {
  const preload = (/** @type {string} */ script) => `<link rel="preload" href="${script}" as="script">`;
  const tags = `<script src="${start}" defer></script>${preload(main)}`;
  if (!ordering) return tags;
  const whenCached = `document.head.insertAdjacentHTML('beforeend', '${preload(ordering)}')`;
  return `${tags}<script>if (navigator.serviceWorker?.controller) ${whenCached}</script>`;
}

/**
 * The polyfills, and the loader that stands in for `import`. Like that, it runs a module outside Angular's zone.
 * It forgets the modules that failed before they ran (`e` null, `L` still set), so that a script which the network
 * has lost is fetched again when it is next wanted.
 * @param {string} polyfills @param {string} mainScript
 */
function startScript(polyfills, mainScript) {
  const loader = readFileSync(new URL(import.meta.resolve('systemjs/dist/s.min.js')), 'utf8');
  return `(() => { 'use strict'; ${polyfills} })();
${loader.replace(/\/\/# sourceMappingURL=.*/, '')}
System.import = ((load, modules) => (...request) => {
  for (const id in modules) if (modules[id].e === null && modules[id].L) delete modules[id];
  return Zone.root.run(load, System, request);
})(System.import, System[Object.getOwnPropertySymbols(System)[0]]);
System.import('./${mainScript}');
`;
}
