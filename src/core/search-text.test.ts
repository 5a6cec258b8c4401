import { expect, it } from 'vitest';
import { searchable } from './search-text.ts';

it.each([
  ['chateau', 'Château Margaux'],
  ['CRÈME', 'Creme brulee'],
  ['ΧΩΡΙΑΤΙΚΗ', 'Χωριάτικη σαλάτα'],
  ['ΤΗΣ', 'Η σαλάτα της ημέρας'],
  ['борщ', 'БОРЩ'],
])('"%s" finds "%s"', (typed, name) => expect(searchable(name)).toContain(searchable(typed)));
