/*
 * Checks when a season is active and which rate plan an order gets. The first table puts a single
 * season into a master with a fixed clock and asks for the active season's id. The second asks one
 * shared resolver for plans by order type and table, so its rows differ in nothing but those two
 * arguments.
 */
import type { Season } from '../../core/records/master-data.ts';
import type { RatePlanRules } from '../../core/records/outlet-records.ts';
import { RatePlanResolver } from './rate-plan-resolver.ts';
import { NOW, testMaster } from './testing/master.fixture.ts';

function season(more: Partial<Season> = {}): Season {
  return {
    season_name: '',
    startdate: '',
    enddate: '',
    activedays: 0,
    starttime: '00:00',
    endtime: '23:59',
    ...more,
  };
}

// A span past midnight belongs to the day it began on: at 02:00:59 on 5 March the season that
// ended on 4 March still runs, while at 01:00 one that starts on 5 March doesn't yet.
it.each<[Partial<Season>, string, boolean]>([
  [{}, '2024-03-05 23:59:59', true],
  [{ activedays: '4' }, NOW, false],
  [{ activedays: '4' }, '2024-03-06 15:00:00', true],
  [{ starttime: '22:00', endtime: '02:00' }, '2024-03-05 23:00:00', true],
  [{ starttime: '22:00', endtime: '02:00' }, NOW, false],
  [{ starttime: '22:00', endtime: '02:00', enddate: '2024-03-04' }, '2024-03-05 02:00:59', true],
  [{ starttime: '22:00', endtime: '02:00', startdate: '2024-03-05' }, '2024-03-05 01:00:00', false],
  [{ starttime: '10:00', endtime: '09:59' }, NOW, true],
  [{ starttime: '15:01' }, NOW, false],
  [{ startdate: '2024-03-05', enddate: '2024-03-05' }, '2024-03-05 23:30:00', true],
  [{ enddate: '2024-03-04' }, NOW, false],
  [{ startdate: '2024-3-10' }, NOW, false],
])('the season %j at %s is active: %s', (more, now, active) => {
  const resolver = new RatePlanResolver(testMaster({}, { now: () => now, seasons: { 8: season(more) } }));
  expect(resolver.getSessionID()).toBe(active ? '8' : '');
});

/**
 * The order matters, as the first match wins. Take-away at table 30 fails "garden", whose floor
 * needs a dine-in order, and then takes "happy", whose floor is ignored for it.
 */
const rules = [
  { rate: 'over', season: 'over', floor: '' },
  { rate: 'garden', season: '', floor: '3' },
  { rate: 'happy', season: 'now', floor: '1' },
  { rate: 'usual', season: '', floor: '' },
];
const config: RatePlanRules = { dinein: rules, takeaway: rules, delivery: rules };
const resolver = new RatePlanResolver(
  testMaster(
    {},
    {
      terminal: { rateplanconfig: JSON.stringify(config) },
      seasons: { over: season({ enddate: '2023-01-01' }), now: season() },
      floors: ['1', '2', '3'].map((floorunkid) => ({
        floorunkid,
        floor_name: '',
        tablelist: [{ tableunkid: `${floorunkid}0`, table_name: '', floorunkid }],
      })),
      ratePlanOverride: { deliveryrateplan: 0, dineinrateplan: '' },
    },
  ),
);

// An override of 0 becomes the text "0", which is truthy and so beats the rules; the empty one for
// dine-in lets them decide.
it.each([
  ['dine-in on the floor of a season', 1, 10, 'happy'],
  ['dine-in on another floor', 1, '20', 'usual'],
  ['dine-in on a floor with its own plan', 1, '30', 'garden'],
  ['dine-in without a table', 1, '', 'usual'],
  ['take-away, which knows no floors', 2, '30', 'happy'],
  ['a type without rules', 3, '', '0'],
  ["the user's choice of base prices", 4, '', '0'],
])('rate plan for %s', (_, orderType, table, expected) => {
  expect(resolver.getRatePlan(orderType, table)).toBe(expected);
});
