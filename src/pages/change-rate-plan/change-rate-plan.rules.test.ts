import { expect, it } from 'vitest';
import { overrideOf } from './change-rate-plan.rules.ts';

it.each([
  ['this order', '7', false, false, ['', '7', '', '', '', false, false]],
  ['the session', '7', true, false, ['', '7', '', '', '', true, false]],
  ['all order types', '7', true, true, ['7', '7', '7', '7', '7', true, true]],
  ['all order types, but not the session', '7', false, true, ['', '7', '', '', '', false, false]],
  ['the base prices', '0', false, false, ['', '0', '', '', '', false, false]],
  ['nothing, whatever is ticked', undefined, true, true, ['', '', '', '', '', false, false]],
])('overrides for %s', (_, rate, rememberForSession, forAllOrderType, fields) => {
  const stored = overrideOf('takeaway', { rate, rememberForSession, forAllOrderType });
  expect([
    stored.dineinrateplan,
    stored.takeawayrateplan,
    stored.roomservicerateplan,
    stored.deliveryrateplan,
    stored.nochargerateplan,
    stored.rememberForSession,
    stored.forAllOrderType,
  ]).toEqual(fields);
});
