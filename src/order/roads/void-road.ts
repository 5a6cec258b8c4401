import { inject, Injectable } from '@angular/core';
import { accepted, messageOf } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { spentRewards } from '../discounts/spent-rewards.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { TransactionLockService } from '../api/transaction-lock.service.ts';
import { type OrderRecord, VoidKind } from '../engine/order-record.ts';
import { wordsOfOrders } from '../approval-words.ts';
import { isLive } from '../engine/line-facts.ts';
import { rewardsOn } from '../engine/rewards.ts';
import { isSettled } from '../engine/is-settled.ts';
import { Failures } from '../../ui/failures.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { OutsideBooks } from './outside-books.ts';
import { RecallRoad } from './recall-road.ts';
import { Refunds } from './refunds.ts';
import { UnheardVoids } from './unheard-voids.ts';
import { mayVoid, type SelectedOrder } from './void.rules.ts';

/** A paid order that gets one more dish is running again, and lists don't tell what it holds. */
const holdsMoney = (orders: OrderRecord[], id: string): boolean =>
  orders.some(({ guestdata, paymentdata }) => guestdata.foliounkid === id && paymentdata.some(isLive));

const folioList = (orders: { foliounkid?: string }[]) => orders.map((order) => order.foliounkid).join();

/** Takes whole orders off the books, online only: first the money goes back, then the back office is told. */
@Injectable({ providedIn: 'root' })
export class VoidRoad {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly managerGate = inject(ManagerGate);
  private readonly recallRoad = inject(RecallRoad);
  private readonly refunds = inject(Refunds);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly unheardVoids = inject(UnheardVoids);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Resolves only when orders were voided. Else it rejects false: the user has stopped it, or been told why. */
  async initVoidOrder(selected: SelectedOrder[]): Promise<true> {
    try {
      await this.checkSelection(selected);
      const kind = await this.askKind(await this.rewardsGoing(selected));
      if (!reasonRows(this.storage.read('APP_reason'), ReasonType.VoidOrder).length)
        throw this.warning("Can't continue, No active reasons found for voiding order.");
      const voidBy = await this.approver(selected);
      return await this.finishVoidOrder(selected, voidBy, kind);
    } catch (failure) {
      if (!failure) throw false;
      this.failures.log(failure);
      throw this.warning(messageOf(failure) || text('order.lbl_not_voided'));
    }
  }

  private async finishVoidOrder(selected: SelectedOrder[], voidBy: string, kind: VoidKind): Promise<true> {
    const reasonunkid = String((await this.reasonPicker.pick(ReasonType.VoidOrder)).id);
    await this.loader.during(async () => {
      // It may have arrived the first time.
      await this.unheardVoids.settle();
      const stored = [await this.recallRoad.getUnlessVoided(folioList(selected))].flat();
      if (this.hasNewlyPaid(stored, selected)) throw this.warning(text('order.lbl_changed_elsewhere'));
      const orders = await this.refund(stored);
      await this.outsideBooks.beforeVoiding(orders);
      const voided = folioList(orders.map((order) => order.guestdata));
      await this.unheardVoids
        .send(orders, { reasonunkid, voidBy }, () =>
          this.orderApiService.voidOrder(voided, voidBy, reasonunkid, kind),
        )
        .catch((failure: unknown) => {
          this.outsideBooks.notVoided(orders);
          throw failure;
        });
    });
    return true;
  }

  private async checkSelection(selected: SelectedOrder[]): Promise<void> {
    if (!selected.length) throw this.warning('Select at least one order to continue!');
    if (!this.internetService.online) throw this.failures.noInternet();
    if (selected.some((order) => !order.foliounkid)) {
      throw this.warning(text('order.lbl_only_on_device'));
    }
    await this.recallRoad.checkSynchronised(folioList(selected));
    const lock = await this.loader.during(() => this.orderApiService.checkIsGuestLock(folioList(selected)));
    accepted(lock, 'Success');
    // Nobody may take the lock over for a void.
    if (lock.data?.islock !== 'true') return;
    const names = await this.transactionLockService.namesInUse(folioList(selected));
    throw this.warning(`${names} Can't continue, Transaction(s) in use by another user.`.trim());
  }

  /** Read only where there can be any: the list knows nothing of them. */
  private async rewardsGoing(selected: SelectedOrder[]): Promise<string> {
    if (!this.common.getOutletConfig('other')?.third_party_loyalty_name) return '';
    const orders = await this.loader.during(() => this.recallRoad.getUnlessVoided(folioList(selected)));
    return spentRewards([orders].flat().flatMap(rewardsOn));
  }

  private async askKind(rewards: string): Promise<VoidKind> {
    const { action, data } = await this.zqAlert.askConfirmationOptions({
      title: text('order.lbl59'),
      message: text('order.lbl_confirm_order_void_wastage') + rewards,
      button1: text('order.lbl48'),
      button2: text('order.lbl_wastage'),
    });
    if (!action) throw false;
    return data === 'button2' ? VoidKind.wastageOrder : VoidKind.voidOrder;
  }

  /** The user in whose name the orders are voided. */
  private async approver(selected: SelectedOrder[]): Promise<string> {
    const workingDay = dateText(DateTimeUtil.getWorkingDateTime());
    const own = this.common.getPrivileges();
    const asPaid = selected.map((order) => ({ ...order, isSettled: true }));
    if ([selected, asPaid].every((rows) => mayVoid(rows, own, workingDay)))
      return String(this.common.getUserID());
    const stored = await this.loader.during(() => this.recallRoad.getUnlessVoided(folioList(selected)));
    const orders = [stored].flat();
    const rows = selected.map((order) => ({
      ...order,
      isSettled: order.isSettled || holdsMoney(orders, order.foliounkid),
    }));
    if (mayVoid(rows, own, workingDay)) return String(this.common.getUserID());
    const approval = await this.managerGate.managerConfirmation('VoidOrder', wordsOfOrders(orders));
    const { userunkid, privileges } = approval;
    const codes = typeof privileges === 'string' ? privileges.split(',') : privileges.map(String);
    if (mayVoid(rows, codes, workingDay)) return String(userunkid);
    throw this.warning('Sorry, this user do not have privilege to perform this operation!');
  }

  /** A list may still show as running what another terminal has settled: that takes another right. */
  private hasNewlyPaid(stored: OrderRecord[], selected: SelectedOrder[]): boolean {
    const running = selected.filter((order) => !order.isSettled).map((order) => order.foliounkid);
    const digits = this.common.getCurDigitsAfterDecimal();
    return stored.some(
      (order) => running.includes(order.guestdata.foliounkid ?? '') && isSettled(order, digits),
    );
  }

  /** Gives the orders that may be voided: those on which no card stays charged. */
  private async refund(orders: OrderRecord[]): Promise<OrderRecord[]> {
    if (!orders.length) throw this.warning(text('order.lbl_not_found'));
    const { pass_foliounkids, fail_foliounkids, reason } = await this.refunds.VoidOnlinePayment(orders);
    if (fail_foliounkids.length) this.failures.tell('Error in Payment Gateway', reason);
    if (!pass_foliounkids.length) throw false;
    return orders.filter((order) => pass_foliounkids.includes(order.guestdata.foliounkid ?? ''));
  }

  private warning(message: string): false {
    return this.failures.refusal('Warning', message);
  }
}
