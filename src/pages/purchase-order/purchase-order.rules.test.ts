/*
 * Checks the action rules by status, approval setting and rights. The offered names are joined in
 * the key order of the returned object, so the expected texts must follow that order.
 */
import { allowAction } from './purchase-order.rules.ts';

const ALL = '212 228 229';

it.each([
  ['CREATED', true, ALL, 'recall approve reject'],
  ['APPROVED', true, ALL, 'reject complete receive'],
  ['REJECTED', true, ALL, 'approve'],
  ['COMPLETED', true, ALL, 'undo'],
  ['CREATED', true, '212 230', 'void'],
  ['APPROVED', true, '212', 'receive'],
  ['APPROVED', true, '228 270', 'reject print'],
  ['COMPLETED', true, '212', ''],
  ['CREATED', false, ALL, 'recall complete receive'],
  ['REJECTED', false, ALL, 'receive'],
  ['COMPLETED', false, '', 'undo'],
] as const)('%s, approval %s, rights %s: %s', (status, needsApproval, rights, offered) => {
  // `rights` is one string, so this is a substring match.
  const actions = Object.entries(allowAction(status, needsApproval, (right) => rights.includes(right)));
  expect(actions.flatMap(([name, isOffered]) => (isOffered ? name : [])).join(' ')).toBe(offered);
});
