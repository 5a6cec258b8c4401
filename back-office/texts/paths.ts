import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { paths } from '../core/paths.ts';

type Pack = Record<string, Record<string, string>>;

const FOLDER = join(import.meta.dirname, '../text');

/** Read anew for every request, so that an edited text shows at the next sign-in. */
function packOf(language: string): Pack {
  const folder = join(FOLDER, language);
  if (!/^[\w-]+$/.test(language) || !existsSync(folder)) return {};
  const groups = readdirSync(folder).filter((file) => file.endsWith('.json'));
  return Object.fromEntries(
    groups.map((file) => [
      file.slice(0, -5),
      JSON.parse(readFileSync(join(folder, file), 'utf8')) as Pack[string],
    ]),
  );
}

/** A language is the name of its folder; what it lacks comes in English. */
function languagePack(language: string): Pack {
  const own = packOf(language);
  return Object.fromEntries(
    Object.entries(packOf('en')).map(([group, texts]) => [group, { ...texts, ...own[group] }]),
  );
}

paths({
  'languageservice/getlanglabels1': { bare: true, run: (c) => languagePack(c.text('language')) },
});
