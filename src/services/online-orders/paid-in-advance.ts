import { text } from '../../core/texts/text.ts';
import { isNewPayment } from '../../order/engine/payment-facts.ts';
import { paymentName } from '../order-actions/unsaved-orders.ts';
import type { QueueEntry } from './online-topics.ts';

/** What the guest has paid for a waiting order, as "Card 22.38"; empty when he hasn't. */
export const paidInAdvance = ({ orderInfo }: QueueEntry): string =>
  orderInfo.paymentdata.filter(isNewPayment).map(paymentName).join(', ');

/** The same with the guest, once his order is off the list: "Nora, Table 7: Card 22.38". */
export function paidInVain(entry: QueueEntry): string {
  const { fname, table_name, room_no } = entry.orderInfo.guestdata;
  const table = table_name && `${text('dinein.lbl1')} ${table_name}`;
  const room = room_no && `${text('roomservice.lbl_room')} ${room_no}`;
  const guest = [fname, table, room].filter(Boolean).join(', ');
  const payments = paidInAdvance(entry);
  return payments && [guest, payments].filter(Boolean).join(': ');
}
