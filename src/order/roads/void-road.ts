import { inject, Injectable } from '@angular/core';
import { accepted, messageOf } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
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
import { Failures } from '../../ui/failures.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { OutsideBooks } from './outside-books.ts';
import { RecallRoad } from './recall-road.ts';
import { Refunds } from './refunds.ts';
import { UnheardVoids } from './unheard-voids.ts';
import { isAsShown, mayVoid, type SelectedOrder } from './void.rules.ts';

interface Approval {
  /** The user in whose name the orders are voided. */
  voidBy: string;
  /** The orders as they were read for it, where that was necessary. */
  approved?: OrderRecord[];
}

const isOrderOf =
  ({ foliounkid }: SelectedOrder) =>
  ({ guestdata }: OrderRecord) =>
    sameId(guestdata.foliounkid, foliounkid);

const folioList = (orders: { foliounkid?: string }[]) => orders.map((order) => order.foliounkid).join();

/** Takes whole orders off the books, online only: first the money goes back, then the back office is told. */
@Injectable({ providedIn: 'root' })
export class VoidRoad {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly eventListener = inject(EventBus);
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
      return await this.finishVoidOrder(selected, await this.approve(selected), kind);
    } catch (failure) {
      if (!failure) throw false;
      this.failures.log(failure);
      throw this.warning(messageOf(failure) || text('order.lbl_not_voided'));
    }
  }

  private async finishVoidOrder(
    selected: SelectedOrder[],
    { voidBy, approved = [] }: Approval,
    kind: VoidKind,
  ): Promise<true> {
    const reasonunkid = String((await this.reasonPicker.pick(ReasonType.VoidOrder)).id);
    await this.loader.during(async () => {
      // It may have arrived the first time.
      await this.unheardVoids.settle();
      const stored = [await this.recallRoad.getUnlessVoided(folioList(selected))].flat();
      this.checkAsShown(stored, selected, approved);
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

  private async approve(selected: SelectedOrder[]): Promise<Approval> {
    const workingDay = dateText(DateTimeUtil.getWorkingDateTime());
    const own = this.common.getPrivileges();
    const asPaid = selected.map((order) => ({ ...order, isSettled: true }));
    const user = String(this.common.getUserID());
    if ([selected, asPaid].every((rows) => mayVoid(rows, own, workingDay))) return { voidBy: user };
    const stored = await this.loader.during(() => this.recallRoad.getUnlessVoided(folioList(selected)));
    const approved = [stored].flat();
    // A paid order that gets one more dish is running again, and lists don't tell what it holds.
    const rows = selected.map((order) => ({
      ...order,
      isSettled: order.isSettled || !!approved.find(isOrderOf(order))?.paymentdata.some(isLive),
    }));
    if (mayVoid(rows, own, workingDay)) {
      // Nobody has shown him more than the list.
      this.checkAsShown(approved, selected);
      return { voidBy: user, approved };
    }
    const approval = await this.managerGate.managerConfirmation('VoidOrder', wordsOfOrders(approved));
    const { userunkid, privileges } = approval;
    const codes = typeof privileges === 'string' ? privileges.split(',') : privileges.map(String);
    if (mayVoid(rows, codes, workingDay)) return { voidBy: String(userunkid), approved };
    throw this.warning('Sorry, this user do not have privilege to perform this operation!');
  }

  private checkAsShown(stored: OrderRecord[], selected: SelectedOrder[], approved: OrderRecord[] = []): void {
    const isShown = (row: SelectedOrder) => {
      const [order, before] = [stored, approved].map((orders) => orders.find(isOrderOf(row)));
      return !order || isAsShown(order, row, before, this.common.getCurDigitsAfterDecimal());
    };
    if (selected.every(isShown)) return;
    // The list is to show it, too.
    this.eventListener.publish('order:stored', stored);
    throw this.warning(text('order.lbl_changed_elsewhere'));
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
