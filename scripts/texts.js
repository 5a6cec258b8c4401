// `npm run text -- common.lbl1 "Save" common.lbl31 "Cancel"` adds English captions to the language pack,
// keeping its keys sorted and its type up to date. A key that is there already keeps its text.
// With `--own` first they are captions that no back office delivers, bundled with the application.
// `npm run text -- --find ordersummary.lbl_order` names the pack's key behind a key of a screen's label map.
// `npm run check:texts` lists the keys that are empty, and those that the application asks for in vain.
import {
  existsSync,
  globSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  writeFileSync,
} from 'node:fs';
import { setTimeout } from 'node:timers/promises';

const folder = 'back-office/text/en';
const ownFile = 'src/core/texts/own-captions.json';
const groups = () => readdirSync(folder).map((file) => file.replace('.json', ''));

/** @param {string} file @returns {Record<string, string>} */
const read = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {});

/** Every caption by "group.key". */
function captions() {
  const pack = groups().flatMap((group) =>
    Object.entries(read(`${folder}/${group}.json`)).map(([key, text]) => [`${group}.${key}`, text]),
  );
  return /** @type {Record<string, string>} */ ({ ...read(ownFile), ...Object.fromEntries(pack) });
}

/** @param {string} name @param {string} caption @param {boolean} own */
function add(name, caption, own) {
  const [group, key] = name.split('.');
  if (!key || !caption) throw new Error(`Give "group.key" and its text, not "${name}".`);
  const known = captions()[name];
  if (known) return void (known !== caption && console.log(`${name} stays "${known}"`));
  const file = own ? ownFile : `${folder}/${group}.json`;
  const texts = Object.entries({ ...read(file), [own ? name : key]: caption });
  texts.sort(([a], [b]) => (a < b ? -1 : 1));
  writeFileSync(file, `${JSON.stringify(Object.fromEntries(texts), null, 2)}\n`);
  console.log(`${name} "${caption}" is now in ${file}`);
}

/** A map's name alone lists all of its keys. @param {string[]} names */
async function find(names) {
  const { LABEL_SOURCES } = await import('../src/services/session/label-sources.ts');
  const texts = captions();
  const sources = Object.entries(LABEL_SOURCES).flatMap(([map, labels]) =>
    Object.entries(labels).map(([key, source]) => ({ map, label: `${map}.${key}`, source })),
  );
  for (const name of names) {
    const found = sources.filter(({ map, label }) => name === map || name === label);
    for (const { label, source } of found) console.log(`${label}: ${source} "${texts[source]}"`);
    if (!found.length) console.log(`${name}: ${texts[name] ? `itself "${texts[name]}"` : 'unknown'}`);
  }
}

function writeType() {
  const lines = [
    '// Written by scripts/texts.js. Types only: no text of the pack reaches the bundle.',
    ...groups().map((group) => `import type ${group}Texts from '../../../${folder}/${group}.json';`),
    '',
    'export interface LanguagePack {',
    ...groups().map((group) => `  ${group}: typeof ${group}Texts;`),
    '}\n',
  ];
  writeFileSync('src/core/texts/language-pack.ts', lines.join('\n'));
}

function check() {
  const texts = captions();
  const sources = globSync(['src/**/*.{ts,html}', 'back-office/seed/**/*.json']);
  const used = sources.flatMap(
    (file) => readFileSync(file, 'utf8').match(/(?<=['"])\w+\.lbl\w*(?=['"])/g) ?? [],
  );
  const faults = [...new Set([...Object.keys(texts), ...used])].filter((key) => !texts[key]);
  for (const key of faults) console.error(`There is no text for ${key}`);
  process.exitCode = faults.length ? 1 : 0;
}

/** Two runs at once would lose each other's keys. @param {() => void} work */
async function alone(work) {
  const lock = 'node_modules/.texts-lock';
  for (let tries = 0; tries < 100 && !mkdirSync(lock, { recursive: true }); tries++) await setTimeout(50);
  try {
    work();
  } finally {
    rmdirSync(lock);
  }
}

const USAGE = `Add captions:   npm run text -- [--own] group.key "Text" [group.key "Text" ...]
Find one's key: npm run text -- --find map.key`;

const args = process.argv.slice(2);
if (!args.length) console.log(USAGE);
else if (args[0] === '--check') check();
else if (args[0] === '--find') await find(args.slice(1));
else {
  const own = args[0] === '--own';
  await alone(() => {
    for (let i = own ? 1 : 0; i < args.length; i += 2) add(args[i], args[i + 1], own);
    writeType();
  });
}
