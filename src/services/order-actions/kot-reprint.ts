import { inject, Injectable } from '@angular/core';
import { messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text } from '../../core/texts/text.ts';
import { isHeld } from '../../order/engine/kitchen.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { CutOffSaves, printTickets } from '../../order/roads/cut-off-saves.ts';
import { Failures } from '../../ui/failures.ts';
import { ReprintDialog } from './reprint-dialog.ts';
import { hasUnsavedChanges } from './unsaved-orders.ts';

/** Of the header's `updated`. */
const ONLY_PARTS_CHANGED = 2;

/** Prints chosen lines of an order again, and fires the held ones among them. */
@Injectable({ providedIn: 'root' })
export class KotReprint {
  private readonly orderOp = inject(OrderService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly cutOffSaves = inject(CutOffSaves);
  private readonly reprintDialog = inject(ReprintDialog);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** The save comes first: lines that reached the kitchen and stayed held would be fired a second time. */
  async reprint(order: OrderRecord): Promise<boolean> {
    const result = await this.reprintDialog.open(order);
    if (!result) return false;
    const { orderdata, printType } = result;
    const held = new Set(order.orderdata.filter(isHeld).map(({ itemorderid }) => itemorderid));
    const isFired = (line: OrderItemLine) => held.has(line.itemorderid) && isLive(line);
    const fired = orderdata.filter(isFired);
    if (fired.length) {
      const words = { title: 'Error While saving Order', fallback: text('order.lbl_not_fired') };
      if (!(await this.failures.attempt(() => this.fire(order, fired), words))) return false;
    }
    const others = orderdata.filter((line) => !isFired(line));
    if (!others.length) return true;
    const ticket = structuredClone({ ...order, orderdata: others });
    if (printType === 'label') this.orderPrinter.printLabels(ticket, true);
    else this.orderPrinter.printKot(ticket, true, printType === 'captain');
    return true;
  }

  /** For the kitchen the fired lines are as new as any that a save brings. */
  private async fire(read: OrderRecord, fired: OrderItemLine[]): Promise<true> {
    if (hasUnsavedChanges([read.guestdata.foliounkid]))
      throw new Refusal(text('order.lbl_save_changes_first'));
    const orderdata = read.orderdata.map(
      (line) => fired.find(({ itemorderid }) => itemorderid === line.itemorderid) ?? line,
    );
    const order = structuredClone({ ...read, orderdata });
    Object.assign(order.guestdata, {
      updated: order.guestdata.updated || ONLY_PARTS_CHANGED,
      updated_at: DateTimeUtil.getUTCDateTimeString(),
      modified_datetime: dateTimeText(new Date()),
      modifiedby: this.common.getUserID() ?? '',
    });
    const sent = structuredClone(order);
    await this.cutOffSaves.sendNoted(
      sent,
      async () => {
        const result = await this.orderOp.finishOrder([order]);
        if (result.status !== 'success') throw new Refusal(messageOf(result), result);
        return result.data;
      },
      (saved) => printTickets(this.orderPrinter, sent, saved),
    );
    return true;
  }
}
