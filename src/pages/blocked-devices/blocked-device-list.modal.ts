import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { searchable } from '../../core/search-text.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { deviceName } from '../../services/online-orders/contactless.rules.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';

const QUESTION = {
  title: 'Unblock Device',
  message: 'You are about to unblock the device. Are you sure?',
  primaryButton: 'Unblock',
};

/** The guests' phones that may not order here. */
@Component({
  selector: 'contactless-block-list',
  imports: [DialogHeaderComponent, IonButton, ListStateComponent, SearchFieldComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="'common.lbl_block_list' | text" (dismiss)="close()"></header>
    <div class="filters">
      <search-field [placeholder]="'dinein.lbl_search' | text" [(value)]="searchText" />
    </div>
    <div class="scroll flush">
      @for (device of shown; track device.id) {
        <div class="item" role="group" [attr.aria-label]="device.name">
          <b class="cut" [title]="device.name">{{ device.name }}</b>
          <ion-button class="end" fill="outline" (click)="unblockDevice(device.id)">
            {{ 'common.lbl_unblock' | text }}
          </ion-button>
        </div>
      }
      <list-state
        icon="receipt-outline"
        [list]="list"
        [emptyText]="'delivery_manager.lbl_No_record_found' | text"
      />
    </div>
  `,
})
export class BlockedDeviceListModal extends Dialog<never> implements OnInit {
  private readonly cld = inject(ContactlessOrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('CONTACTLESS');

  protected searchText = '';
  protected readonly list = new PagedList({
    filter: {},
    pageSize: Infinity,
    read: () => this.loadBlockedDeviceList(),
    onFailure: this.failures.log,
  });

  protected get shown() {
    const sought = searchable(this.searchText.trim());
    return this.list.rows.filter(({ name }) => searchable(name).includes(sought));
  }

  ngOnInit(): void {
    void this.list.load();
  }

  protected async unblockDevice(id: string): Promise<void> {
    if (!(await unlessDismissed(this.zqAlert.askConfirmation(QUESTION)))) return;
    if (await this.failures.attempt(() => this.cld._unblockDevice(id), { title: 'Alert' }))
      await this.list.refresh();
  }

  /** A phone without a name is listed by its number, or it could never be unblocked. */
  private async loadBlockedDeviceList() {
    const { data } = await this.cld._blockedDeviceList();
    return {
      rows: data.map(({ clddeviceunkid: id, device_info }) => ({
        id,
        name: deviceName(device_info) || `#${id}`,
      })),
    };
  }
}
