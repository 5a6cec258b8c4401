import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { dateTimeText } from '../../../core/dates/date-forms.ts';
import { ReasonType } from '../../../core/enumerations.ts';
import { escapeHtml } from '../../../core/html.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { Privilege } from '../../../core/privileges.ts';
import { text, type TextKey } from '../../../core/texts/text.ts';
import { wordsOfDishes } from '../../../order/approval-words.ts';
import { spentRewards } from '../../../order/discounts/spent-rewards.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { unsavedRewardsOn } from '../../../order/engine/rewards.ts';
import { OrderService } from '../../../order/order.service.ts';
import { unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import { Failures } from '../../../ui/failures.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ReasonPicker } from '../../../ui/pickers/reason-picker.service.ts';
import { hasChanged, isNew } from '../open-orders/open-orders.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

/** The payment gateway's dialog puts this class on the close button before it presses it. */
const NO_QUESTIONS = 'ignoreConfirmBox';
const HTTP_OK = 200;

/** What stands between a tap on Close and the loss of an order's changes. */
@Injectable({ providedIn: 'root' })
export class CancelCheck {
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderOp = inject(OrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly common = new Common();

  /** An outdated order, or a new one without lines, needs no right: it can't be saved either, and its user would be stuck. */
  async mayClose(entry: UnsavedOrderEntry): Promise<boolean> {
    if (takeMark() || !hasChanged(entry)) return true;
    const order = entry.modified;
    const losesLines = !isNew(order) || order.orderdata.length > 0 || order.guestdata.isItemVoid === 1;
    if (losesLines && !(await this.confirmBox(entry))) return false;
    const isBlank = isNew(order) && !order.orderdata.length;
    if (!entry.outdated && !isBlank && !this.common.hasPrivilege(Privilege.cancelOrder)) {
      const message = 'You can not cancel as you have made some changes in order.';
      return this.failures.refusal(text('front_common.lbl_warning'), message);
    }
    if (isBlank) this.reportTakenOff(order);
    return !losesLines || !this.common.askOrderCancelReason() || this.checkCancelReason(order);
  }

  /**
   * Dish by dish, an order is emptied without the right to cancel it, and may then be closed or serve for the next guest:
   * the outlet reads of it at least.
   */
  reportTakenOff(order: OrderRecord): void {
    const { takenOff } = order.guestdata;
    if (!takenOff?.length || this.common.hasPrivilege(Privilege.cancelOrder)) return;
    delete order.guestdata.takenOff;
    this.keepReason(order, wordsOfDishes(takenOff)).catch(this.failures.log);
  }

  private confirmBox(entry: UnsavedOrderEntry): Promise<boolean | undefined> {
    const { modified } = entry;
    const payments = unsavedPayments(modified);
    const question = payments.length
      ? `<b>${escapeHtml(payments.join(', '))}</b><br>${text(this.adviceOnPayments(entry))}`
      : text('common.lbl_confirm_for_leave');
    const title = text('common.lbl_confirm_leave');
    const lost = spentRewards(unsavedRewardsOn(modified));
    return unlessDismissed(this.zqAlert.confirm(question + lost, title, { orNo: true, danger: true }));
  }

  private adviceOnPayments({ modified, refused, outdated }: UnsavedOrderEntry): TextKey {
    if ((refused || outdated) && !isNew(modified)) return 'order.lbl_payment_refused';
    const maySave =
      this.common.orderPrivilege().canFinishOrder || this.orderOp.calculateOrderAmount(modified).baldue <= 0;
    return maySave ? 'order.lbl_payment_unsaved' : 'order.lbl_pay_rest_to_store';
  }

  private async checkCancelReason(order: OrderRecord): Promise<boolean> {
    const picked = await unlessDismissed(this.reasonPicker.pick(ReasonType.CancelOrder));
    if (!picked?.value) return false;
    const kept = await this.loader
      .during(() => this.keepReason(order, picked.value))
      .catch(this.failures.log);
    return (
      kept || this.failures.refusal(text('front_common.lbl_warning'), text('order.lbl_reason_not_saved'))
    );
  }

  private async keepReason({ guestdata }: OrderRecord, description: string): Promise<boolean> {
    if (!this.internetService.online) {
      const entry = { description, operation: 'Cancel Order', datetime: dateTimeText(new Date()) };
      return this.orderOp.saveAuditTrailOffline('cancelOrder', entry);
    }
    const reply = await this.orderOp.saveReasonOnOrderCancel(guestdata.foliounkid, description);
    return Number(reply.statusCode) === HTTP_OK;
  }
}

/** The mark holds for one close only. */
function takeMark(): boolean {
  const marked = document.querySelector(`.${NO_QUESTIONS}`);
  marked?.classList.remove(NO_QUESTIONS);
  return !!marked;
}
