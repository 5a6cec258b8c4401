import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { isDroppable } from '../../order/engine/settlement/account-trail.ts';
import { isExternalPosting, kindOf } from '../../order/engine/settlement/tenders.ts';
import { PaymentGatewayService } from '../../services/settlement/payment-gateway.service.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';
import { ClickOutsideDirective } from '../../ui/directives/click-outside.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { OpenSettlement } from './open-settlement.ts';
import {
  type GatewayTransaction,
  type InformationRow,
  paymentInformation,
  transactionInformation,
} from './payment-information.ts';

/** The order's payments and what gateways have said, each with its details. */
@Component({
  selector: 'payment-summary',
  imports: [ClickOutsideDirective, CurrencyDecimalPipe, NgTemplateOutlet, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'scroll' },
  templateUrl: './payment-summary.component.html',
  styleUrl: './payment-summary.component.css',
})
export class PaymentSummaryComponent {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly paymentGatewayService = inject(PaymentGatewayService);
  private readonly loader = inject(LoaderService);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly failures = new Failures('SETTLEMENT');
  private readonly common = new Common();

  protected readonly open = inject(OpenSettlement);
  protected readonly mayVoid = this.common.hasPrivilege(Privilege.voidSettlement);
  /** The one open panel, and the row that it belongs to. */
  protected information?: { of: object; rows: InformationRow[] };

  protected get transactions(): GatewayTransaction[] {
    return (this.open.order.trandata ?? []) as GatewayTransaction[];
  }

  /** Empty for a line that counts. */
  protected stateOf(line: PaymentLine): string {
    if (line.void === VoidKind.failOnlinePayment) return text('payment.lbl_not_confirmed');
    return line.void === VoidKind.voidItem ? text('payment.lbl_voided') : '';
  }

  protected foreignAmount({ currencyunkid, exchangeamount = 0 }: PaymentLine): string {
    const isBase =
      !currencyunkid || sameId(currencyunkid, this.open.settlement.entry.baseCurrency.currencyunkid);
    return isBase ? '' : `(${this.common.getAmtWithCurrencySign(exchangeamount, currencyunkid)})\u00a0`;
  }

  protected showInformation(of: PaymentLine | GatewayTransaction): void {
    const rows =
      'paymenttype' in of
        ? paymentInformation(of, this.storage.read('APP_user'))
        : transactionInformation(of);
    this.information = { of, rows };
  }

  protected hideInformation(of: object): void {
    if (this.information?.of === of) this.information = undefined;
  }

  protected async voidPayment(line: PaymentLine): Promise<void> {
    const { settlement } = this.open;
    if (isExternalPosting(line) && !this.internetService.online) {
      return this.failures.tell('Alert', 'You need an internet connection to perform void operation.');
    }
    // The next row slides under the finger; the loader's going keeps a double tap off it.
    if (isDroppable(line)) await this.loader.during(() => Promise.resolve(settlement.remove(line)));
    else if (!(await this.voidSaved(line))) return;
    this.open.setDefaultPayment();
  }

  private async voidSaved(line: PaymentLine): Promise<boolean> {
    const question = { title: text('order.lbl22') };
    const reason = await unlessDismissed(this.reasonPicker.pick(ReasonType.VoidPayment, question));
    if (!reason?.id) return false;
    if (kindOf(line) === 'BANK' && line.pg_response && line.jsondata) {
      line.pg_void = this.paymentGatewayService.voidBodyOf(this.open.order, line);
    }
    this.open.settlement.voidPayment(line, String(reason.id), shownTime());
    return true;
  }
}
