// The record that the back office's report tool lays out as a bill.
import { num, toDecimals } from '../../order/engine/amounts.ts';
import { billTotals } from './bill-totals.ts';
import { waiterName } from './print-data-builder.ts';
import { digitsOf, NOT_AVAILABLE, type PrintedOrder, type PrintRecords } from './print-records.ts';
import { inBillOrder } from './receipt.ts';
import { asBilled, getItemsForReceipt, standing } from './receipt-items.ts';
import { getPayments, getTaxByName } from './summaries.ts';

/** The report template that lists the taxes; the other one, "custom_reciept", has only totals. */
export const DETAILED_BILL = 'custom_reciept_1';

export interface CustomBillRecord {
  order_detail: Record<string, string | number | undefined>;
  item_detail: object[];
  tax_detail?: { tax_name: string; tax_values: string }[];
}

export function customBillOf(
  records: PrintRecords,
  given: PrintedOrder,
  mrtName: string | undefined,
  shown: { outlet?: string; date: string; time: string },
): CustomBillRecord {
  const fixed = (amount: number) => toDecimals(amount, digitsOf(records));
  const order = asBilled(given);
  const { guestdata: header } = order;
  const { amounts, inCurrency } = billTotals(records, order);
  const item_detail = inBillOrder(getItemsForReceipt(records, order.orderdata), order).flatMap((item) => [
    {
      ...item,
      singleqtyratewithouttax: fixed(item.singleqtyratewithouttax),
      amountwithouttax: fixed(item.amountwithouttax),
    },
    ...item.modifier.filter((modifier) => modifier.printonreceipt === 1),
  ]);
  const order_detail = {
    display_order_no: header.receiptno,
    datetime: header.time,
    servername: header.servername,
    outlet: shown.outlet,
    guestname: header.fname,
    room: header.room_no,
    address: header.address,
    totalpaid: 0,
    billTotal: fixed(inCurrency.finalbillamount),
    discountAmount: 0,
    payMethod: getPayments(order.paymentdata)[0]?.type ?? '',
    pax: header.pax,
    table_name: header.table_name || NOT_AVAILABLE,
    orderno: header.guestunkid,
    ordertype: header.ordertype,
    email: header.email,
    phone: header.phone,
    gstin_number: header.gstin_number,
    waiter: waiterName(records, header),
    date: shown.date,
    time: shown.time,
  };
  if (mrtName !== DETAILED_BILL) {
    const totals = {
      totalpaid: fixed(inCurrency.totalpaid),
      discountAmount: fixed(amounts.totaldiscount),
      billAmount: fixed(amounts.billamount),
      totaltax: fixed(amounts.totaltax),
    };
    return { order_detail: { ...order_detail, ...totals }, item_detail };
  }

  const line = (tax_name: string, amount: number) => ({ tax_name, tax_values: fixed(amount) });
  const service = standing(order.extrachargedata).find((charge) => charge.shortcode === 'SC2.5');
  const tax_detail = [
    ...(service ? [line('Service Charge@2.5%', num(service.total))] : []),
    line('Bill Amount', amounts.billamount),
    ...getTaxByName(order.orderdata, order.extrachargedata).map((tax) =>
      line(`${tax.tax_name}@${toDecimals(tax.tax_rate, 1)}%`, tax.tax_values),
    ),
    line('Total Tax:', amounts.totaltax),
    line('Total Extra charge:', amounts.totalextracharge),
    line('Total Discount:', amounts.totaldiscount),
    line('Total:', inCurrency.finalbillamount),
    line('Paid:', inCurrency.totalpaid),
    line('Due: ', inCurrency.due),
    line('Round Off:', amounts.roundoff),
  ];
  return { order_detail, item_detail, tax_detail };
}
