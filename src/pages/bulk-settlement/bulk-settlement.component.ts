import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { Currency, LedgerAccount, PaymentTypeRecord } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { BulkOrder, BulkTender } from '../../order/engine/settlement/bulk-payment.ts';
import { hasRates, inCoins, toOtherCurrency } from '../../order/engine/settlement/exchange.ts';
import { isMereLine, takesOnlyPostings, type TenderKind } from '../../order/engine/settlement/tenders.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { LedgerCredit } from '../../services/settlement/ledger-credit.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { UnpaidOrders } from './unpaid-orders.ts';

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

const checkedFirst = (a: { checked: boolean }, b: { checked: boolean }) =>
  Number(b.checked) - Number(a.checked);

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
  providers: [UnpaidOrders],
  templateUrl: './bulk-settlement.component.html',
})
export class BulkSettlementComponent extends Dialog<BulkSettlementResult> implements OnInit {
  bulkOrders: BulkOrder[] = [];
  /** The same as the back office has them. */
  orders: OrderRecord[] = [];

  private readonly storage = inject(StorageService);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly ledgerCredit = inject(LedgerCredit);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('BULK-SETTLEMENT');
  private readonly currencyList = Object.values(this.storage.read('APP_currency') ?? {}).filter(hasRates);
  private readonly baseCurrency = this.currencyList.find(({ isbasecurrency }) => isOn(isbasecurrency));
  private underWay = false;

  protected readonly unpaid = inject(UnpaidOrders);
  protected groups: TenderGroup[] = [];
  protected selected?: { group: TenderGroup; row: TenderRow };
  protected currency?: Currency = this.baseCurrency;

  protected get amountToPay(): string {
    const { currency, unpaid } = this;
    return currency ? inCoins(toOtherCurrency(unpaid.totalDue, currency), currency) : String(unpaid.totalDue);
  }

  ngOnInit(): void {
    this.unpaid.start(this.bulkOrders, this.orders);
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
      if (!(await this.preCheckForPayment(tender))) return;
      await this.loader.during(async () => {
        await this.unpaid.pay(tender, currency, this.baseCurrency);
        if (!this.unpaid.left.length) this.leave();
      });
    } finally {
      this.underWay = !this.unpaid.left.length;
    }
  }

  protected leave(): void {
    this.close({ action: this.unpaid.haveChanged ? 'CHANGE' : 'NOCHANGE' });
  }

  private async preCheckForPayment(tender: BulkTender): Promise<boolean | undefined> {
    if (!('business_name' in tender)) {
      return unlessDismissed(this.tenderChecks.askAdditionalInfo(tender, tender.paymenttype));
    }
    const pin = await this.tenderChecks.askCityLedgerPIN(tender);
    if (pin === 0) return this.warning('payment.lbl_wrong_pin');
    return pin === 1 && this.ledgerCredit.allows(tender, this.unpaid.totalDue);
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
