import { ChangeDetectionStrategy, Component, ElementRef, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonInput } from '@ionic/angular/ion-input';
import { isFailure } from '../../core/api/refusal.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { IconDirective } from '../icon.directive.ts';
import { LoaderService } from '../loader/loader.service.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';
import { type ManagerApproval, ManagerCheck, type ManagerOperation } from './manager-check.ts';

const REASONS: Partial<Record<string, TextKey>> = {
  OrderDiscount: 'discount.lbl_orderdiscount',
  ItemDiscount: 'discount.lbl_itemdiscount',
  canOrderAfterDayCloseHours: 'outlet.lbl_daycloseafterhours',
  VoidOrder: 'order.lbl_voidorder',
  VoidItem: 'item.lbl_voiditem',
  CashBack: 'payment.lbl_cash_back_approval',
  Guestcheck: 'order.lbl_mangerPrintguestcheck',
  Receipt: 'order.lbl_mangerPrintRecipt',
  ReprintReceipt: 'order.lbl_mangerRePrintRecipt',
  ReprintGuestcheck: 'order.lbl_mangerRePrintguestcheck',
} satisfies Record<ManagerOperation, TextKey>;

/** Lets a manager approve, on the spot, what the signed-in user may not do. */
@Component({
  selector: 'manager-credential',
  imports: [DialogHeaderComponent, IonButton, IconDirective, IonInput, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './manager-credential.component.html',
})
export class ManagerCredentialComponent extends Dialog<ManagerApproval> {
  operation = '';
  /** What it is about, such as "4 Garlic bread". */
  subject = '';

  protected readonly internetService = inject(NetworkStatusService);
  protected readonly reasons = REASONS;
  protected readonly form = { username: '', password: '' };
  /** Empty fields are marked only after the first try. */
  protected tried = false;
  /** A browser fills no saved password into a read-only field. */
  protected passwordLocked = true;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly managerCheck = inject(ManagerCheck);
  private readonly databaseService = inject(DatabaseService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  protected async save(): Promise<void> {
    this.tried = true;
    if (!this.form.username) return this.selectField('username');
    if (!this.form.password) return this.selectField('password');
    try {
      // Back offices have no word for cash that goes back: they check the right to take off what it was paid for.
      const operation = this.operation === 'CashBack' ? 'VoidItem' : this.operation;
      const credentials = { ...this.form, operation };
      const { data } = await this.loader.during(() => this.managerCheck.validateManager(credentials));
      const isDiscount = this.operation === 'ItemDiscount' || this.operation === 'OrderDiscount';
      const discounts = isDiscount ? (data.discount ?? []) : [];
      this.close({ action: true, data: discounts, userunkid: data.userunkid, privileges: data.privileges });
    } catch (failure) {
      if (!isFailure(failure)) throw failure;
      this.selectField('password');
      this.explain(failure instanceof RequestError ? '' : failure.message);
    }
  }

  /** The binding alone comes a frame late, and a fast typist's first letters would be lost. */
  protected unlockPassword(): void {
    this.passwordLocked = false;
    this.field('password')?.removeAttribute('readonly');
  }

  private explain(refusal?: string): void {
    if (!refusal) return this.zqAlert.showNotification(text('front_common.lbl_approval_failed'));
    void this.zqAlert.showAlertMessage('Warning', escapeHtml(refusal));
    this.databaseService.logIt('WARNING', refusal, 'MANAGERCREDENTIAL');
  }

  /** What was typed stays, ready to be typed over. */
  private selectField(name: keyof typeof this.form): void {
    this.field(name)?.focus();
    this.field(name)?.select();
  }

  private field(name: keyof typeof this.form): HTMLInputElement | null {
    return this.element.querySelector(`input[name=${name}]`);
  }
}
