import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { escapeHtml } from '../../core/html.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { wordsOfDishes } from '../approval-words.ts';
import { spentRewards } from '../discounts/spent-rewards.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import { type ModifierLine, type OrderItemLine, VoidKind } from '../engine/order-record.ts';
import { rewardsIn } from '../engine/rewards.ts';
import { storedMaster } from '../stored-master.ts';
import { hasLine, type LineActionContext } from './line-action.ts';
import { LineState } from './line.rules.ts';
import { isPendingVoid, PendingVoids, type VoidMarks } from './pending-voids.ts';

export interface VoidAnswer {
  reasonunkid: Id;
  voidType: VoidKind;
}

type AnyContext = LineActionContext<OrderItemLine | ModifierLine>;

/**
 * Voids lines and parts of lines. What was saved takes the right or a manager, a kind and a reason.
 * An answer of false means that the user gave up on the way, and nothing has changed.
 */
@Injectable({ providedIn: 'root' })
export class LineVoids {
  private readonly zqAlert = inject(AlertService);
  private readonly managerGate = inject(ManagerGate);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly pendingVoids = new PendingVoids(storedMaster);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  async voidLine(context: AnyContext): Promise<boolean> {
    const { item } = context;
    if (isUnsaved(context)) {
      const lost = spentRewards(rewardsIn(item.discount));
      if (lost && !(await this.confirmLoss(item.product_name, lost))) return false;
      Object.assign(item, this.stamp(), { void: VoidKind.voidItem, updated: -1 });
      return true;
    }
    const marks = await this.openReason(context, context.item.quantity);
    if (!marks) return false;
    // One void covers what was saved: with the part that was voided before, without what was added since.
    if (
      'itemorderid' in item &&
      (pendingVoidOf(context) || (item.oldquantity > 0 && item.quantity > item.oldquantity))
    ) {
      this.itemModel.addQuantity(item, item.oldquantity - item.quantity);
      context.other_data = {};
    }
    Object.assign(item, marks, { updated: -1 });
    return true;
  }

  /** Moves `amount` saved units into the pending void line. The caller takes them off the live one. */
  async addVoidedItem(context: LineActionContext, amount: number): Promise<boolean> {
    const { item } = context;
    const { wasVoided, wasVoidedReason = '', wasVoidType = VoidKind.voidItem } = item;
    const earlier = wasVoided ? { reasonunkid: wasVoidedReason, voidType: wasVoidType } : undefined;
    const marks = await this.openReason(context, amount, earlier);
    if (!marks) return false;
    const pending = pendingVoidOf(context);
    context.other_data = pending
      ? (this.pendingVoids.resize(pending, item, amount) ?? {})
      : this.pendingVoids.create(item, amount, marks);
    Object.assign(item, { wasVoided: true, wasVoidedReason: marks.reason, wasVoidType: marks.void });
    return true;
  }

  /** Void or wastage, then why. `lost` is what goes with it. Rejects without a reason when the user cancels. */
  async askVoidReason(productName: string, lost = ''): Promise<VoidAnswer> {
    const kind = await this.zqAlert.askConfirmationOptions({
      title: text('order.lbl59'),
      message: `${text('order.lbl_confirm_item_void_wastage')} <b>${escapeHtml(productName)}</b>?${lost}`,
      button1: text('order.lbl48'),
      button2: text('order.lbl_wastage'),
    });
    if (!kind.action) throw undefined;
    const { id } = await this.reasonPicker.pick(ReasonType.VoidItem);
    return { reasonunkid: id, voidType: kind.data === 'button2' ? VoidKind.wastageItem : VoidKind.voidItem };
  }

  /** What was never saved goes without a question, but a coupon is spent. */
  private confirmLoss(productName: string, lost: string): Promise<boolean | undefined> {
    const button = text('order.lbl48');
    const message = `<b>${escapeHtml(productName)}</b>${lost}`;
    return unlessDismissed(
      this.zqAlert.askConfirmation({ title: button, message, primaryButton: button, danger: true }),
    );
  }

  /** The right is tested every time; kind and reason are asked only when the line has none from before. */
  private async openReason(
    context: AnyContext,
    amount: number,
    earlier?: VoidAnswer,
  ): Promise<VoidMarks | undefined> {
    const authority = await this.managerGate.authorize(
      context.itemPrivileges.canVoid,
      'VoidItem',
      wordsOfDishes([context.item], amount),
    );
    if (!authority) return undefined;
    const { manager } = authority;
    const pending = pendingVoidOf(context);
    if (pending) return { ...this.stamp(manager), void: pending.void, reason: pending.reason };
    const { product_name, discount } = context.item;
    const lost = spentRewards(rewardsIn(discount));
    const answer = earlier ?? (await unlessDismissed(this.askVoidReason(product_name, lost)));
    return answer && { ...this.stamp(manager), void: answer.voidType, reason: answer.reasonunkid };
  }

  private stamp(manager?: Id): Pick<VoidMarks, 'voidtime' | 'voiduserunkid'> {
    return {
      voidtime: DateTimeUtil.getWorkingDateTimeString(),
      voiduserunkid: manager ?? this.common.getUserID() ?? '',
    };
  }
}

/** A modifier of a line that was never saved is as new as that line. */
export function isUnsaved({ item, modalData }: AnyContext): boolean {
  if (item.foliodetailunkid) return false;
  return item.addFlag === LineState.unsaved || modalData?.product?.addFlag === LineState.unsaved;
}

export function pendingVoidOf(context: AnyContext): OrderItemLine | undefined {
  const pending = context.other_data;
  return hasLine(pending) && isPendingVoid(pending) && !isUnsaved(context) ? pending : undefined;
}
