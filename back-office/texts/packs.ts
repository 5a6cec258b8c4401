import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import ownCaptions from '../../src/core/texts/own-captions.json' with { type: 'json' };

type Pack = Record<string, Record<string, string>>;

const FOLDER = join(import.meta.dirname, '../text');
const ENDING = 'λογιομενοςω';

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

/** Every caption that the application asks for, also those that a back office need not know. */
export function englishPack(): Pack {
  const pack = packOf('en');
  for (const [name, caption] of Object.entries(ownCaptions)) {
    const [group, key] = name.split('.');
    (pack[group] ??= {})[key] ??= caption;
  }
  return pack;
}

/** 40 % longer, and with Greek letters in every word: what has none on a screen was never translated. */
const madeUp = (caption: string): string =>
  caption.replace(/[a-z]+/gi, (word) => word + ENDING.slice(0, Math.ceil(word.length * 0.4)));

/** A language is the name of its folder; what it lacks comes in English. "made-up" has none. */
export function languagePack(language: string): Pack {
  if (language === 'made-up') return mapTexts(englishPack(), madeUp);
  const own = packOf(language);
  return Object.fromEntries(
    Object.entries(packOf('en')).map(([group, texts]) => [group, { ...texts, ...own[group] }]),
  );
}

function mapTexts(pack: Pack, change: (text: string) => string): Pack {
  return Object.fromEntries(
    Object.entries(pack).map(([group, texts]) => [
      group,
      Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, change(text)])),
    ]),
  );
}
