/*
 * Turns the amounts of an order into labelled rows, ready to be shown. `totalValueBreakUp` first
 * settles the figures whose meaning depends on the order's source, then lists the rows in a fixed
 * sequence. Rows without a positive amount mostly drop out through `above0`.
 */
import type { Numeric } from '../../../core/records/values.ts';
import { num, round4 } from '../../../order/engine/amounts.ts';
import { type HubOrder, sourceOf } from '../../../services/online-orders/hub-order.ts';

export interface BreakUpRow {
  label: string;
  value: number;
  /** `struck` is a tax that the marketplace pays itself. */
  look?: 'deducted' | 'struck' | 'grand';
}

/**
 * Lowers everything first, so "QUENBY" becomes "Quenby". The lookbehind keeps the space before a
 * word out of the match.
 */
export const capitalised = (words: string): string =>
  words.toLowerCase().replace(/(?<=^|\s)\S/g, (letter) => letter.toUpperCase());

const sum = (amounts: Numeric[]) => round4(amounts.reduce<number>((total, amount) => total + num(amount), 0));

/**
 * Gives a list of one row or none, so that callers can spread it. A missing or unreadable amount
 * becomes NaN, which isn't above 0, and so gives no row.
 */
function above0(label: string, amount: Numeric | undefined, look?: BreakUpRow['look']): BreakUpRow[] {
  return Number(amount) > 0 ? [{ label, value: Number(amount), look }] : [];
}

/** The money of an order, row by row. That of a `voided` one ends with its total. */
export function totalValueBreakUp(order: HubOrder, { voided = false } = {}): BreakUpRow[] {
  const { details, items } = order.order;
  const source = sourceOf(order);
  const isOwn = source === 'app';
  const discounts = details.discounts ?? [];
  // For `app`, `total_discount` is the order's discount alone and the items carry their own. For
  // other sources it covers both, so the items' part is what remains: 50 in total with order
  // discounts of 20 and 10 leaves 20.
  const ofOrder = isOwn ? num(details.total_discount) : sum(discounts.map(({ value }) => value));
  const ofItems = isOwn
    ? sum((items ?? []).map((item) => item.total_discount))
    : round4(num(details.total_discount) - ofOrder);
  // May be negative, such as -0.4, so its row below tests for non-zero instead of going through
  // `above0`.
  const roundOff = ['swiggy', 'contactless', 'app'].includes(source) ? num(details.round_off) : 0;
  const portalTax = ['swiggy', 'zomato', 'quenby'].includes(source) ? details.total_foodportal_tax : 0;
  const points = order.payments?.find(({ description }) => description === 'Reward Points')?.amount;
  // An order that isn't voided lists its discount as soon as there is an entry, even one of 0; a
  // voided order needs an amount above 0.
  const listsOrderDiscount = voided ? ofOrder > 0 : discounts.length > 0;
  return [
    ...above0('Sub Total', details.net_total),
    ...above0('Item Discount', ofItems, 'deducted'),
    ...above0('Extra Charge', details.total_order_charge),
    ...(listsOrderDiscount ? [{ label: 'Order Discount', value: ofOrder, look: 'deducted' as const }] : []),
    ...above0(`Tax (${capitalised(source)})`, portalTax, source === 'quenby' ? undefined : 'struck'),
    ...above0('Tax', details.total_tax),
    ...above0('Tip', isOwn ? details.total_tip : details.tip),
    ...(roundOff ? [{ label: 'Round Off', value: roundOff }] : []),
    ...(voided ? [] : above0('Grand Total', details.gross_total, 'grand')),
    ...above0('Reward Points', source === 'quenby' ? points : 0, 'deducted'),
    ...above0('Due Amount', details.due_amount),
    ...(voided ? above0('Total', details.gross_total, 'grand') : []),
  ];
}
