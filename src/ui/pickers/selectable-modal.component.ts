import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { later } from '../../core/later.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';
import { ChoiceListComponent } from './choice-list.component.ts';
import type { MultiSelectableParams } from './picker-params.ts';

/** The list picker. `ModalService.pickOne` and `pickMany` open it and know the type of its result. */
@Component({
  selector: 'zq-selectable',
  imports: [ChoiceListComponent, DialogHeaderComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog picker' },
  template: `
    <header [dialogTitle]="title" (dismiss)="close()"></header>
    <choice-list
      [rows]="items"
      [label]="title"
      [current]="current"
      [searchable]="showSearchBar && items.length > 2"
      [multi]="canMultiSelect"
      [secondLine]="withDescription ? 'desc' : undefined"
      [honoursDisable]="!canMultiSelect && !withDescription"
      [selectAllText]="canMultiSelect && showSelectAll ? ('tooltip.selectall' | text) : ''"
      [allSelected]="selectAll"
      [emptyText]="'delivery_manager.lbl_No_record_found' | text"
      (choose)="itemClick($event)"
      (toggleAll)="selectAllItem($event)"
    />
    <footer [class.only-for-thumbs]="!canMultiSelect && !voidReasonRemark">
      <ion-button fill="clear" class="only-for-thumbs" (click)="close()">
        {{ 'common.lbl31' | text: 'Cancel' }}
      </ion-button>
      @if (voidReasonRemark) {
        <ion-button fill="outline" (click)="addRemark()">{{ 'common.lbl_voidremark' | text }}</ion-button>
      }
      @if (canMultiSelect) {
        <ion-button (click)="saveModal()">
          {{ saveCaption || ('common.lbl1' | text) }}
          @if (ticked) {
            <span aria-hidden="true">&nbsp;({{ ticked }})</span>
          }
        </ion-button>
      }
    </footer>
  `,
})
export class SelectableModalComponent
  extends Dialog<ChoiceRow | ChoiceRow[]>
  implements MultiSelectableParams, OnInit
{
  data: ChoiceRow[] = [];
  title = '';
  showSearchBar = true;
  canMultiSelect = false;
  showSelectAll = false;
  withDescription = false;
  defaultSelected = false;
  saveCaption = '';
  isSelectionMandatoryOnSave = false;
  voidReasonRemark = false;
  reasontype?: number;

  protected items: ChoiceRow[] = [];
  protected current?: ChoiceRow;
  protected selectAll = false;
  protected ticked = 0;

  private readonly zqAlert = inject(AlertService);
  private readonly newReasons = later(async () => (await import('./new-reason.service.ts')).NewReasonService);

  ngOnInit(): void {
    this.items = this.data;
    this.current = this.data.find((row) => row.checked);
    if (!this.defaultSelected) for (const row of this.data) row.selected = false;
    this.count();
  }

  protected itemClick(row: ChoiceRow): void {
    if (!this.canMultiSelect) return this.close(row);
    row.selected = !row.selected;
    this.count();
  }

  /** Under a search it acts on what the user sees; its own tick counts all rows. */
  protected selectAllItem(listed: ChoiceRow[]): void {
    const ticked = !listed.every((row) => row.selected);
    for (const row of listed) row.selected = ticked;
    this.count();
  }

  private count(): void {
    this.ticked = this.data.filter((row) => row.selected).length;
    this.selectAll = this.ticked === this.data.length;
  }

  protected saveModal(): void {
    const ticked = this.data.filter((row) => row.selected);
    if (ticked.length || !this.isSelectionMandatoryOnSave) this.close(ticked);
    else void this.zqAlert.showAlertMessage('Alert', 'Please select atleast one item.');
  }

  protected async addRemark(): Promise<void> {
    (await this.newReasons()).ask(this.reasontype, (row) => {
      this.data.push(row);
      this.items = [...this.data];
      this.itemClick(row);
    });
  }
}
