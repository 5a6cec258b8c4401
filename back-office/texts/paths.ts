/*
 * Serves the captions of the language that a call names.
 */
import { paths } from '../core/paths.ts';
import { languagePack } from './packs.ts';

paths({
  'languageservice/getlanglabels1': { bare: true, run: (c) => languagePack(c.text('language')) },
});
