import { text } from '../../core/texts/text.ts';
import { withSign } from '../../order/engine/settlement/exchange.ts';
import type { ChangeDue, PaymentFault } from '../../order/engine/settlement/settlement.ts';
import type { TenderEntry } from '../../order/engine/settlement/tender-entry.ts';
import { reckoning } from '../../order/roads/reckoning.ts';
import { POSTING_ONLY } from './settlement.rules.ts';

export function faultWords(fault: PaymentFault): [title: string, message: string] {
  const cannot = text('order.lbl_cannotcontinue');
  const words: Record<PaymentFault, [string, string]> = {
    noAmount: ['Alert', 'Please enter amount!'],
    paidInFull: ['Alert', text('front_common.lbl_fullpaymentdone')],
    aboveDue: ['Alert', text('front_common.lbl_amountshouldgreterthandue')],
    postingOnly: ['Warning', POSTING_ONLY],
    posted: [cannot, text('roomservice.lbl_nopartialpay')],
    partialPosting: [cannot, text('roomservice.lbl_nopartialpaymentallow')],
  };
  return words[fault];
}

/** With a column for the tendered currency when that isn't the base currency. */
export function changeTable(entry: TenderEntry, change: ChangeDue, billTotal: number): string {
  const row = (label: string, inCurrency: string, inBase: number | string) => [
    label,
    ...(entry.isInBase ? [] : [inCurrency]),
    withSign(inBase, entry.baseCurrency),
  ];
  return reckoning([
    row(text('common.lbl_total'), withSign(entry.fromBase(billTotal), entry.selectedCurrency), billTotal),
    row(text('front_common.lbl_moneytransfer'), change.moneytendered, entry.toBase(entry.tendered)),
    row(text('front_common.lbl_changedue'), change.amount, change.amountinbase),
  ]);
}
