import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { accepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { type LockedOrder, TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { type Page, PagedList, type PageRequest } from '../../ui/lists/paged-list.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';

const PAGE_SIZE = 10;

/** The orders that are locked, for a manager to release. */
@Component({
  selector: 'transaction-lock',
  imports: [
    DialogHeaderComponent,
    FormCheckComponent,
    IonButton,
    ListStateComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './transaction-lock.modal.html',
})
export class TransactionLockModal extends Dialog<never> implements OnInit {
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('TRANSACTIONLOCK');

  protected readonly list = new PagedList<LockedOrder, { selectedAll: boolean }>({
    filter: { selectedAll: false },
    pageSize: PAGE_SIZE,
    read: ({ selectedAll }, page) => this.loadGuestData(selectedAll, page),
    keyOf: (row) => row.foliounkid ?? row,
    onFailure: this.failures.log,
  });
  protected selected = new Set<LockedOrder>();

  protected get selectedAll(): boolean {
    return this.selected.size > 0 && this.selected.size === this.list.rows.length;
  }

  ngOnInit(): void {
    void this.list.load();
  }

  protected selectRecord(row: LockedOrder): void {
    if (!this.selected.delete(row)) this.selected.add(row);
  }

  /** Ticks what the back office sends when asked for all. */
  protected async selectAllRecords(): Promise<void> {
    if (this.selectedAll) return this.selected.clear();
    this.list.filter = { selectedAll: true };
    if (await this.list.refresh()) this.selected = new Set(this.list.rows);
  }

  protected releaseGuest({ foliounkid = '-1' }: LockedOrder): Promise<void> {
    const request = { foliounkid, status: 0, guesttype: 'GUESTLOCK' } as const;
    return this.release(() => this.transactionLockService.updateGuestLockData(request));
  }

  protected releaseSelected(): Promise<void> {
    const foliounkid = [...this.selected].map((row) => row.foliounkid).join();
    return this.release(() => this.transactionLockService.updateGuestLockDataSelected({ foliounkid }));
  }

  private async release(send: () => Reply): Promise<void> {
    const question = {
      title: text('front_common.lbl_unlock_order'),
      message: text('front_common.lbl_relese_transactions_lock'),
      primaryButton: text('common.lbl_unlock'),
    };
    if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return;
    const words = { fallback: text('front_common.lbl_not_unlocked') };
    if (!(await this.failures.attempt(async () => accepted(await send(), 'Success'), words))) return;
    this.selected.clear();
    await this.list.load({ selectedAll: false });
  }

  private async loadGuestData(
    selectedAll: boolean,
    { offset, size }: PageRequest,
  ): Promise<Page<LockedOrder>> {
    const selectedCount = this.selected.size;
    const reply = await this.transactionLockService.loadLockGuest({
      outletunkid: new Common().getOutletID(),
      page_no: offset + 1,
      page_size: size,
      total: this.list.total ?? 0,
      count: this.list.rows.length,
      selectedAll,
      selectedCount,
      showActions: selectedCount > 0,
    });
    if (!Array.isArray(reply.data)) throw new Refusal(messageOf(reply), reply);
    return { rows: reply.data, total: Number(reply.cnt) || reply.data.length };
  }
}
