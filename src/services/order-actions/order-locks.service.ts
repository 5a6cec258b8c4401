import { inject, Injectable } from '@angular/core';
import { endsSession } from '../../core/api/token-interceptor.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type LockRequest, TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { Failures } from '../../ui/failures.ts';
import { storedUnsavedOrders } from './unsaved-orders.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** The `foliounkid` of each order that this terminal has locked and not yet freed. */
    lockedOrders: string[];
  }
}

/** Tells other terminals which saved orders are open here. Nobody waits for the answer. */
@Injectable({ providedIn: 'root' })
export class OrderLocks {
  private readonly storage = inject(StorageService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('TRANSACTIONLOCK');
  /** One call after the other: a release that overtook its lock would leave the order locked. */
  private calls: Promise<unknown> = Promise.resolve();
  private settling?: string;

  take({ guestdata: { foliounkid } }: OrderRecord): void {
    if (foliounkid) this.send({ foliounkid, islock: 1 }, true);
  }

  release({ guestdata: { foliounkid } }: OrderRecord): void {
    if (foliounkid) this.send({ foliounkid, islock: 0 }, false);
  }

  /** Holds the order for as long as a list settles it, however that ends. */
  async duringSettlement<T>({ guestdata: { foliounkid } }: OrderRecord, work: () => Promise<T>): Promise<T> {
    if (!foliounkid) return work();
    this.settling = foliounkid;
    this.send({ foliounkid, status: 1 }, true);
    try {
      return await work();
    } finally {
      this.settling = undefined;
      this.send({ foliounkid, islock: '0' }, false);
    }
  }

  /** Frees what a reload or a release without the network has left locked. */
  releaseAllBut(open: readonly OrderRecord[]): void {
    const kept = [this.settling, ...open.map(({ guestdata }) => guestdata.foliounkid)];
    for (const foliounkid of this.storage.read('lockedOrders') ?? []) {
      if (!kept.includes(foliounkid)) this.send({ foliounkid, islock: 0 }, false);
    }
  }

  /** For a list: only an order with unsaved changes is still open on this terminal. */
  releaseAllButUnsaved(): void {
    this.releaseAllBut(storedUnsavedOrders().map(({ modified }) => modified));
  }

  /** Before a logout, while the token still counts. Resolves when the back office has answered. */
  async releaseAll(): Promise<void> {
    this.releaseAllBut([]);
    await this.calls;
  }

  private send(request: LockRequest, locks: boolean): void {
    if (!this.internetService.online || !this.storage.read('islogin')) return;
    this.calls = this.calls.then(() => this.update(request, locks)).catch(this.failures.log);
  }

  /** A lock is noted before it is asked for, and forgotten only once it is known to be free. */
  private async update(request: LockRequest, locks: boolean): Promise<void> {
    const others = (this.storage.read('lockedOrders') ?? []).filter((id) => id !== request.foliounkid);
    if (locks) this.storage.add('lockedOrders', [...others, request.foliounkid]);
    const reply = await this.transactionLockService.updateGuestLockData(request);
    if (!locks && !endsSession(reply)) this.storage.add('lockedOrders', others);
  }
}
