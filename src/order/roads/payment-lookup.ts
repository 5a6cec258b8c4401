import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { Failures } from '../../ui/failures.ts';
import { sameId } from '../engine/amounts.ts';
import { nothingDue } from '../engine/is-settled.ts';
import { isLive } from '../engine/line-facts.ts';
import type { GatewayResponse, OrderRecord } from '../engine/order-record.ts';
import type { OrderIdentity } from '../engine/stored-ids.ts';

/** What has become of a payment whose answer was lost. */
@Injectable({ providedIn: 'root' })
export class PaymentLookup {
  private readonly storedCopies = inject(StoredCopies);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('SETTLEMENT');
  private readonly common = new Common();

  /** The back office's order if it counts that payment, false if it doesn't, undefined when it can't be asked. */
  async recorded(order: OrderIdentity, hashCode: number): Promise<OrderRecord | false | undefined> {
    const copies = await this.copiesOf(order);
    const { foliounkid, display_order_no } = order.guestdata;
    const isFindable = !!foliounkid || !!display_order_no || order.orderdata.length > 0;
    const paid = copies?.find((copy) => copy && isPaidBy(copy, hashCode));
    return copies && (paid ?? (isFindable ? false : undefined));
  }

  /**
   * What has become of a card at a gateway; undefined while nobody knows. "over": it was declined, or the order has been paid
   * otherwise. `transaction` is the gateway's own id for the payment.
   */
  async verdictOn(
    order: OrderIdentity,
    hashCode: number,
    transaction: string,
  ): Promise<'paid' | 'over' | undefined> {
    const [copy] = (this.internetService.online && (await this.copiesOf(order))) || [];
    if (!copy) return undefined;
    if (isPaidBy(copy, hashCode)) return 'paid';
    const answers = (copy.trandata ?? []) as { value?: GatewayResponse }[];
    const isDeclined = answers.some(({ value }) => sameId(value?.cmnpgtransactionid, transaction));
    return isDeclined || nothingDue(copy, this.common.getCurDigitsAfterDecimal()) ? 'over' : undefined;
  }

  private async copiesOf(order: OrderIdentity): Promise<(OrderRecord | undefined)[] | undefined> {
    return this.internetService
      .whileReachable((signal) => this.storedCopies.of([order], signal))
      .catch(this.failures.log);
  }
}

const isPaidBy = ({ paymentdata }: OrderRecord, hashCode: number): boolean =>
  paymentdata.some((line) => isLive(line) && line.hash_code === hashCode);
