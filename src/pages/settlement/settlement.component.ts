/*
 * Runs the payment dialog of one order. The order, its currency and an optional keeper go to
 * OpenSettlement when the dialog starts; TenderChoice reads and writes that same instance, and the
 * getters here read from it. The helpers are provided on the component, so each dialog works with
 * instances of its own. Saving a payment, saving changes and closing all pass through endWith,
 * which runs one step at a time and closes the dialog only when that step yields a result.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit, ViewEncapsulation } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { escapeHtml } from '../../core/html.ts';
import { CurrencyDecimalPipe, FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { Currency } from '../../core/records/master-data.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { kindOf, type TenderKind } from '../../order/engine/settlement/tenders.ts';
import type { OrderKeeper, SettlementResult } from '../../order/ports.ts';
import { paymentName } from '../../services/order-actions/unsaved-orders.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { CardPayment } from './card-payment.ts';
import { OpenSettlement } from './open-settlement.ts';
import { PaymentSummaryComponent } from './payment-summary.component.ts';
import { PaymentTaking } from './payment-taking.ts';
import { RoomPayment } from './room-payment.ts';
import { TenderChoice } from './tender-choice.ts';

const TENDER_BUTTONS: { kind: TenderKind; caption: TextKey; icon: string }[] = [
  { kind: 'CASH', caption: 'front_common.lbl_cash', icon: 'cash-outline' },
  { kind: 'BANK', caption: 'front_common.lbl_bank', icon: 'card-outline' },
  { kind: 'CITYLEDGER', caption: 'front_common.lbl_credit', icon: 'person-outline' },
  { kind: 'POSTING', caption: 'front_common.lbl_posting', icon: 'bed-outline' },
];

/** Takes the payments of one order. Open it through the `SettlementDialog` port. */
@Component({
  selector: 'settlement',
  imports: [
    CurrencyDecimalPipe,
    FixedDecimalPipe,
    DialogHeaderComponent,
    IconDirective,
    IonButton,
    IonCheckbox,
    PaymentSummaryComponent,
    TakesMoneyDirective,
    TextPipe,
  ],
  providers: [OpenSettlement, TenderChoice, PaymentTaking, CardPayment, RoomPayment],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog settlement' },
  templateUrl: './settlement.component.html',
  styleUrl: './settlement.component.css',
})
export class SettlementComponent extends Dialog<SettlementResult> implements OnInit {
  orderInfo!: OrderRecord;
  baseCurrency!: Currency;
  keeper?: OrderKeeper;
  /**
   * When set, the default tender is opened as soon as the dialog starts, without a tap on a tender
   * button.
   */
  byDefault = false;

  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  /**
   * True while a step runs. It stays true after a step with a result, so a dialog that is closing
   * takes no second step.
   */
  private underWay = false;

  protected readonly open = inject(OpenSettlement);
  protected readonly choice = inject(TenderChoice);
  protected readonly taking = inject(PaymentTaking);
  protected readonly digitRows = [
    ['7', '8', '9'],
    ['4', '5', '6'],
    ['1', '2', '3'],
    ['00', '0', '.'],
  ];
  protected tenderButtons = TENDER_BUTTONS;

  protected get chosenKind(): string | undefined {
    return this.open.objPayment && kindOf(this.open.objPayment);
  }

  ngOnInit(): void {
    const { open } = this;
    // Must come first: the offer that filters the buttons and the default tender are both read
    // from this state afterwards.
    open.start(this.orderInfo, this.baseCurrency, this.keeper);
    this.tenderButtons = TENDER_BUTTONS.filter(({ kind }) => open.offer.offers(kind));
    // Not awaited, because the default tender may put questions to the user and the screen has to
    // come up meanwhile.
    if (this.byDefault) void this.choice.openDefault();
  }

  protected savePayment(): Promise<void> {
    return this.endWith(() => this.taking.savePayment());
  }

  protected saveChanges(): Promise<void> {
    return this.endWith(() => this.taking.saveChanges());
  }

  protected closeConfirm(): Promise<void> {
    const title = text('front_common.lbl_confirm_close');
    // Money that lies in the drawer by now.
    const taken = escapeHtml(this.open.taken.map(paymentName).join(', '));
    // The question is markup, hence the escaped names. With Cash and Visa taken it opens with a
    // bold "Cash, Visa" and a line break; with nothing taken the first part is empty and only the
    // closing text remains.
    const question = `${taken && `<b>${taken}</b><br>`}${text('front_common.lbl_changes_close')}`;
    return this.endWith(async () => {
      // Without changes the dialog closes unasked. A dismissed or declined question gives
      // undefined, which endWith takes as staying open.
      const leaves =
        !this.open.changeStatus ||
        (await unlessDismissed(this.zqAlert.confirm(question, title, { danger: true })));
      return leaves ? { action: 'NOCHANGE' } : undefined;
    });
  }

  /** One step at a time. The caller finds the result in its own order object. */
  private async endWith(step: () => Promise<SettlementResult | undefined>): Promise<void> {
    if (this.underWay) return;
    this.underWay = true;
    let result: SettlementResult | undefined;
    try {
      result = await step();
    } finally {
      // In the finally block, so that a step that throws also frees the dialog for another try.
      this.underWay = !!result;
    }
    // A loader that goes makes Pay pause, so that the second half of a double tap doesn't pay the rest.
    if (!result) return this.loader.during(() => Promise.resolve());
    // Object.assign returns its target, so the data handed back is orderInfo itself with the new
    // values written over it. NOCHANGE carries no data and leaves the order alone here.
    this.close(
      result.action === 'NOCHANGE' ? result : { ...result, data: Object.assign(this.orderInfo, result.data) },
    );
  }
}
