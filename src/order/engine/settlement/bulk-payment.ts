import type { Currency, LedgerAccount, PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { isOn, num, round4 } from '../amounts.ts';
import type { OrderMaster } from '../order-master.ts';
import type { Amount, OrderRecord } from '../order-record.ts';
import { toOtherCurrency } from './exchange.ts';
import type { ShownTime } from './settlement.ts';

/** A saved order as a list knows it. */
export interface BulkOrder {
  foliounkid: string;
  guestunkid: string;
  outletunkid: string;
  /** In the base currency. */
  due: Amount;
  /** "DINEIN", "TAKEAWAY" ... */
  ordertype: string;
}

export type BulkTender = (PaymentTypeRecord | LedgerAccount) & {
  referenceValue?: string;
  remarkValue?: string;
};

export const totalDue = (orders: readonly BulkOrder[]): number =>
  round4(orders.reduce((sum, { due }) => sum + num(due), 0));

/** Those that fit into one request, which holds one order for each client key. */
export const nextBatch = (orders: readonly BulkOrder[]): BulkOrder[] =>
  orders.filter((order) => order === orders.find(({ guestunkid }) => guestunkid === order.guestunkid));

/** By client key: a header and one payment of the amount due. The back office takes that for a settlement. */
export function bulkRequest(
  orders: readonly BulkOrder[],
  tender: BulkTender,
  currency: Currency,
  shown: ShownTime,
  master: Pick<OrderMaster, 'now' | 'userId' | 'hashCode'>,
): Record<string, OrderRecord> {
  const { referenceValue = '', remarkValue = '' } = tender;
  const { currencyunkid, exchangerate1, exchangerate2 } = currency;
  const template = {
    ...tender,
    ...('business_name' in tender
      ? { description: tender.business_name, paymenttype: 'CITYLEDGER', type: 'cityledger', userpin: '' }
      : {
          description: [tender.paymentmethod, referenceValue, remarkValue].join('|'),
          type: tender.paymenttype,
        }),
    ...{ referenceValue, remarkValue, currencyunkid, exchangerate1, exchangerate2, ...shown },
    time: master.now(),
    void: 0,
    userunkid: master.userId,
    itemno: 'ITMNO_1',
    tip: '',
    baldue: 0,
    hash_code: master.hashCode(),
    paymentremarks: '',
  };
  const settled = (order: BulkOrder): object => {
    const exchangeamount = isOn(currency.isbasecurrency) ? 0 : toOtherCurrency(order.due, currency);
    return {
      guestdata: { ...order, generateReceiptNo: 1, updated: 0 },
      orderdata: [],
      discountdata: [],
      extrachargedata: [],
      paymentdata: [{ ...template, amount: order.due, exchangeamount }],
    };
  };
  return Object.fromEntries(orders.map((order) => [order.guestunkid, settled(order) as OrderRecord]));
}
