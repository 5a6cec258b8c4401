import { inject, Injectable } from '@angular/core';
import { messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { OrderPrinter } from '../../order/ports.ts';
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
  private readonly reprintDialog = inject(ReprintDialog);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** The save comes first: lines that reached the kitchen and stayed held would be fired a second time. */
  async reprint(order: OrderRecord): Promise<boolean> {
    const result = await this.reprintDialog.open(order);
    if (!result) return false;
    const { data, printType, isholdItemFire } = result;
    if (isholdItemFire) {
      const words = { title: 'Error While saving Order', fallback: text('order.lbl_not_fired') };
      if (!(await this.failures.attempt(() => this.saveFired(order, data.orderdata), words))) return false;
    }
    const ticket = structuredClone({ ...order, orderdata: data.orderdata });
    if (printType === 'label') this.orderPrinter.printLabels(ticket, true);
    else this.orderPrinter.printKot(ticket, true, printType === 'captain');
    return true;
  }

  private async saveFired(read: OrderRecord, chosen: OrderItemLine[]): Promise<true> {
    if (hasUnsavedChanges([read.guestdata.foliounkid]))
      throw new Refusal(text('order.lbl_save_changes_first'));
    const orderdata = read.orderdata.map(
      (line) => chosen.find(({ itemorderid }) => itemorderid === line.itemorderid) ?? line,
    );
    const order = structuredClone({ ...read, orderdata });
    Object.assign(order.guestdata, {
      updated: order.guestdata.updated || ONLY_PARTS_CHANGED,
      updated_at: DateTimeUtil.getUTCDateTimeString(),
      modified_datetime: dateTimeText(new Date()),
      modifiedby: this.common.getUserID() ?? '',
    });
    const result = await this.orderOp.finishOrder([order]);
    if (result.status !== 'success') throw new Refusal(messageOf(result), result);
    return true;
  }
}
