import { expect, test } from 'vitest';
import { offeredTerminals, redirectOf, terminalName } from './terminal-outlet.rules.ts';

const TERMINALS = [
  { terminalunkid: '1', terminal_name: 'Till', isNew: '0' },
  { terminalunkid: '12', terminal_name: 'Bar', isNew: 0 },
  { terminalunkid: '3', terminal_name: 'Phone', isNew: '1' },
];

test.each([
  ['', 0, 'Till Bar Phone'],
  ['12,3', 0, 'Bar Phone'],
  [null, '1', 'Till Bar'],
])('terminals of an outlet that maps %j, deciding itself: %j', (mapped_terminals, outletWise, names) => {
  const offered = offeredTerminals(TERMINALS, { mapped_terminals }, outletWise);
  expect(offered.map((row) => row.terminal_name).join(' ')).toBe(names);
});

test.each([
  ['R4', 'report', 'REPORT'],
  ['R4', 'FRONT', 'ordersummary'],
  ['', 'INVENTORY', 'ordersummary'],
])('a login from "%s" into %s', (login_src, module, redirect) => {
  expect(redirectOf({ login_src, login_with: { module } })).toBe(redirect);
});

test.each([
  ['🍕 🚀', ''],
  [' Bar🍺 ', ' Bar '],
])('the terminal name "%s"', (typed, name) => expect(terminalName(typed)).toBe(name));
