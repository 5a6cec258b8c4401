import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { timer } from 'rxjs';
import { endsSession } from '../../core/api/token-interceptor.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type LockRequest, TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { Failures } from '../../ui/failures.ts';
import { claimTab, otherTabs, THIS_TAB } from '../../core/this-tab.ts';
import { unsavedFolios } from './unsaved-orders.ts';

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** What this terminal has locked and not yet freed: the order's `foliounkid`, a blank, and the tab. */
    lockedOrders: string[];
  }
}

/** By then an order that was saved in order to leave it has left its screen. */
const AFTER_SAVE_MS = 1000;

/**
 * Keeps other terminals off the saved orders that are open here. Screens only say which those are; what to lock
 * and what to free is worked out then, after a save, a reload or a login, and when the network returns.
 */
@Injectable({ providedIn: 'root' })
export class OrderLocks {
  private readonly storage = inject(StorageService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly life = inject(DestroyRef);
  private readonly failures = new Failures('TRANSACTIONLOCK');
  private readonly open = new Map<object, LockRequest[]>();
  /** Locked, and neither saved nor signed in again since: either may end a lock. */
  private readonly locked = new Set<string>();
  /** One request after the other: a release that overtook its lock would leave the order locked. */
  private work: Promise<unknown> = Promise.resolve();

  constructor() {
    const events = inject(EventBus);
    void claimTab(THIS_TAB);
    events.subscribe('order:stored', (orders) => this.lockAgain(orders), this.life);
    events.subscribe('user:loggedin', () => this.beginSession(), this.life);
    // Also at once, after a reload.
    this.internetService
      .onNetworkChange()
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.update());
  }

  /** From now on the screen has these orders open, and no others. */
  hold(screen: object, orders: readonly OrderRecord[]): void {
    const folios = orders.flatMap(({ guestdata }) => guestdata.foliounkid || []);
    this.setOpen(
      screen,
      folios.map((foliounkid) => ({ foliounkid, islock: 1 })),
    );
  }

  /** Whether an order screen of this tab has the order open. */
  isOpen(foliounkid: string): boolean {
    const requests = [...this.open.values()].flat();
    return requests.some((request) => 'islock' in request && request.foliounkid === foliounkid);
  }

  /** Holds the order for as long as a list settles it, however that ends. */
  async duringSettlement<T>({ guestdata: { foliounkid } }: OrderRecord, work: () => Promise<T>): Promise<T> {
    const settlement = {};
    this.setOpen(settlement, foliounkid ? [{ foliounkid, status: 1 }] : []);
    try {
      return await work();
    } finally {
      this.setOpen(settlement, []);
    }
  }

  /** Before a logout, while the token still counts. Resolves when the back office has answered. */
  async releaseAll(): Promise<void> {
    this.open.clear();
    await this.inTurn(() => this.releaseAllBut([], []));
  }

  private setOpen(screen: object, requests: LockRequest[]): void {
    if (requests.length) this.open.set(screen, requests);
    else this.open.delete(screen);
    this.update();
  }

  /** The last one may have taken its locks along. */
  private beginSession(): void {
    this.locked.clear();
    this.update();
  }

  private lockAgain(orders: readonly OrderRecord[]): void {
    for (const { guestdata } of orders) this.locked.delete(guestdata.foliounkid ?? '');
    if (!this.open.size) return;
    timer(AFTER_SAVE_MS)
      .pipe(takeUntilDestroyed(this.life))
      .subscribe(() => this.update());
  }

  private update(): void {
    void this.inTurn(async () => {
      if (!this.internetService.online || !this.storage.read('islogin')) return;
      const unsaved = unsavedFolios();
      const wanted = [...this.open.values()].flat();
      for (const foliounkid of unsaved.own) wanted.push({ foliounkid, islock: 1 });
      for (const request of wanted) if (!this.locked.has(request.foliounkid)) await this.lock(request);
      const kept = [...wanted.map(({ foliounkid }) => foliounkid), ...unsaved.all];
      await this.releaseAllBut(kept, await otherTabs());
    });
  }

  private inTurn(work: () => Promise<void>): Promise<unknown> {
    return (this.work = this.work.then(work).catch(this.failures.log));
  }

  private get notes(): string[] {
    return this.storage.read('lockedOrders') ?? [];
  }

  /** A lock is noted before it is asked for, and forgotten only once it is known to be free. */
  private async lock(request: LockRequest): Promise<void> {
    const note = `${request.foliounkid} ${THIS_TAB}`;
    if (!this.notes.includes(note)) this.storage.add('lockedOrders', [...this.notes, note]);
    await this.transactionLockService.updateGuestLockData(request);
    this.locked.add(request.foliounkid);
  }

  /** What another of these tabs has open too stays locked for that one. */
  private async releaseAllBut(kept: string[], tabs: string[]): Promise<void> {
    const theirs = this.notes.filter((note) => tabs.includes(note.split(' ')[1]));
    for (const note of this.notes) {
      const [foliounkid] = note.split(' ');
      if (kept.includes(foliounkid) || theirs.includes(note)) continue;
      const isShared = theirs.some((other) => other.startsWith(`${foliounkid} `));
      const request = { foliounkid, islock: 0 } as const;
      if (!isShared && endsSession(await this.transactionLockService.updateGuestLockData(request))) return;
      this.locked.delete(foliounkid);
      this.storage.add(
        'lockedOrders',
        this.notes.filter((other) => other !== note),
      );
    }
  }
}
