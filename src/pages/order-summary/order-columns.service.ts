import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { DefaultOrderColumns } from '../../core/records/default-order-columns.ts';
import type { OrderColumn, OrderColumnLayout } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, type Numeric } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderListService } from '../../services/order-list/order-list.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { columnsOf, defaultColumns, offeredColumns, withColumns, withWidths } from './order-columns.rules.ts';

/** By order type code. */
const TYPE_NAMES: TextKey[] = [
  'navigation.lbl_all',
  'navigation.lbl21',
  'navigation.lbl22',
  'navigation.lbl23',
  'navigation.lbl57',
  'navigation.lbl_nocharge',
];

const loadChooser = async () => (await import('./column-chooser.modal.ts')).OrderColumnChooserModal;

/** The user's columns for each order type, kept at the back office and on the device. */
@Injectable({ providedIn: 'root' })
export class OrderColumns {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly orderListService = inject(OrderListService);
  private readonly failures = new Failures('ORDERSUMMARY');
  private readonly common = new Common();

  shown(type: Numeric): OrderColumn[] {
    return captioned(columnsOf(this.layouts(), type)).filter(({ selected }) => selected);
  }

  /** Lets the user choose. True once another choice is saved. */
  async configure(type: Numeric): Promise<boolean> {
    const layouts = this.layouts();
    const offered = offeredColumns(columnsOf(layouts, type), (code) => this.common.getOrderPrivileges(code));
    const title = `${text(TYPE_NAMES[Number(type)])} ${text('navigation.lbl_configuration')}`;
    const data = captioned(offered);
    const choice = await unlessDismissed(this.modalCtrl.openSelectableModal(loadChooser(), { title, data }));
    if (!choice) return false;
    if (!this.internetService.online) {
      return this.failures.refusal(
        'No Internet',
        'You need an internet connection to save setting permanently!.',
      );
    }
    const chosen = withColumns(layouts, type, 'reset' in choice ? defaultColumns(type) : withWidths(data));
    if (!(await this.failures.attempt(() => this.orderListService.setCustomColumn(chosen)))) return false;
    this.storage.add('customColumn', chosen);
    return true;
  }

  private layouts(): OrderColumnLayout[] {
    const stored = this.storage.read('customColumn');
    if (stored?.length) return stored;
    this.storage.add('customColumn', DefaultOrderColumns);
    return DefaultOrderColumns;
  }
}

/** Copies, with their headers in the user's language. */
function captioned(columns: OrderColumn[]): OrderColumn[] {
  return columns.map((column) => ({
    ...structuredClone(column),
    selected: isOn(column.selected),
    value: (column.langkey && text(column.langkey as TextKey)) || column.value,
  }));
}
