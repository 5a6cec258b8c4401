import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { TransactionLockService } from '../../../order/api/transaction-lock.service.ts';
import type { Bit, OrderRecord } from '../../../order/engine/order-record.ts';
import { ScreenLog } from '../screen-log.service.ts';

/** Tells other terminals which saved orders are open here. Nobody waits for the answer. */
@Injectable({ providedIn: 'root' })
export class OrderLocks {
  private readonly storage = inject(StorageService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly log = inject(ScreenLog);
  /** One call after the other: a release that overtook its lock would leave the order locked. */
  private calls: Promise<unknown> = Promise.resolve();

  take(order: OrderRecord): void {
    this.send(order, 1);
  }

  release(order: OrderRecord): void {
    this.send(order, 0);
  }

  private send({ guestdata: { foliounkid } }: OrderRecord, islock: Bit): void {
    if (!foliounkid || !this.internetService.online || !this.storage.read('islogin')) return;
    this.calls = this.calls
      .then(() => this.transactionLockService.updateGuestLockData({ foliounkid, islock }))
      .catch(this.log.error);
  }
}
