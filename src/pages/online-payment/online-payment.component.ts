import { ChangeDetectionStrategy, Component, DestroyRef, inject, type OnInit } from '@angular/core';
import { DomSanitizer, type SafeResourceUrl } from '@angular/platform-browser';
import { IonButton } from '@ionic/angular/ion-button';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import type { GatewayResult } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { AfterVerdict } from '../../services/settlement/after-verdict.ts';
import { PaymentGatewayService } from '../../services/settlement/payment-gateway.service.ts';
import { type AwaitedCard, PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/** Until then the cashier can't leave a guest who is paying. */
const WAIT_MS = 60_000;

/**
 * A sale (`objPayment`, `orderInfo`) shows the gateway's page and waits to be closed by the verdict, which
 * opens this dialog anew (`objPgResponse`). "abandoned": the cashier has stopped waiting for it.
 */
@Component({
  selector: 'onlinepayment',
  imports: [DialogHeaderComponent, IconDirective, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './online-payment.component.html',
  styleUrl: './online-payment.component.css',
})
export class OnlinePaymentComponent extends Dialog<'abandoned'> implements OnInit {
  objPayment!: PaymentLine;
  orderInfo!: OrderRecord;
  objPgResponse?: GatewayResult;
  /** The user may have moved on from it. */
  orderName?: string;
  card?: AwaitedCard;
  /** The verdict is on the order that was being settled, so the screen is through with that order. */
  endsSettlement = false;

  private readonly eventListener = inject(EventBus);
  private readonly desktopShell = inject(DesktopShell);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly paymentGatewayService = inject(PaymentGatewayService);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly journal = inject(PaymentJournal);
  private readonly zqAlert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly failures = new Failures('SETTLEMENT');

  protected paymentStatus: '' | 'PROCCESS' | 'PROCCESS-APP' | 'SUCCESS' | 'FAIL' = '';
  protected pgurl?: SafeResourceUrl;
  protected mayClose = true;
  protected responseMessage = '';
  protected details: { label: TextKey; value?: string | number }[] = [];

  ngOnInit(): void {
    if (this.objPgResponse) this.proccessPayment(this.objPgResponse);
    else void this.preparePgData();
  }

  protected leave(): void {
    const isWaiting = this.paymentStatus.startsWith('PROCCESS');
    if (this.paymentStatus === 'PROCCESS-APP') this.commandWindow('close');
    this.close(isWaiting && 'abandoned');
    if (this.endsSettlement) this.leaveOrder();
  }

  /** An order screen closes without a question: its order has been saved. */
  private leaveOrder(): void {
    const close = document.querySelector<HTMLElement>('.cancelOrderPage');
    close?.classList.add('ignoreConfirmBox');
    close?.click();
  }

  private async preparePgData(): Promise<void> {
    const answer = await this.askForId().catch(this.failures.log);
    if (this.destroyRef.destroyed) return;
    const id = typeof answer === 'object' && answer?.transactionID;
    if (id) {
      this.journal.noteTransaction(this.objPayment, id);
      return this.showPage(this.paymentGatewayService.paymentPageOf(id));
    }
    this.zqAlert.showNotification((typeof answer === 'string' && answer) || 'Something went wrong.', 4000);
    this.close();
  }

  private async askForId() {
    const { paymentGatewayService: gateway, orderInfo, objPayment } = this;
    const body = gateway.preparePGRequestBody(orderInfo, objPayment, Number(objPayment.amount), 'sale');
    const reply = await gateway.getPGTranId(body);
    return reply.status ? reply.data : undefined;
  }

  private showPage(url: string): void {
    this.paymentStatus = this.commandWindow('open', url) ? 'PROCCESS-APP' : 'PROCCESS';
    // The address is a setting of the application, and the id in it is encoded.
    this.pgurl = this.sanitizer.bypassSecurityTrustResourceUrl(url);
    this.mayClose = false;
    const timer = setTimeout(() => (this.mayClose = true), WAIT_MS);
    this.destroyRef.onDestroy(() => clearTimeout(timer));
  }

  /** False where the gateway's page has no window of its own. */
  private commandWindow(action: 'open' | 'close', url = ''): boolean {
    if (AppPlatform.isPhone) this.eventListener.publish('app:manageInAppBrowser', { url, action });
    return (
      AppPlatform.isPhone ||
      (AppPlatform.isDesktop && this.desktopShell.send('openNewWindow', { senurl: url, action }))
    );
  }

  private proccessPayment(result: GatewayResult): void {
    const { status, responseMsg } = result;
    if (status !== 'SUCCESS' && status !== 'FAIL') return;
    const failure = !responseMsg || responseMsg === 'code FAIL' ? 'Payment Gateway Fail' : responseMsg;
    const date = DateTimeUtil.getWorkingDateTime().toLocaleDateString('en', { dateStyle: 'medium' });
    this.paymentStatus = status;
    this.responseMessage = status === 'FAIL' ? failure : text('payment.lbl_payment_processed');
    this.details = [
      ...(this.orderName ? [{ label: 'front_common.lbl_order', value: this.orderName } as const] : []),
      { label: 'payment.lbl_transaction_number', value: result.cmnpgtransactionid },
      ...(status === 'FAIL' ? [{ label: 'payment.lbl_message', value: failure } as const] : []),
      { label: 'payment.lbl_total_amount', value: result.amount },
      { label: 'payment.lbl_paid_by', value: result.paymentgatewayname },
      { label: 'payment.lbl_transaction_date', value: date },
    ];
    if (status !== 'SUCCESS') return;
    this.afterVerdict.paid(result, { isLate: !this.endsSettlement }).catch((failure: unknown) => {
      this.failures.log(failure);
      if (this.card) this.journal.noteUnfollowed(this.card);
    });
  }
}
