/*
 * Groups and filters lists for templates. Both pipes are pure: a record pushed into the same
 * array, or a text changed inside the same filter object, doesn't make a template run them again.
 */
import { Injectable, Pipe, type PipeTransform } from '@angular/core';
import { searchable } from '../search-text.ts';

export interface Group<T> {
  key: string;
  value: T[];
}

/** Whole-number keys come first, ascending; the others in the order of their first record. */
@Pipe({ name: 'groupBy' })
export class GroupByPipe implements PipeTransform {
  transform<T>(list: readonly T[], field: keyof T): Group<T>[];
  transform<T>(list: readonly T[] | null | undefined, field: keyof T): Group<T>[] | undefined;
  transform<T>(list: readonly T[] | null | undefined, field: keyof T): Group<T>[] | undefined {
    if (!list) return undefined;
    // Without a prototype, a key such as "constructor" starts out absent; on a plain object it
    // would find an inherited function, and `push` would fail.
    const groups = Object.create(null) as Record<string, T[]>;
    // Keys are compared as text, so 2 and "2" share a group.
    for (const row of list) (groups[String(row[field])] ??= []).push(row);
    return Object.entries(groups).map(([key, value]) => ({ key, value }));
  }
}

type SearchTexts<T> = Partial<Record<keyof T, string>>;

/** The records in which at least one field holds its search text. Injected as `propFilter`. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'propertyFilter' })
export class PropertyFilterPipe implements PipeTransform {
  transform<T>(list: T[], filter: SearchTexts<T>): T[];
  transform<T>(list: T[] | null | undefined, filter: SearchTexts<T>): T[] | null | undefined;
  transform<T>(list: T[] | null | undefined, filter: SearchTexts<T>): T[] | null | undefined {
    const searches = (Object.keys(filter) as (keyof T)[]).map((field) => ({
      field,
      text: searchable(filter[field]),
    }));
    // Without search fields the very same array comes back, not a copy.
    if (!list || !searches.length) return list;
    // One matching field is enough. A field that is empty, null or 0 doesn't match.
    return list.filter((row) =>
      searches.some(({ field, text }) => row[field] && searchable(String(row[field])).includes(text)),
    );
  }
}
