import { inject, Injectable } from '@angular/core';
import type { LedgerAccount } from '../core/records/master-data.ts';
import type { Numeric } from '../core/records/values.ts';
import { OrderApiService } from './api/order-api.service.ts';
import { isLive } from './engine/line-facts.ts';
import { blankOrder, type OrderRecord, type PaymentLine } from './engine/order-record.ts';
import { isOwnPosting } from './engine/settlement/tenders.ts';
import { CancelReasons } from './roads/cancel-reasons.ts';
import { DayCloseGate } from './roads/day-close-gate.ts';
import { FollowUps } from './roads/follow-ups.ts';
import { AccountPostings } from './roads/hotel/account-postings.ts';
import { HotelRequests } from './roads/hotel/hotel-requests.ts';
import { RoomPosting } from './roads/hotel/room-posting.ts';
import { ManagerGate } from '../ui/manager/manager-gate.ts';
import { orderParams, orderTotals } from './order-arithmetic.ts';
import { OutletSetup } from './roads/outlet-setup.ts';
import { RecallRoad } from './roads/recall-road.ts';
import { RegroupRoad } from './roads/regroup-road.ts';
import { SaveRoad, type SaveResult } from './roads/save-road.ts';
import { SettleRoad } from './roads/settle-road.ts';
import { TaxPortal } from './roads/tax-office/tax-portal.ts';
import { TenderChecks } from './roads/tender-checks.ts';
import { VoidRoad } from './roads/void-road.ts';

/** What screens do with whole orders; the work is done in `roads/` and `engine/`. Injected as `orderOp`. */
@Injectable({ providedIn: 'root' })
export class OrderService {
  private readonly orderApiService = inject(OrderApiService);
  private readonly saveRoad = inject(SaveRoad);
  private readonly regroupRoad = inject(RegroupRoad);
  private readonly recallRoad = inject(RecallRoad);
  private readonly settleRoad = inject(SettleRoad);
  private readonly voidRoad = inject(VoidRoad);
  private readonly roomPosting = inject(RoomPosting);
  private readonly accountPostings = inject(AccountPostings);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly managerGate = inject(ManagerGate);
  private readonly outletSetup = inject(OutletSetup);
  private readonly cancelReasons = inject(CancelReasons);
  private readonly followUps = inject(FollowUps);
  private readonly taxPortal = inject(TaxPortal);

  // Totals
  readonly calculateOrderAmount = orderTotals.calculateOrderAmount.bind(orderTotals);
  readonly calculateExtracharge = orderTotals.calculateExtracharge.bind(orderTotals);
  readonly applyAutoExtracharge = orderTotals.applyAutoExtracharge.bind(orderTotals);
  readonly updateOrderDiscounts = orderTotals.updateOrderDiscounts.bind(orderTotals);
  readonly calculateSurcharge = orderTotals.calculateSurcharge.bind(orderTotals);
  readonly applyRoundOff = orderTotals.applyRoundOff.bind(orderTotals);
  readonly calculateRoundOff = orderTotals.calculateRoundOff.bind(orderTotals);
  readonly toBaseCurrency = orderTotals.toBaseCurrency.bind(orderTotals);

  // Taking an order
  readonly showDayCloseMessage = this.dayCloseGate.showDayCloseMessage.bind(this.dayCloseGate);
  readonly checkSystemDate = this.dayCloseGate.checkSystemDate.bind(this.dayCloseGate);
  readonly managerConfirmation = this.managerGate.managerConfirmation.bind(this.managerGate);
  readonly canShowGuestModal = this.outletSetup.canShowGuestModal.bind(this.outletSetup);
  readonly getItemAsPerRate = this.outletSetup.getItemAsPerRate.bind(this.outletSetup);
  readonly saveMenuDisplayConfig = this.outletSetup.saveMenuDisplayConfig.bind(this.outletSetup);
  readonly saveReasonOnOrderCancel = this.cancelReasons.saveReasonOnOrderCancel.bind(this.cancelReasons);
  readonly saveAuditTrailOffline = this.cancelReasons.saveAuditTrailOffline.bind(this.cancelReasons);

  // Reading saved orders
  readonly recallOrder = this.recallRoad.recallOrder.bind(this.recallRoad);
  readonly getOrder = this.recallRoad.getOrder.bind(this.recallRoad);
  readonly getOrderUnConditionally = this.recallRoad.getOrderUnConditionally.bind(this.recallRoad);
  readonly getUnlessVoided = this.recallRoad.getUnlessVoided.bind(this.recallRoad);
  readonly getOrderForSplitMerge = this.recallRoad.getOrderForSplitMerge.bind(this.recallRoad);
  readonly ContinueNetLockAndGetOrder = this.recallRoad.ContinueNetLockAndGetOrder.bind(this.recallRoad);
  readonly getOfflineOrder = this.recallRoad.getOfflineOrder.bind(this.recallRoad);
  readonly getOrderOnlineData = this.orderApiService.getOrderData.bind(this.orderApiService);

  // Saving
  readonly saveSpliteMergeTransfer = this.regroupRoad.saveSpliteMergeTransfer.bind(this.regroupRoad);
  readonly openCashDrawer = this.followUps.openCashDrawer.bind(this.followUps);
  readonly updateMenuItemStock = this.followUps.updateMenuItemStock.bind(this.followUps);
  readonly updateSequenceNo = this.followUps.updateSequenceNo.bind(this.followUps);
  readonly publishDineInRefereshList = this.followUps.publishDineInRefereshList.bind(this.followUps);

  // Settling
  readonly initSettleOrder = this.recallRoad.initSettleOrder.bind(this.recallRoad);
  readonly settleOrder = this.settleRoad.settleOrder.bind(this.settleRoad);
  readonly printOrdAfterSave = this.settleRoad.printOrdAfterSave.bind(this.settleRoad);
  readonly preCheckingForMultiSettle = this.settleRoad.preCheckingForMultiSettle.bind(this.settleRoad);
  readonly settleMultipleOrders = this.settleRoad.settleMultipleOrders.bind(this.settleRoad);
  readonly canContinueNoCharge = this.tenderChecks.canContinueNoCharge.bind(this.tenderChecks);
  readonly getncAccountPaymentTotal = this.tenderChecks.getncAccountPaymentTotal.bind(this.tenderChecks);
  readonly getCashierDetails = this.tenderChecks.getCashierDetails.bind(this.tenderChecks);
  readonly askAdditionalInfo = this.tenderChecks.askAdditionalInfo.bind(this.tenderChecks);
  readonly askCityLedgerPIN = this.tenderChecks.askCityLedgerPIN.bind(this.tenderChecks);

  // The hotel
  readonly postChargesToRoom = this.roomPosting.postChargesToRoom.bind(this.roomPosting);
  readonly posting = this.roomPosting.posting.bind(this.roomPosting);
  readonly postOrderInfo = this.accountPostings.postOrderInfo.bind(this.accountPostings);
  readonly POS2PMSMapping = this.hotelRequests.POS2PMSMapping.bind(this.hotelRequests);

  // Voiding
  readonly initVoidOrder = this.voidRoad.initVoidOrder.bind(this.voidRoad);
  readonly cancelIrn = this.taxPortal.cancelIrn.bind(this.taxPortal);

  /** After the day's hours all but deliveries need a manager; without one it rejects false. */
  async initNewOrder(orderType: Numeric): Promise<OrderRecord> {
    await this.dayCloseGate.admit(orderType);
    return this.emptyOrder(orderType);
  }

  /** With the charges that every order of the type gets. */
  emptyOrder(orderType: Numeric): OrderRecord {
    const order = blankOrder(orderParams.initOrderParams(orderType));
    this.applyAutoExtracharge(order);
    return order;
  }

  /** Saves the order, already numbered. A `Refusal` carries its reason. */
  finishOrder([order]: OrderRecord[]): Promise<SaveResult> {
    return this.saveRoad.finishOrder(order);
  }

  /** Whether the order may be settled on the account; rejects false once the user knows that it may not. */
  checkCreditLimit(account: LedgerAccount, order: OrderRecord): Promise<true> {
    return this.tenderChecks.checkCreditLimit(account, this.calculateOrderAmount(order));
  }

  /** Whether a room has been charged for the order. */
  allowRoomPosting(payments: PaymentLine[]): boolean {
    return payments.some((payment) => isOwnPosting(payment) && isLive(payment));
  }

  /** True when the order holds NO payments, extra charges or tips. */
  checkActivePayments(order: OrderRecord): boolean {
    const { totalPaid, totalExtracharge, totalTip } = this.calculateOrderAmount(order);
    return !totalPaid && !totalExtracharge && !totalTip;
  }
}
