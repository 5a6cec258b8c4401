import { describe, expect, test } from 'vitest';
import type { OrderStatusFilter } from '../../core/enumerations.ts';
import { DefaultOrderColumns } from '../../core/records/default-order-columns.ts';
import type { OrderListRow } from '../../services/order-list/order-list.types.ts';
import { defaultColumns, offeredColumns, withColumns, withWidths } from './order-columns.rules.ts';
import { allowedActions, countOf, isShown, type OrderRights, shownTabs } from './order-summary.rules.ts';

const ROWS = {
  running: { order_status: 'running', due: '12.50' },
  settled: { order_status: 'settled', due: '0.0000' },
  wastage: { order_status: 'wastage', due: '3' },
  hub: { order_status: 'running', due: 9, morvel_ref_id: 'H-1' },
} as unknown as Record<string, OrderListRow>;

/** Every right but those named. */
const rightsBut = (lacking: string) =>
  new Proxy({}, { get: (_, right: string) => !lacking.split(' ').includes(right) }) as OrderRights;

describe('the action bar', () => {
  test.each<[ticked: string, tab: OrderStatusFilter, lacking: string, allowed: string]>([
    ['', 'running', 'canSettleOrder canReprintKOT', 'Recall Print ReprintKOT Void Split ChangeOwner'],
    ['running', '', 'canRecallCompleted', 'Recall Settle Print ReprintKOT Void Split ChangeOwner'],
    ['settled', '', 'canRecallCompleted', 'Print ReprintKOT Void Split ChangeOwner'],
    ['settled', 'settled', 'canReprintKOT canChangeOwner', 'Recall Print Void'],
    ['hub', 'running', 'canRecallRunning', 'Settle Print ReprintKOT Void ChangeOwner'],
    ['running settled', '', '', 'Settle Void Merge ChangeOwner'],
    ['settled running', '', 'canMergeOrder', 'Void ChangeOwner'],
  ])('with "%s" ticked on the tab "%s", without "%s"', (ticked, tab, lacking, allowed) => {
    const rows = ticked ? ticked.split(' ').map((kind) => ROWS[kind]) : [];
    const flags = Object.entries(allowedActions(rows, tab, rightsBut(lacking)));
    expect(flags.flatMap(([flag, on]) => (on ? flag.slice(3) : [])).join(' ')).toBe(allowed);
  });
});

test.each([
  [false, false, ',running,settled,voided', 'running settled wastage', 15],
  [true, false, ',running,voided', 'running wastage', 13],
  [true, true, 'running', 'running', 9],
])('hiding settled %s and voided %s', (canHideSettleOrder, canHideVoideOrder, tabs, rows, all) => {
  const hiding = { canHideSettleOrder, canHideVoideOrder };
  expect(shownTabs(hiding).join()).toBe(tabs);
  expect(['running', 'settled', 'wastage'].filter((kind) => isShown(ROWS[kind], hiding)).join(' ')).toBe(
    rows,
  );
  expect(countOf('', { running: '1', settled: 2, voided: '4', pending: 8 }, hiding)).toBe(all);
});

describe('columns', () => {
  test('are offered by id in any language, as arranged, with one whose right came after the last save', () => {
    const saved = defaultColumns(1)
      .slice(0, 8)
      .map((column) => ({ ...column, value: 'Spalte' }))
      .reverse();
    expect(offeredColumns(saved, (code) => code === '340').map(({ id }) => id)).toEqual(
      'order_status user_name guest_name order_type table_name receipt_no order_time due'.split(' '),
    );
  });

  test('share the row by their sizes, and a save touches one order type only', () => {
    const columns = withWidths(defaultColumns(4).slice(0, 8));
    expect(columns.map(({ width }) => width)).toEqual([16.5, 11, 11, 11, 11, 11, 5.5, 0]);
    const layouts = withColumns(DefaultOrderColumns, 4, columns);
    expect(layouts.map(({ custom_column }) => custom_column.length)).toEqual([20, 20, 20, 20, 8, 20]);
  });
});
