/*
 * Serves the quick guest search, which covers active guests only and returns at most `MAX_FOUND`.
 */
import { paths } from '../core/paths.ts';
import { matches } from './guest-database.ts';
import { guests, type Guest } from './tables.ts';

const MAX_FOUND = 20;

function search(text: string): Guest[] {
  // `matches` would accept every guest for a blank text.
  if (!text.trim()) return [];
  return guests
    .all({ isactive: '1' })
    .filter((guest) => matches(guest, text))
    .slice(0, MAX_FOUND);
}

paths({
  'frontservice/searchguest': { run: (c) => ({ data: search(c.text('searchtext')) }) },
});
