/*
 * Puts every action through allowAction for a tab, a status and some rights, and compares the
 * names that pass with an exact list, so an action too many fails as well as one too few.
 */
import { allowAction, type IndentAction } from './indent.rules.ts';

/**
 * The order counts: filter keeps it, and the names are compared as one joined string.
 */
const ACTIONS = 'print recall email void approve reject complete undo issue consolidate'.split(
  ' ',
) as IndentAction[];
const ALL = '193 226 240 241 242 278 282';

it.each([
  ['FORWARDED', 'CREATED', ALL, 'print recall email void'],
  ['FORWARDED', 'APPROVED', ALL, 'print email void'],
  ['FORWARDED', 'COMPLETED', '', 'email'],
  ['RECEIVED', 'CREATED', ALL, 'print recall approve reject'],
  ['RECEIVED', 'REJECTED', ALL, 'print approve'],
  ['RECEIVED', 'APPROVED', ALL, 'print reject complete issue consolidate'],
  ['RECEIVED', 'APPROVED', '226 282', ''],
  ['RECEIVED', 'COMPLETED', '', 'undo'],
] as const)('on the tab %s, %s with the rights "%s" offers "%s"', (tab, status, rights, offered) => {
  const allowed = ACTIONS.filter((action) =>
    allowAction(action, status, tab, (right) => rights.includes(right)),
  );
  expect(allowed.join(' ')).toBe(offered);
});
