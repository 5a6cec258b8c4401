import { inject, Injectable } from '@angular/core';
import { first, type Subscription } from 'rxjs';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { GuestChannel, OutletChannel } from '../../order/ports.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { Failures } from '../../ui/failures.ts';
import { AlertPlace } from '../alerts/alert-place.ts';

/** What a session does as soon as there is a line: registers, listens, and settles what an earlier page has left. */
@Injectable({ providedIn: 'root' })
export class SessionLine {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly deviceService = inject(DeviceService);
  private readonly outletChannel = inject(OutletChannel);
  private readonly guestChannel = inject(GuestChannel);
  private readonly alertPlace = inject(AlertPlace);
  private readonly orderLocks = later(
    async () => (await import('../../services/order-actions/order-locks.service.ts')).OrderLocks,
  );
  private readonly cutOffSaves = later(
    async () => (await import('../../order/roads/cut-off-saves.ts')).CutOffSaves,
  );
  private readonly unheardVoids = later(
    async () => (await import('../../order/roads/unheard-voids.ts')).UnheardVoids,
  );
  private readonly owedReceipts = later(
    async () => (await import('../../order/roads/owed-receipts.ts')).OwedReceipts,
  );
  private readonly outsideBooks = later(
    async () => (await import('../../order/roads/outside-books.ts')).OutsideBooks,
  );
  private readonly printCounts = later(
    async () => (await import('../../order/roads/print-counts.ts')).PrintCounts,
  );
  private readonly ledgerVoids = later(
    async () => (await import('../../services/accounts/ledger-voids.service.ts')).LedgerVoids,
  );
  private readonly ledgerPayments = later(
    async () => (await import('../../services/accounts/ledger-payments.service.ts')).LedgerPayments,
  );
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();
  private awaitedLine?: Subscription;

  connectWhenOnline(): void {
    this.awaitedLine?.unsubscribe();
    const connect = () => void (this.auth.checkForSession() && this.connect().catch(this.log));
    if (this.internetService.online) return connect();
    this.awaitedLine = this.internetService
      .onNetworkChange()
      .pipe(first(() => this.internetService.online))
      .subscribe(connect);
  }

  private async connect(): Promise<void> {
    await this.deviceService.registerDevice('app_init');
    // A failed registration, or a counter that was due after working offline, is no reason to stay deaf all day.
    if (this.storage.read('block') || !this.auth.checkForSession()) return;
    this.auth.renewRights().catch(this.log);
    this.listenForOrders().catch(this.log);
    this.settleWhatIsLeft();
    void this.API.checkAppUpdate();
    await this.outletChannel.connect();
  }

  /** The alerts first, so that they hear the first order. */
  private async listenForOrders(): Promise<void> {
    const isOwed =
      this.storage.read('guestAnswers')?.length || this.storage.read('printedHubTickets')?.length;
    if (this.common.getFromTerminalConfig('morvel_ref_id') || this.common.hearsGuests() || isOwed)
      await this.alertPlace.begin();
    if (this.auth.checkForSession()) this.guestChannel.initNotificationSystem();
  }

  /** Each is loaded only where there is something to settle. */
  private settleWhatIsLeft(): void {
    // It frees them by itself, on whatever page the user is.
    if (this.storage.read('lockedOrders')?.length) this.orderLocks().catch(this.log);
    const others = {
      givenUpOrders: this.cutOffSaves,
      pendingVoids: this.unheardVoids,
      owedReceipts: this.owedReceipts,
      unheardOrders: this.outsideBooks,
      printCounts: this.printCounts,
      halfVoids: this.ledgerVoids,
      keptPayments: this.ledgerPayments,
    };
    for (const key of Object.keys(others) as (keyof typeof others)[])
      if (this.storage.read(key)?.length) others[key]().then((service) => service.settle(), this.log);
  }
}
