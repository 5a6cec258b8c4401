import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { mayHaveArrived, messageOf, Refusal } from '../../core/api/refusal.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { Currency, LedgerAccount, PaymentTypeRecord } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import {
  type BulkOrder,
  bulkRequest,
  type BulkTender,
  nextBatch,
  totalDue,
} from '../../order/engine/settlement/bulk-payment.ts';
import { hasRates, inCoins, toOtherCurrency } from '../../order/engine/settlement/exchange.ts';
import { Settlement } from '../../order/engine/settlement/settlement.ts';
import {
  isMereLine,
  takesOnlyPostings,
  type TenderKind,
  tenderOfAccount,
} from '../../order/engine/settlement/tenders.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { RecallRoad } from '../../order/roads/recall-road.ts';
import { SettleRoad } from '../../order/roads/settle-road.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { LedgerCredit } from '../../services/settlement/ledger-credit.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';

export type { BulkOrder };

/** "CHANGE": orders have been settled, so the caller loads its list again. */
export interface BulkSettlementResult {
  action: 'CHANGE' | 'NOCHANGE';
}

interface TenderRow {
  id: string;
  value: string;
  desc?: string;
  record: PaymentTypeRecord | LedgerAccount;
}

interface TenderGroup {
  caption: TextKey;
  title: TextKey;
  icon: string;
  rows: TenderRow[];
}

const FAILURE_NOTICE_MS = 5000;

const checkedFirst = (a: { checked: boolean }, b: { checked: boolean }) =>
  Number(b.checked) - Number(a.checked);
const idsOf = (orders: BulkOrder[]) => orders.map((order) => order.foliounkid).join();

/**
 * Pays what is due on several saved orders with one tender. Open it with `openFittedModal`, once
 * `preCheckingForMultiSettle` has passed.
 */
@Component({
  selector: 'bulk-settlement',
  imports: [
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    IconDirective,
    IonButton,
    TakesMoneyDirective,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './bulk-settlement.component.html',
})
export class BulkSettlementComponent extends Dialog<BulkSettlementResult> implements OnInit {
  bulkOrders: BulkOrder[] = [];
  /** The same as the back office has them. */
  orders: OrderRecord[] = [];

  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly followUps = inject(FollowUps);
  private readonly settleRoad = inject(SettleRoad);
  private readonly accountCharges = inject(AccountCharges);
  private readonly recallRoad = inject(RecallRoad);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly ledgerCredit = inject(LedgerCredit);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('BULK-SETTLEMENT');
  private readonly currencyList = Object.values(this.storage.read('APP_currency') ?? {}).filter(hasRates);
  /** The tender of a failed request, of which the back office has yet to say whether it was carried out all the same. */
  private inDoubt?: BulkTender;
  /** Another terminal may have changed what is due, so the list is to be read again. */
  private hasFailed = false;
  private underWay = false;

  protected groups: TenderGroup[] = [];
  protected unpaid: BulkOrder[] = [];
  protected selected?: { group: TenderGroup; row: TenderRow };
  protected currency?: Currency = this.currencyList.find((currency) => isOn(currency.isbasecurrency));

  protected get totalAmount(): number {
    return totalDue(this.unpaid);
  }

  protected get amountToPay(): string {
    const { currency, totalAmount } = this;
    return currency ? inCoins(toOtherCurrency(totalAmount, currency), currency) : String(totalAmount);
  }

  ngOnInit(): void {
    this.unpaid = this.bulkOrders;
    this.groups = this.tenderGroups();
    this.selected = this.groups.map((group) => ({ group, row: group.rows[0] })).at(0);
  }

  protected async openPaymentType(group: TenderGroup): Promise<void> {
    const data = group.rows
      .map((row) => ({ ...row, checked: row === this.selected?.row, row }))
      .sort(checkedFirst);
    const params = { title: text(group.title), data, withDescription: true };
    const picked = await unlessDismissed(this.modalCtrl.pickOne(params));
    if (picked) this.selected = { group, row: picked.row };
  }

  protected async openCurrencySelection(): Promise<void> {
    const data = this.currencyList
      .map((currency) => {
        return {
          id: currency.currencyunkid,
          value: currency.sign,
          checked: currency === this.currency,
          currency,
        };
      })
      .sort(checkedFirst);
    if (!data.length) return void this.warning('payment.lbl_no_currency');
    const params = { title: text('payment.lbl_select_currency'), data, withDescription: true };
    this.currency = (await unlessDismissed(this.modalCtrl.pickOne(params)))?.currency ?? this.currency;
  }

  protected async takePayments(): Promise<void> {
    const { selected, currency } = this;
    if (!selected) return void this.warning('front_common.lbl_selectpaymenttype');
    if (!currency) return void this.warning('order.lbl_no_base_currency');
    if (this.underWay) return;
    this.underWay = true;
    try {
      const tender = { ...selected.row.record };
      if (await this.preCheckForPayment(tender)) await this.loader.during(() => this.pay(tender, currency));
    } finally {
      this.underWay = !this.unpaid.length;
    }
  }

  protected leave(): void {
    this.close({
      action: this.hasFailed || this.unpaid.length < this.bulkOrders.length ? 'CHANGE' : 'NOCHANGE',
    });
  }

  private async preCheckForPayment(tender: BulkTender): Promise<boolean | undefined> {
    if (!('business_name' in tender)) {
      return unlessDismissed(this.tenderChecks.askAdditionalInfo(tender, tender.paymenttype));
    }
    const pin = await this.tenderChecks.askCityLedgerPIN(tender);
    if (pin === 0) return this.warning('payment.lbl_wrong_pin');
    return pin === 1 && this.ledgerCredit.allows(tender, this.totalAmount);
  }

  private async pay(tender: BulkTender, currency: Currency): Promise<void> {
    try {
      const isOwnDoubt = !!this.inDoubt;
      if ((await this.dropPaid()) && !isOwnDoubt) return this.tellPaidElsewhere();
      // A hotel is told of each payment with all that was sold, so those orders are saved whole.
      const whole = this.accountCharges.isConfigured && this.paidOrders(tender, currency);
      if (whole) await unlessDismissed(this.accountCharges.claim(...whole));
      while (this.unpaid.length) {
        const batch = whole ? this.unpaid.slice(0, 1) : nextBatch(this.unpaid);
        const settling = whole
          ? this.settleRoad.saveSettled(whole[this.bulkOrders.indexOf(batch[0])])
          : this.settleRoad.settleMultipleOrders(
              bulkRequest(batch, tender, currency, shownTime(), storedMaster),
              idsOf(batch),
              tender,
            );
        await settling.catch((failure: unknown) => {
          // Unless it was never sent, or answered with a no.
          const isRefused = failure instanceof Refusal && !mayHaveArrived(failure);
          if (failure !== false && !isRefused) this.inDoubt = tender;
          throw failure;
        });
        this.unpaid = this.unpaid.filter((order) => !batch.includes(order));
      }
    } catch (failure) {
      this.hasFailed = true;
      this.failures.log(failure);
      const wasInDoubt = !!this.inDoubt;
      if (wasInDoubt) await this.dropPaid().catch(this.failures.log);
      let reason = this.inDoubt ? text('payment.lbl_outcome_unknown') : await this.whyRefused(failure);
      if (wasInDoubt && !reason) reason = text('payment.lbl_not_paid_yet');
      const notice = `${text('payment.lbl_something_wrong')} ${reason}`.trim();
      if (this.unpaid.length) return this.zqAlert.showNotification(notice, FAILURE_NOTICE_MS);
    }
    this.leave();
    this.zqAlert.showNotification(text('payment.lbl_settled_successfully'));
  }

  private paidOrders(tender: BulkTender, currency: Currency): OrderRecord[] {
    const base = this.currencyList.find(({ isbasecurrency }) => isOn(isbasecurrency)) ?? currency;
    return this.bulkOrders.map(({ foliounkid }) => {
      const order = this.orders.find(({ guestdata }) => sameId(guestdata.foliounkid, foliounkid))!;
      const settlement = new Settlement(structuredClone(order), storedMaster, base);
      settlement.entry.currencyChange(currency);
      const taken = 'business_name' in tender ? tenderOfAccount(tender) : tender;
      settlement.take(settlement.paymentOf(taken, shownTime()));
      return settlement.order;
    });
  }

  /** A refusal may not say which of the orders has been voided since. */
  private async whyRefused(failure: unknown): Promise<string> {
    const voided = await this.recallRoad.getUnlessVoided(idsOf(this.unpaid)).then(() => '', messageOf);
    return voided || messageOf(failure);
  }

  /** The guest was asked for the old total, so the cashier sees the new one before anything is paid. */
  private tellPaidElsewhere(): void {
    this.hasFailed = true;
    this.zqAlert.showNotification(text('payment.lbl_paid_elsewhere'), FAILURE_NOTICE_MS);
    if (!this.unpaid.length) this.leave();
  }

  /** None of the orders held a payment when the dialog opened, so one that does now has been paid, here or elsewhere. */
  private async dropPaid(): Promise<boolean> {
    const paid = (await this.orderApiService.getPostedPaymentIds(idsOf(this.unpaid))) as string[];
    this.unpaid = this.unpaid.filter(({ foliounkid }) => !paid.some((id) => sameId(id, foliounkid)));
    const ownTender = this.inDoubt;
    this.inDoubt = undefined;
    if (paid.length && ownTender) await this.settleRoad.followMultiSettle(paid.join(), ownTender);
    else await this.followUps.removeLocalOrders(paid.map(String)).catch(this.failures.log);
    return paid.length > 0;
  }

  /** Nothing here could take a surcharge, or wait for a gateway or a hotel. */
  private tenderGroups(): TenderGroup[] {
    const headers = this.orders.map(({ guestdata }) => guestdata);
    if (headers.some(takesOnlyPostings)) return [];
    const offer = this.tenderChecks.offerFor(...headers.map(({ ordertype }) => ordertype));
    const methods = (kind: TenderKind) =>
      offer
        .methodsOf(kind)
        .filter(isMereLine)
        .map((record) => ({ id: record.paymenttypeunkid, value: record.paymentmethod, record }));
    const accounts = (offer.offers('CITYLEDGER') && this.storage.read('APP_cityleger')) || [];
    const accountRows = accounts.map((record) => {
      return { id: record.cfaccountunkid, value: record.business_name, desc: record.name, record };
    });
    const title = 'payment.lbl_select_payment';
    const groups: TenderGroup[] = [
      { caption: 'front_common.lbl_cash', title, icon: 'cash-outline', rows: methods('CASH') },
      { caption: 'front_common.lbl_bank', title, icon: 'card-outline', rows: methods('BANK') },
      {
        caption: 'front_common.lbl_credit',
        title: 'payment.lbl_select_account',
        icon: 'person-outline',
        rows: accountRows,
      },
    ];
    return groups.filter((group) => group.rows.length);
  }

  private warning(message: TextKey): false {
    return this.failures.refusal(text('payment.lbl_warning'), text(message));
  }
}
