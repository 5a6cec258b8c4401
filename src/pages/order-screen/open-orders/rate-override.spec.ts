/*
 * Checks which take-away rate plan is left in storage after a chain of steps on RateOverride. Each
 * case starts from emptied storage, runs its named steps in turn and compares the stored plan.
 * State passes between steps through the stored records alone, so the order of the names is what
 * is tested.
 */
import { TestBed } from '@angular/core/testing';
import { StorageService } from '../../../core/records/storage.service.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { NO_RATE_PLAN_OVERRIDE } from '../../../services/session/outlet.rules.ts';
import { RateOverride } from './rate-override.service.ts';

const storage = new StorageService();
/**
 * Holds just the fields that RateOverride reads. Without a source the id is '', which also counts
 * as a source when follow compares.
 */
const order = (guestunkid: string, businesssourceunkid = '') =>
  ({ guestdata: { guestunkid, businesssourceunkid, ordertype: 'TAKEAWAY', isNewOrder: 1 } }) as OrderRecord;

const STEPS = {
  market: (plans: RateOverride) => plans.begin(order('1', 'market')),
  plain: (plans: RateOverride) => plans.begin(order('1')),
  'next walk-in': (plans: RateOverride) => plans.begin(order('2', 'walk-in')),
  'next plain': (plans: RateOverride) => plans.begin(order('2')),
  'to walk-in': (plans: RateOverride) => plans.follow(order('1', 'walk-in')),
  'named at market': (plans: RateOverride) => plans.follow(order('1', 'market')),
  named: (plans: RateOverride) => plans.follow(order('1')),
  reload: (plans: RateOverride) => plans.resume(order('1'), false),
  'reload to blank': (plans: RateOverride) => plans.resume(order('2'), true),
  'reload to other': (plans: RateOverride) => plans.resume(order('2'), false),
  choose: () => choose(false),
  keep: () => choose(true),
};

/**
 * Writes the plan straight into storage, past RateOverride, so ratePlanOrder still tells of the
 * order before.
 */
function choose(rememberForSession: boolean): void {
  storage.add('ratePlan', { ...NO_RATE_PLAN_OVERRIDE, takeawayrateplan: 'chosen', rememberForSession });
}

// For keep, market, next walk-in: 'dear' displaces 'chosen', then equals the noted sourcePlan, so
// 'chosen' is put back, and walk-in brings no plan of its own.
it.each<[(keyof typeof STEPS)[], string]>([
  [['market'], 'dear'],
  [['market', 'next walk-in'], ''],
  [['market', 'to walk-in'], ''],
  [['market', 'reload to blank'], ''],
  [['market', 'choose', 'named at market'], 'chosen'],
  [['plain', 'choose', 'named'], 'chosen'],
  [['plain', 'choose', 'reload'], 'chosen'],
  [['plain', 'choose', 'reload to blank'], 'chosen'],
  [['plain', 'choose', 'reload to other'], ''],
  [['plain', 'choose', 'to walk-in'], ''],
  [['plain', 'choose', 'next plain'], ''],
  [['keep', 'market'], 'dear'],
  [['keep', 'market', 'next walk-in'], 'chosen'],
  [['market', 'keep', 'next plain'], 'chosen'],
])('after %j the plan is "%s"', (steps, expected) => {
  // A ratePlanOrder left by the case before would change what begin and resume do.
  storage.empty();
  const sources = [
    { businesssourceunkid: 'market', menupriceunkid: 'dear' },
    { businesssourceunkid: 'walk-in', menupriceunkid: '' },
  ];
  storage.addRaw('APP_businesssource', JSON.stringify(sources));
  for (const step of steps) STEPS[step](TestBed.inject(RateOverride));
  expect(storage.read('ratePlan')?.takeawayrateplan).toBe(expected);
});
