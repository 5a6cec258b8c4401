// `npm run text -- common.lbl1 "Save" common.lbl31 "Cancel"` adds English captions to the language pack,
// keeping its keys sorted and its type up to date. A key that is there already keeps its text.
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
const groups = () => readdirSync(folder).map((file) => file.replace('.json', ''));

/** @param {string} group @returns {Record<string, string>} */
function read(group) {
  const file = `${folder}/${group}.json`;
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
}

/** @param {string} name @param {string} caption */
function add(name, caption) {
  const [group, key] = name.split('.');
  if (!key || !caption) throw new Error(`Give "group.key" and its text, not "${name}".`);
  const texts = read(group);
  if (texts[key] && texts[key] !== caption) console.log(`${name} stays "${texts[key]}"`);
  const sorted = Object.entries({ [key]: caption, ...texts }).sort(([a], [b]) => (a < b ? -1 : 1));
  writeFileSync(`${folder}/${group}.json`, `${JSON.stringify(Object.fromEntries(sorted), null, 2)}\n`);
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
  const pack = new Map(groups().flatMap((g) => Object.entries(read(g)).map(([k, v]) => [`${g}.${k}`, v])));
  const sources = globSync(['src/**/*.{ts,html}', 'back-office/seed/**/*.json']);
  const used = sources.flatMap(
    (file) => readFileSync(file, 'utf8').match(/(?<=['"])\w+\.lbl\w*(?=['"])/g) ?? [],
  );
  const faults = [...new Set([...pack.keys(), ...used])].filter((key) => !pack.get(key));
  for (const key of faults) console.error(`The language pack has no text for ${key}`);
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

const args = process.argv.slice(2);
if (args[0] === '--check') check();
else {
  await alone(() => {
    for (let i = 0; i < args.length; i += 2) add(args[i], args[i + 1]);
    writeType();
  });
}
