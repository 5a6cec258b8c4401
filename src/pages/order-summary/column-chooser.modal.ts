import { ChangeDetectionStrategy, Component } from '@angular/core';
import type { ReorderEndCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { IonReorderGroup } from '@ionic/angular/ion-reorder-group';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import type { OrderColumn } from '../../core/records/master-data.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { MOST_COLUMNS } from './order-columns.rules.ts';

/** Ticks, sizes and arranges the columns of `data` in place; the result is the ticked ones. */
@Component({
  selector: 'custom-column',
  imports: [
    DialogHeaderComponent,
    FormCheckComponent,
    IconDirective,
    IonButton,
    IonReorder,
    IonReorderGroup,
    PropertyFilterPipe,
    SearchFieldComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './column-chooser.modal.html',
  styleUrl: './column-chooser.modal.css',
})
export class OrderColumnChooserModal extends Dialog<OrderColumn[] | { reset: true }> {
  title = '';
  data: OrderColumn[] = [];

  protected readonly sizeNames = ['S', 'M', 'L'];
  protected readonly segments = [
    { id: 'column', caption: 'common_report.lbl_columns' },
    { id: 'arrangement', caption: 'common_report.lbl_arrangement' },
  ] as const;
  protected segment: 'column' | 'arrangement' = 'column';
  protected searchtext = '';

  protected get selectedItems(): OrderColumn[] {
    return this.data.filter(({ selected }) => selected);
  }

  protected get isTooMany(): boolean {
    return this.selectedItems.length > MOST_COLUMNS;
  }

  protected setSize(column: OrderColumn, chosen: number): void {
    column.size.forEach((size, position) => (size.checked = position === chosen));
  }

  protected drop({ detail }: ReorderEndCustomEvent): void {
    // The rows are moved by drawing them anew.
    detail.complete(false);
    this.move(detail.from, detail.to);
  }

  /** Positions among the ticked columns. */
  protected move(from: number, to: number): void {
    const { selectedItems, data } = this;
    if (!selectedItems[to]) return;
    const target = data.indexOf(selectedItems[to]);
    data.splice(target, 0, ...data.splice(data.indexOf(selectedItems[from]), 1));
  }
}
