import { inject, Injectable } from '@angular/core';
import { messageOf, Refusal } from '../../core/api/refusal.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { OrderApiService, type OrderMap, type SavedOrders } from '../api/order-api.service.ts';
import { TransactionLockService } from '../api/transaction-lock.service.ts';
import { nothingDue } from '../engine/is-settled.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { OrderPrinter, type SettlementResult } from '../ports.ts';
import { Failures } from '../../ui/failures.ts';
import { DayCloseGate } from './day-close-gate.ts';
import { FollowUps } from './follow-ups.ts';
import { OutsideBooks } from './outside-books.ts';
import { OwedReceipts, type Receipt } from './owed-receipts.ts';
import { RecallRoad } from './recall-road.ts';
import { SaveRoad } from './save-road.ts';
import { StoredOrders } from './stored-orders.ts';

/** What happens around the settlement dialogs. */
@Injectable({ providedIn: 'root' })
export class SettleRoad {
  private readonly orderApiService = inject(OrderApiService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly storedOrders = inject(StoredOrders);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly saveRoad = inject(SaveRoad);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly owedReceipts = inject(OwedReceipts);
  private readonly recallRoad = inject(RecallRoad);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** True after a settle, false when the dialog changed nothing; rejects false once the user is told. */
  async settleOrder(result: SettlementResult | null | undefined, guestunkid: string): Promise<boolean> {
    if (result?.action !== 'CHANGE' && result?.action !== 'POSTING-DONE') return false;
    const { data, settleOrderWithPrint } = result;
    if (result.action === 'CHANGE') await this.save(data, settleOrderWithPrint ? 'wanted' : 'none');
    else if (settleOrderWithPrint) void this.printOrdAfterSave(data.guestdata.foliounkid, guestunkid);
    return true;
  }

  async printOrdAfterSave(foliounkid: string | undefined, guestunkid: string): Promise<void> {
    try {
      const order =
        foliounkid && this.internetService.isInternetConnected()
          ? await this.orderApiService.getOrderData(foliounkid)
          : (await this.recallRoad.getOfflineOrder(guestunkid))?.[0];
      if (!order) throw new Error(`There is no local order ${guestunkid} to print.`);
      this.orderPrinter.printingWrapper('settleOrder', order, true);
    } catch (error) {
      this.failures.log(error);
      this.zqAlert.showNotification('Error while printing order!');
    }
  }

  async preCheckingForMultiSettle(foliounkids: string): Promise<true> {
    this.recallRoad.checkMaySettle();
    if (!this.internetService.online) throw this.failures.noInternet();
    await this.recallRoad.checkSynchronised(foliounkids);
    await this.transactionLockService.canContinueNetLock(foliounkids);
    if ((await this.orderApiService.getPostedPaymentIds(foliounkids)).length) {
      throw this.failures.refusal(text('order.lbl_cannotcontinue'), text('roomservice.lbl_somepartialpay'));
    }
    return true;
  }

  /** Each of the orders is a header with one payment of its due amount. */
  async settleMultipleOrders(
    orders: OrderMap,
    foliounkids: string,
    type: Pick<PaymentLine, 'linkmasterunkid'>,
  ): Promise<SavedOrders> {
    if (!this.internetService.online) throw this.failures.noInternet();
    const settlement = { orders: Object.values(orders), receipt: 'none' } as const;
    await this.outsideBooks.beforeBulk(settlement.orders);
    const send = () =>
      this.orderApiService.syncMultipleOrder(orders).then((reply) => this.dayCloseGate.accepted(reply));
    const reply = await this.loader
      .during(() => this.owedReceipts.sendNoted(settlement, send))
      .catch((error: unknown) => Promise.reject(error instanceof RequestError ? undefined : error));
    await this.followMultiSettle(foliounkids, type);
    return reply;
  }

  /** Also when only a later look shows that the back office has settled them. */
  async followMultiSettle(foliounkids: string, type: Pick<PaymentLine, 'linkmasterunkid'>): Promise<void> {
    // Left on the device, they could be paid again as soon as the network goes.
    await this.followUps.removeLocalOrders(foliounkids.split(',')).catch(this.failures.log);
    this.orderApiService
      .getmultiOrderData(foliounkids)
      .then((orders) => this.storedOrders.followList(orders))
      .catch(this.failures.log);
    void this.owedReceipts.settle();
    this.followUps.openCashDrawer([type]);
  }

  /** Shows nothing, and rejects for whatever reason the order isn't saved. */
  async saveSettled(order: OrderRecord, receipt: Receipt = 'none'): Promise<void> {
    order.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    const save = async () => {
      const result = await this.saveRoad.finishOrder(order);
      if (result.status !== 'success') throw new Refusal(messageOf(result), result);
      return result.data;
    };
    const print = (saved: OrderRecord) => this.owedReceipts.print(saved, receipt);
    await this.loader.during(() => this.owedReceipts.sendNoted({ orders: [order], receipt }, save, print));
  }

  private async save(order: OrderRecord, receipt: Receipt): Promise<void> {
    try {
      await this.saveSettled(order, receipt);
      const isPaid = nothingDue(order, this.common.getCurDigitsAfterDecimal());
      this.zqAlert.showNotification(`Successfully ${isPaid ? 'settled' : 'saved'} the order!`);
    } catch (failure) {
      this.failures.reportUnsaved(failure);
      throw false;
    }
  }
}
