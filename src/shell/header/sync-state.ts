import { inject, Injectable, NgZone } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { CentralizeOrderService } from '../../core/network/centralize-order.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { isOn } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';

/** Connection and waiting orders as plain fields, kept current for all who show them. */
@Injectable({ providedIn: 'root' })
export class SyncState {
  private readonly zone = inject(NgZone);
  private readonly internetService = inject(NetworkStatusService);
  private readonly centralizeOrder = inject(CentralizeOrderService);
  private readonly syncService = inject(OrderSyncService);
  private newestCount = 0;

  /** The back office answers. */
  connected = this.internetService.online;
  /** Connected, but the device goes on numbering its orders itself. */
  ownNumbers = false;
  syncing = false;
  /** Orders with changes that the back office hasn't confirmed. */
  orderCount = 0;
  syncedTime = '';

  constructor() {
    // A moment later: the services announce a change before they have stored all of it.
    const refresh = () => this.zone.run(() => void Promise.resolve().then(() => this.refresh()));
    const events = inject(EventBus);
    for (const topic of ['app:databaseOperation', 'app:InternetStatus', 'user:loggedin'] as const) {
      events.subscribe(topic, refresh);
    }
    merge(
      this.internetService.onNetworkChange(),
      this.centralizeOrder.onNetworkChange(),
      this.syncService.onSyncingStatus(),
    )
      .pipe(takeUntilDestroyed())
      .subscribe(refresh);
  }

  private async refresh(): Promise<void> {
    this.connected = this.internetService.online;
    const hasCentralNumbers = isOn(new Common().getFromTerminalConfig('centralizedorderno'));
    this.ownNumbers = this.connected && hasCentralNumbers && !this.centralizeOrder.isOnline();
    this.syncing = this.syncService.getSyncingStatus();
    const count = ++this.newestCount;
    const { orderCount, syncedTime } = await this.syncService.getSyncOrderInfo();
    if (count !== this.newestCount) return;
    this.orderCount = orderCount;
    this.syncedTime = syncedTime;
  }
}
