import type { Numeric } from '../../core/records/values.ts';
import type { HubItem, PenaltyBand } from './hub-order.ts';

const LONGEST_PREPARATION = 30;

export const DECLINE_REASONS = [
  'Items out of stock',
  'No delivery boys available',
  'Nearing closing time',
  'Out of Subzone/Area',
  'Kitchen is full',
  'Merchant device issue',
  'Outlet Closed',
];
/** The id of the first reason. */
export const OUT_OF_STOCK = 1;

/** What is wrong with the minutes that were typed in; the empty text when nothing is. */
export function minutesProblem(...typed: string[]): string {
  if (typed.some((minutes) => !minutes.trim())) return 'All fields are required!';
  return typed.every((minutes) => /^\s*(\d+\.?\d*|\.\d+)\s*$/.test(minutes))
    ? ''
    : 'Only numbers are allowed!';
}

export function timingsProblem(preparation: string, delivery: string): string {
  const problem = minutesProblem(preparation, delivery);
  if (problem) return problem;
  if (Number(preparation) > LONGEST_PREPARATION) return 'Preparation time cannot be greater than 30 minutes!';
  return Number(preparation) > Number(delivery)
    ? 'Preparation time cannot be greater than delivery time!'
    : '';
}

/** As the hub takes it: milliseconds as text, after whole minutes. */
export const minutesAfter = (moment: number, minutes: Numeric): string =>
  String(moment + Math.trunc(Number(minutes)) * 60_000);

/** The band that holds so many whole seconds after the order; beyond all bands, the last. */
export function penaltyAt(bands: PenaltyBand[], seconds: number): PenaltyBand {
  const holds = (band: PenaltyBand) =>
    Number(band.start_duration) <= seconds && seconds <= Number(band.end_duration);
  return bands.find(holds) ?? bands[bands.length - 1];
}

export interface StockEntry {
  ref_id: Numeric;
  title: string;
  itemtype: 'variant' | 'item';
}

/** Every item followed by its options, which are of their item's kind. */
export function stockEntries(items: HubItem[]): StockEntry[] {
  return items.flatMap((item) => {
    const itemtype = String(item.ref_id).includes('ig_') ? 'variant' : 'item';
    return [item, ...(item.options ?? [])].map(({ ref_id, title }) => ({ ref_id, title, itemtype }) as const);
  });
}
