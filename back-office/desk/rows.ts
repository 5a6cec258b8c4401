import type { ControlCall } from '../core/controls.ts';
import { refuse } from '../core/refusal.ts';
import { tableNamed, tableNames, transaction } from '../core/store.ts';
import { asFields, asText, isFields, type Fields } from '../core/values.ts';

function tableOf(name: string) {
  return tableNamed(name) ?? refuse(`There is no table ${name}, only ${tableNames().join(', ')}.`);
}

function matching(name: string, where: Fields): Fields[] {
  return tableOf(name).all(
    Object.fromEntries(Object.entries(where).map(([field, value]) => [field, asText(value)])),
  );
}

/** Records merge at any depth; lists and everything else are replaced. */
function merged(row: Fields, changes: Fields): Fields {
  const changed = Object.entries(changes).map(([field, value]): [string, unknown] => {
    const old = row[field];
    return [field, isFields(old) && isFields(value) ? merged(old, value) : value];
  });
  return { ...row, ...Object.fromEntries(changed) };
}

export const readRows = ({ subject, args }: ControlCall): Fields[] => matching(subject, args);

/**
 * `{where, set}` changes the matching rows, all without `where`; `{add}` makes a new one; `{save}` puts whole rows,
 * as `readRows` gave them, in place of what stands under their ids. Gives the rows.
 */
export function changeRows({ subject, args }: ControlCall): Fields[] {
  const table = tableOf(subject);
  const { add, save, set } = args;
  if (isFields(add)) return [transaction(() => table.add(add))];
  if (Array.isArray(save)) return transaction(() => save.map((row) => table.save(asFields(row))));
  if (!isFields(set)) refuse('Give {where, set}, {add} or {save}.');
  const rows = matching(subject, asFields(args['where']));
  if (!rows.length) refuse(`No row of ${subject} matches.`);
  return transaction(() => rows.map((row) => table.save(merged(row, set))));
}

export function removeRows({ subject, args }: ControlCall): Fields[] {
  const table = tableOf(subject);
  const rows = matching(subject, args);
  transaction(() => rows.forEach((row) => table.remove(asText(row[table.idField]))));
  return rows;
}
