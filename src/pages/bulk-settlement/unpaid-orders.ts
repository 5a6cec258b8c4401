import { inject, Injectable } from '@angular/core';
import { mayHaveArrived, messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import type { Currency } from '../../core/records/master-data.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import {
  type BulkOrder,
  bulkRequest,
  type BulkTender,
  nextBatch,
  totalDue,
} from '../../order/engine/settlement/bulk-payment.ts';
import { Settlement } from '../../order/engine/settlement/settlement.ts';
import { tenderOfAccount } from '../../order/engine/settlement/tenders.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { RecallRoad } from '../../order/roads/recall-road.ts';
import { SettleRoad } from '../../order/roads/settle-road.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

const FAILURE_NOTICE_MS = 5000;

const idsOf = (orders: BulkOrder[]) => orders.map((order) => order.foliounkid).join();

/** The orders of one bulk settlement: takes the payments, and knows which are still to come. */
@Injectable()
export class UnpaidOrders {
  private readonly orderApiService = inject(OrderApiService);
  private readonly followUps = inject(FollowUps);
  private readonly settleRoad = inject(SettleRoad);
  private readonly accountCharges = inject(AccountCharges);
  private readonly recallRoad = inject(RecallRoad);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('BULK-SETTLEMENT');
  private readonly common = new Common();
  private listed: BulkOrder[] = [];
  private stored: OrderRecord[] = [];
  /** The tender of a failed request, of which the back office has yet to say whether it was carried out all the same. */
  private inDoubt?: BulkTender;
  private hasFailed = false;

  /** Not paid yet. */
  left: BulkOrder[] = [];

  get totalDue(): number {
    return totalDue(this.left);
  }

  /** Some have been paid, or another terminal may have changed what is due: the list is to be read again. */
  get haveChanged(): boolean {
    return this.hasFailed || this.left.length < this.listed.length;
  }

  /** `stored`: the same orders as the back office has them. */
  start(listed: BulkOrder[], stored: OrderRecord[]): void {
    this.listed = this.left = listed;
    this.stored = stored;
  }

  /** Tells the user how it went. Whatever is `left` then can be tried again. */
  async pay(tender: BulkTender, currency: Currency, baseCurrency = currency): Promise<void> {
    try {
      const isOwnDoubt = !!this.inDoubt;
      if ((await this.dropPaid()) && !isOwnDoubt) return this.tellPaidElsewhere();
      // A hotel is told of each payment with all that was sold, so those orders are saved whole.
      const whole = this.accountCharges.isConfigured && this.paidOrders(tender, currency, baseCurrency);
      if (whole) await unlessDismissed(this.accountCharges.claim(...whole));
      while (this.left.length) {
        const batch = whole ? this.left.slice(0, 1) : nextBatch(this.left);
        const settling = whole
          ? this.settleRoad.saveSettled(whole[this.listed.indexOf(batch[0])])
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
        this.left = this.left.filter((order) => !batch.includes(order));
      }
    } catch (failure) {
      const reason = await this.whyFailed(failure);
      const notice = `${text('payment.lbl_something_wrong')} ${reason}`.trim();
      if (this.left.length) return this.zqAlert.showNotification(notice, FAILURE_NOTICE_MS);
    }
    const settled = text('payment.lbl_settled_successfully');
    this.zqAlert.showNotification(
      this.lacksReceipts ? `${settled} ${text('payment.lbl_no_receipts')}` : settled,
    );
  }

  /** Orders that are paid one by one would have got them by themselves. */
  private get lacksReceipts(): boolean {
    const types = new Set(this.stored.map(({ guestdata }) => guestdata.ordertype));
    return [...types].some((type) => isOn(this.common.getCommonPrintingSetting(type).printOnSettle));
  }

  private paidOrders(tender: BulkTender, currency: Currency, baseCurrency: Currency): OrderRecord[] {
    return this.listed.map(({ foliounkid }) => {
      const order = this.stored.find(({ guestdata }) => sameId(guestdata.foliounkid, foliounkid))!;
      const settlement = new Settlement(structuredClone(order), storedMaster, baseCurrency);
      settlement.entry.currencyChange(currency);
      const taken = 'business_name' in tender ? tenderOfAccount(tender) : tender;
      settlement.take(settlement.paymentOf(taken, shownTime()));
      return settlement.order;
    });
  }

  /** After a look at what has been paid all the same. */
  private async whyFailed(failure: unknown): Promise<string> {
    this.hasFailed = true;
    this.failures.log(failure);
    const wasInDoubt = !!this.inDoubt;
    if (wasInDoubt) await this.dropPaid().catch(this.failures.log);
    if (this.inDoubt) return text('payment.lbl_outcome_unknown');
    // A refusal may not say which of the orders has been voided since.
    const voided = await this.recallRoad.getUnlessVoided(idsOf(this.left)).then(() => '', messageOf);
    return voided || messageOf(failure) || (wasInDoubt ? text('payment.lbl_not_paid_yet') : '');
  }

  /** The guest was asked for the old total, so the cashier sees the new one before anything is paid. */
  private tellPaidElsewhere(): void {
    this.hasFailed = true;
    this.zqAlert.showNotification(text('payment.lbl_paid_elsewhere'), FAILURE_NOTICE_MS);
  }

  /** None of the orders held a payment when they were listed, so one that does now has been paid, here or elsewhere. */
  private async dropPaid(): Promise<boolean> {
    const paid = (await this.orderApiService.getPostedPaymentIds(idsOf(this.left))) as string[];
    this.left = this.left.filter(({ foliounkid }) => !paid.some((id) => sameId(id, foliounkid)));
    const ownTender = this.inDoubt;
    this.inDoubt = undefined;
    if (paid.length && ownTender) await this.settleRoad.followMultiSettle(paid.join(), ownTender);
    else await this.followUps.removeLocalOrders(paid.map(String)).catch(this.failures.log);
    return paid.length > 0;
  }
}
