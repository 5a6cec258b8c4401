/*
 * Pins down the arithmetic of the dashboard's rules: shares and totals, the order of a week's
 * days, week numbers, short thousands and grouped lines. Small builders make report rows from bare
 * numbers, and `shown` flattens a share list to titles with rounded percentages, followed by the
 * total. Each expected list can thus be checked by hand.
 */
import { expect, it } from 'vitest';
import {
  categoryShares,
  endingOn,
  kFormatter,
  outletShares,
  portalShares,
  rankedCategories,
  type ShareList,
  summaryGroups,
  weekEnds,
  weekLabel,
} from './dashboard.rules.ts';

const shown = ({ rows, total }: ShareList) => [
  ...rows.map((row) => `${row.title} ${Math.round(row.progress)}`),
  total,
];
/**
 * A count of 3 gets the value "30.00". Zomato and Swiggy with 3 and 1 orders therefore total 40,
 * while their shares are parts of 6, as Other's 2 orders count too.
 */
const channels = (counts: Record<string, number>) =>
  Object.entries(counts).map(([Description, Count]) => ({ Description, Count, Value: `${Count}0.00` }));
/**
 * Names carry the position in the input, so `c1` is the second number given; this shows how the
 * ranking moved the rows.
 */
const categories = (...totals: number[]) =>
  rankedCategories(totals.map((Total, at) => ({ Category_Name: `c${at}`, Total, Total_Per: String(Total) })));
const outlets = (...orders: number[]) =>
  orders.map((Total_Orders) => ({ Outlet_Name: 'o', Final_Total: '10', Total_Orders }));

it.each<[string, ShareList, unknown[]]>([
  [
    'unlisted marketplaces count for the shares',
    portalShares(channels({ '-N/A-': 10, ZOMATO: 3, swiggy: 1, Other: 2 })),
    ['Zomato 50', 'Swiggy 17', 40],
  ],
  ['a blank is no rows', portalShares(' '), [0]],
  ['outlets share the orders, not the money', outletShares(outlets(2, 6)), ['o 25', 'o 75', 20]],
  ['no orders, no shares', outletShares(outlets(0, 0)), ['o 0', 'o 0', 20]],
  [
    'the five largest categories share the bar',
    categoryShares(categories(1, 40, 9, 10, 2, 11, 30)),
    ['c1 40', 'c6 30', 'c5 11', 'c3 10', 'c2 9', 100],
  ],
  ['categories without sales are not listed', categoryShares(categories(0, 0)), [0]],
])('%s', (_, list, expected) => expect(shown(list)).toEqual(expected));

it.each([
  ['2024-03-13', 'Th Fr Sa Su Mo Tu We'],
  ['2024-03-16', 'Su Mo Tu We Th Fr Sa'],
  ['2024-03-17', 'Mo Tu We Th Fr Sa Su'],
])('the week that ends on %s runs %s', (day, expected) => {
  // Sunday first, the order that `endingOn` expects. 2024-03-13 is a Wednesday, so the rows from
  // Thursday on move to the front.
  const week = 'Su Mo Tu We Th Fr Sa'.split(' ').map((Tran_datetime) => ({ Tran_datetime, Net_Amount: 0 }));
  expect(
    endingOn(day, week)
      .map((row) => row.Tran_datetime)
      .join(' '),
  ).toBe(expected);
});

it.each([
  ['2024-03-15', [7, 8, 9, 10, 11]],
  ['2024-01-10', [50, 51, 52, 1, 2]],
  ['2024-01-01', [49, 50, 51, 52, 0]],
  ['2024-12-31', [49, 50, 51, 52, 53]],
])('the five weeks up to %s are %j', (day, numbers) => {
  // 2024-03-15 is 74 days after the first of January, and 74 / 7 rounds up to 11. Each year counts
  // from its own first of January, so 2023-12-13 is week 50 although the list ends in 2024.
  expect(weekEnds(day).map(weekLabel)).toEqual(numbers.map((number) => `Week-${number}`));
});

it('shortens thousands, and gathers the lines of a group', () => {
  expect([999, 1000, 1234, -2500].map(kFormatter)).toEqual(['999', '1k', '1.234k', '-2.5k']);
  // The ids 2 and '2' must fall into one group, and group 2 must stay ahead of group 1 because its
  // line comes first.
  const lines = [2, 1, '2', 1].map((GroupId, Column1) => ({
    GroupId,
    GroupBy: '',
    Column1,
    Column2: '',
    Column3: '',
  }));
  expect(summaryGroups(lines).map((group) => group.map((line) => line.Column1))).toEqual([
    [0, 2],
    [1, 3],
  ]);
});
