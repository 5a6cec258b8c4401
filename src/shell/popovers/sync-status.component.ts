/*
 * Shows a title, then either the number of orders still to sync or the time of the last sync, and
 * a hint while offline. It keeps no copy of the state: the title and the template read the shared
 * `SyncState` anew whenever the view is checked. The button is there only while `ownNumbers` is
 * set and hands over to the order service.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CentralizeOrderService } from '../../core/network/centralize-order.service.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { SyncState } from '../header/sync-state.ts';

/** Says in words what the header's cloud shows, and follows it while open. */
@Component({
  selector: 'sync-status',
  imports: [IonButton, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'stack' },
  template: `
    <h2>{{ titleName | text }}</h2>
    <p role="status">
      @if (sync.orderCount) {
        {{ sync.orderCount }}
        {{
          (sync.connected
            ? 'front_common.lbl_order_remaining_to_sync'
            : 'front_common.lbl_order_wating_to_sync'
          ) | text
        }}
      } @else {
        <app-icon class="done" name="checkmark-done-outline" aria-hidden="true" />
        {{ 'front_common.lbl_last_synced_at' | text }} {{ sync.syncedTime }}
      }
    </p>
    @if (!sync.connected) {
      <small>{{ 'front_common.lbl_offline_keep_working' | text }}</small>
    }
    @if (sync.ownNumbers) {
      <ion-button (click)="actionOnline()">{{ 'front_common.lbl_go_online' | text }}</ion-button>
    }
  `,
  styles: `
    :host {
      padding: var(--s4);
    }

    p {
      display: flex;
      align-items: center;
      gap: var(--s2);
    }

    .done {
      color: var(--go);
    }
  `,
})
export class SyncStatusComponent extends Dialog<never> {
  private readonly centralizeOrder = inject(CentralizeOrderService);
  protected readonly sync = inject(SyncState);

  protected get titleName(): TextKey {
    // Being offline outranks the count. With 3 orders left and no connection the title says
    // offline, and the paragraph still shows the 3. Once connected, the same 3 give the title for
    // work in progress, and 0 gives the one for being in sync.
    if (!this.sync.connected) return 'front_common.lbl_system_offline';
    return this.sync.orderCount
      ? 'front_common.lbl_system_in_progress'
      : 'front_common.lbl_system_is_sync_with_server';
  }

  protected actionOnline(): void {
    // The popover stays open, and the button goes once `ownNumbers` is no longer set.
    this.centralizeOrder.setManageCentralizeOrder(true);
  }
}
