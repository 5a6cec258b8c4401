import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { Failures } from '../../ui/failures.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import type { OrderIdentity } from '../engine/stored-ids.ts';

/** What has become of a payment whose answer was lost. */
@Injectable({ providedIn: 'root' })
export class PaymentLookup {
  private readonly storedCopies = inject(StoredCopies);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('SETTLEMENT');

  /** The back office's order if it counts that payment, false if it doesn't, undefined when it can't be asked. */
  async recorded(order: OrderIdentity, hashCode: number): Promise<OrderRecord | false | undefined> {
    const copies = await this.internetService
      .whileReachable((signal) => this.storedCopies.of([order], signal))
      .catch(this.failures.log);
    const isPaidBy = ({ paymentdata }: OrderRecord) =>
      paymentdata.some((line) => isLive(line) && line.hash_code === hashCode);
    const { foliounkid, display_order_no } = order.guestdata;
    const isFindable = !!foliounkid || !!display_order_no || order.orderdata.length > 0;
    return copies && (copies.find((copy) => copy && isPaidBy(copy)) ?? (isFindable ? false : undefined));
  }
}
