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

  take({ guestdata: { foliounkid } }: OrderRecord): void {
    if (foliounkid) this.send(foliounkid, 1);
  }

  release({ guestdata: { foliounkid } }: OrderRecord): void {
    if (foliounkid) this.send(foliounkid, 0);
  }

  /** Frees what a reload or a release without the network has left locked. */
  releaseAllBut(open: readonly OrderRecord[]): void {
    for (const foliounkid of this.storage.read('lockedOrders') ?? []) {
      if (!open.some(({ guestdata }) => guestdata.foliounkid === foliounkid)) this.send(foliounkid, 0);
    }
  }

  private send(foliounkid: string, islock: Bit): void {
    if (!this.internetService.online || !this.storage.read('islogin')) return;
    this.calls = this.calls.then(() => this.update(foliounkid, islock)).catch(this.log.error);
  }

  /** A lock is noted before it is asked for, and forgotten only once it is known to be free. */
  private async update(foliounkid: string, islock: Bit): Promise<void> {
    const others = (this.storage.read('lockedOrders') ?? []).filter((id) => id !== foliounkid);
    if (islock) this.storage.add('lockedOrders', [...others, foliounkid]);
    await this.transactionLockService.updateGuestLockData({ foliounkid, islock });
    if (!islock) this.storage.add('lockedOrders', others);
  }
}
