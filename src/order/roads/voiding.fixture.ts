import { option, outcome } from '../../testing/dialog-gestures.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { answer } from '../items/taking-order.fixture.ts';
import type { Till } from '../../testing/till.ts';
import type { SelectedOrder } from './void.rules.ts';

/** The order as a list hands it to the void road. */
export function selected({ guestdata, paymentdata }: OrderRecord): SelectedOrder {
  return {
    foliounkid: guestdata.foliounkid ?? '',
    orderDate: guestdata.time.slice(0, 10),
    isSettled: paymentdata.length > 0,
  };
}

export const chooseReason = () => option('Guest left').click();

/** Walks through the dialogs as a user who needs no approval. */
export async function voidOrders(till: Till, orders: OrderRecord[]) {
  const voiding = outcome(till.orderOp.initVoidOrder(orders.map(selected)));
  await answer('Void or wastage', 'Void');
  await chooseReason();
  return voiding;
}
