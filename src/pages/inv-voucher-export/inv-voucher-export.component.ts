/*
 * Exports inventory items, narrowed by storage area, category and item type, with extra columns on
 * request. Opening the dialog starts loading the two filter lists, and the template writes each
 * choice straight into the fields of the class. The export reads those fields at the moment of the
 * tap and resets none of them, so a second sheet starts from the same choices.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { InventoryApiService, type NamedRow } from '../../services/inventory/inventory-api.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { MultiSelectDropdownComponent } from '../../ui/pickers/multi-select-dropdown.component.ts';

/** Downloads the items as a spreadsheet to count them on. It stays open for further sheets. */
@Component({
  selector: 'inv-voucher-export',
  imports: [DialogHeaderComponent, FormCheckComponent, IonButton, MultiSelectDropdownComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="'front_common.lbl_items_export' | text" (dismiss)="close()"></header>
    <div class="scroll stack">
      <small>{{ 'front_common.lbl_items_export_msg' | text }}</small>
      <h2>{{ 'front_common.lbl_filter' | text }}</h2>
      <zq-multi-select-dropdown
        [placeholder]="'front_common.lbl_select_storage_area' | text"
        [floating]="'front_common.lbl_storage_area' | text"
        [listData]="storageAreaList"
        [alias]="alias"
        (onSelected)="selectedStorageAreaList = $event"
      />
      <zq-multi-select-dropdown
        [placeholder]="'front_common.lbl_select_category' | text"
        [floating]="'front_common.lbl_category_name' | text"
        [listData]="categoryList"
        [alias]="alias"
        (onSelected)="selectedCategoryList = $event"
      />
      <h2>{{ 'front_common.lbl_item_type' | text }}</h2>
      <div class="chips" role="radiogroup" [attr.aria-label]="'front_common.lbl_item_type' | text">
        @for (type of itemTypes; track type.id) {
          @let isChosen = type.id === itemType;
          <button class="chip" role="radio" [attr.aria-checked]="isChosen" (click)="itemType = type.id">
            {{ type.label }}
          </button>
        }
      </div>
      <h2>{{ 'front_common.lbl_additional_columns' | text }}</h2>
      <div class="columns">
        @for (column of columns; track column.id) {
          <form-check [label]="column.label" [(checked)]="column.isWanted" />
        }
      </div>
    </div>
    <footer>
      <ion-button (click)="export()">{{ 'common.lbl41' | text }}</ion-button>
    </footer>
  `,
  styles: `
    .columns {
      display: grid;
      grid-template-columns: 1fr 1fr;
    }
  `,
})
export class InvVoucherExportComponent extends Dialog<never> implements OnInit {
  protected readonly alias = { id: 'id', value: 'name' };
  protected readonly itemTypes = [
    { id: 'all', label: text('front_common.lbl_all') },
    { id: 'intermediate', label: text('front_common.lbl_intermediate') },
    { id: 'ingredient', label: text('front_common.lbl_ingredient') },
  ];
  /**
   * The ids become the keys of the request, so renaming one changes what is sent. The checkboxes
   * write isWanted into these same objects.
   */
  protected readonly columns = [
    { id: 'itemCode', label: text('front_common.lbl_item_code'), isWanted: false },
    { id: 'storageArea', label: text('front_common.lbl_storage_area'), isWanted: false },
    { id: 'categoryName', label: text('front_common.lbl_category_name'), isWanted: false },
    { id: 'stockonHands', label: text('front_common.lbl_stock_on_hands'), isWanted: false },
  ];
  /**
   * Undefined until load() has finished, and an empty array afterwards if the read gave nothing.
   */
  protected storageAreaList?: NamedRow[];
  protected categoryList?: NamedRow[];
  /**
   * The dropdown's event replaces the whole array; until then the export goes out without a
   * storage area.
   */
  protected selectedStorageAreaList: ChoiceRow[] = [];
  protected selectedCategoryList: ChoiceRow[] = [];
  /**
   * Has to be one of the ids in itemTypes, or no chip shows as chosen.
   */
  protected itemType = 'all';

  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');

  ngOnInit(): void {
    // Nobody waits for this, so the dialog is on screen before its lists are filled.
    void this.load();
  }

  protected async export(): Promise<void> {
    // Each selection turns into its ids with commas between them: rows with the ids 3 and 7 give
    // "3,7", and no rows give an empty string.
    const [areas, categories] = [this.selectedStorageAreaList, this.selectedCategoryList].map((rows) =>
      rows.map(({ id }) => id).join(),
    );
    // Unwanted columns are sent too, as false. With only the item code ticked, itemCode is true
    // and the other three are false.
    const columns = Object.fromEntries(this.columns.map(({ id, isWanted }) => [id, isWanted]));
    const hasRows = await this.failures.attempt(() =>
      this.invApi.exportInvItemForPhysicalCount(areas, categories, this.itemType, columns),
    );
    // Only an explicit false means that there was nothing to export. An attempt without a result
    // gives undefined, which must not be reported as an empty sheet.
    if (hasRows === false) this.zqAlert.showNotification(text('common.lbl35'));
  }

  private async load(): Promise<void> {
    // Each read has an attempt of its own, so one that fails doesn't cost the other dropdown its
    // list. The names on the left follow the order of the calls, categories first.
    const [categories, areas] = await Promise.all([
      this.failures.attempt(() => this.invApi.getCategoryList()),
      this.failures.attempt(() => this.invApi.getStorageAreaList()),
    ]);
    this.categoryList = categories ?? [];
    this.storageAreaList = areas ?? [];
  }
}
