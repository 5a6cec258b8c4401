import type { Numeric } from './records/values.ts';

/** A text as searches compare it: nobody types capitals and accents for one. */
export const searchable = (text: Numeric | null | undefined): string =>
  String(text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]+/g, '')
    .toLowerCase()
    // A capital sigma at the end of what was typed so far need not end the word.
    .replaceAll('ς', 'σ');
