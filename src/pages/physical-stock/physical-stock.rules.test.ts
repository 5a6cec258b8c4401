import { nextSteps } from './physical-stock.rules.ts';

it.each([
  ['CREATED', true, '222 223', 'APPROVED REJECTED'],
  ['APPROVED', true, '222 223', 'REJECTED PROCESSED'],
  ['REJECTED', true, '222 223', 'APPROVED'],
  ['PROCESSED', true, '222 223', ''],
  ['CREATED', true, '223', ''],
  ['APPROVED', true, '222', 'REJECTED'],
  ['CREATED', false, '222 223', 'PROCESSED'],
  ['APPROVED', false, '222 223', ''],
])('a count that is %s, approval %s, rights %s, may become: %s', (status, needsApproval, rights, steps) => {
  expect(nextSteps(status, needsApproval, (right) => rights.includes(right)).join(' ')).toBe(steps);
});
