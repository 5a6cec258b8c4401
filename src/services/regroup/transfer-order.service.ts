/*
 * Moves whole orders to another table, or opens an editor that moves part of one order to a target
 * order. Whole orders are read afresh, given one common table and then moved side by side, each
 * either at the back office or in its copy on the device. Both ways end in `sendPrinted`, which
 * wraps the actual saving so that a kitchen ticket can follow it. Where an order lives is decided
 * by `placeOf`, which is asked once before reading and again before storing.
 */
import { inject, Injectable } from '@angular/core';
import { accepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { asUntold } from '../../order/engine/kitchen.ts';
import { isOn, sameId } from '../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { setOf } from '../../order/engine/regroup/regrouper.ts';
import { OrderService } from '../../order/order.service.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { CutOffSaves, printTickets } from '../../order/roads/cut-off-saves.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OrderActions } from '../order-actions/order-actions.service.ts';
import { RegroupEditors } from './regroup-editors.ts';
import { RegroupSave } from './regroup-save.ts';
import { type Table, TransferTarget } from './transfer-target.ts';

/** Moves dine-in orders, or some of their items, to another table. Injected as `transfer`. */
@Injectable({ providedIn: 'root' })
export class TransferOrderService {
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly orderOp = inject(OrderService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly editors = inject(RegroupEditors);
  private readonly orderActions = inject(OrderActions);
  private readonly regroupSave = inject(RegroupSave);
  private readonly cutOffSaves = inject(CutOffSaves);
  private readonly followUps = inject(FollowUps);
  private readonly transferTarget = inject(TransferTarget);
  private readonly failures = new Failures('TRANSFER');
  private readonly common = new Common();

  /** Resolves when something has moved; else it rejects without a value, and the user knows why. */
  async transfer(orders: OrderRecord[]): Promise<true> {
    // The type is asked for a single order; several go as whole orders without a question, since
    // the editor takes one order.
    const type = orders.length > 1 ? 'order' : await this.getTransferType();
    await (type === 'order' ? this.transferTable(orders) : this.transferQuantity(orders[0]));
    return true;
  }

  /**
   * Guards the transfer of items. One live line of quantity 1 is refused, while one line of
   * quantity 2, or two lines of quantity 1, pass this first test. After that each live line must
   * have a divisor of 1.
   */
  canTransferOrder({ orderdata }: OrderRecord): boolean {
    const lines = orderdata.filter(isLive);
    const refuse = (reason: TextKey) => this.failures.refusal(text('front_common.lbl_warning'), text(reason));
    if (lines.length === 1 && lines[0].quantity <= 1) return refuse('order.lbl_contains_only_one_quantity');
    return lines.every((line) => divisorOf(line) === 1) || refuse('order.lbl_contains_splitted_quantity');
  }

  private async getTransferType(): Promise<string> {
    const data = [
      { id: 'order', value: text('order.lbl_transfer_order') },
      { id: 'quantity', value: text('order.lbl_transfer_quantity') },
    ];
    return (await this.modalCtrl.pickOne({ title: text('order.lbl_select_transfer_type'), data })).id;
  }

  private async transferQuantity({ guestdata }: OrderRecord): Promise<void> {
    const [order] = await this.regroupSave.readToDivide([guestdata]);
    // The check runs on the copy just read, not on the order shown, because its lines may have
    // changed since.
    if (!this.canTransferOrder(order)) throw false;
    await this.editors.transfer(order, async ([source, target]) => {
      const { table_name, display_order_no } = source.guestdata;
      const message = `${text('order.lbl_item_transfer')} ${table_name} / #${display_order_no}`;
      // The target is what gets printed, with the source's table and number in the message. The
      // order as it was before the division goes along to the save as `[order]`.
      const saving = this.regroupSave.save(setOf([source, target]), 'OTHER', [order], (send) =>
        this.sendPrinted('printitemtransfer', target, message, send),
      );
      // Tells the editor whether the save went through; a dismissed one counts as not done.
      return !!(await unlessDismissed(saving));
    });
    this.zqAlert.showNotification(text('order.lbl_successfully_transferred_quantity'));
  }

  /** A new target gets its number from the back office; without an answer its ticket goes by the table. */
  private async numbered(order: OrderRecord): Promise<OrderRecord> {
    const { display_order_no, foliounkid } = order.guestdata;
    // An order that has a number needs no request, and one without a `foliounkid` cannot be asked
    // for. If the request fails, that is logged and the order keeps its own header.
    if (display_order_no || !foliounkid) return order;
    const saved = await this.orderOp.getOrderOnlineData(foliounkid).catch(this.failures.log);
    return { ...order, guestdata: saved?.guestdata ?? order.guestdata };
  }

  private async transferTable(shown: OrderRecord[]): Promise<void> {
    const orders = await this.readToMove(shown);
    const table = await this.transferTarget.chooseTable(orders[0].guestdata.tableunkid);
    // `move` answers false instead of throwing when the sending fails, so one failed order does
    // not make `Promise.all` reject while the others are still on their way.
    const moved = await this.loader.during(() => Promise.all(orders.map((order) => this.move(order, table))));
    // `moved` has the same positions as `orders`: for the numbers 11, 12 and 13 with true, false,
    // true, the warning names 12 and the transfer still counts as done.
    const stayed = orders
      .filter((_, index) => !moved[index])
      .map(({ guestdata }) => guestdata.display_order_no);
    if (stayed.length) this.failures.tell('Warning', `${text('order.lbl_not_moved')} ${stayed.join(', ')}`);
    else
      this.zqAlert.showNotification(
        `${text('order.lbl_successfully_transferred_order')} ${table.table_name}`,
      );
    // A partial move resolves, as something has moved; the rejection is for the case that each
    // order stayed.
    if (stayed.length === orders.length) throw false;
  }

  /** As the back office has them now, but for those that are moved on the device. */
  private async readToMove(shown: OrderRecord[]): Promise<OrderRecord[]> {
    const headers = shown.map(({ guestdata }) => guestdata);
    if (!this.orderActions.checkSaved(headers.map(({ foliounkid }) => foliounkid))) throw false;
    // The answers keep the positions of `headers`, which the filter below relies on to pick the
    // orders to read.
    const places = await Promise.all(headers.map((header) => this.placeOf(header)));
    const stored = headers.filter((_, index) => places[index].isAtBackOffice);
    const read = stored.length ? await this.regroupSave.read(stored) : [];
    const isSame = (a: OrderRecord, b: OrderRecord) => sameId(a.guestdata.foliounkid, b.guestdata.foliounkid);
    // Keeps the sequence of `shown`. An order that was not read from the back office goes on as it
    // was shown.
    return shown.map((order) => read.find((copy) => isSame(copy, order)) ?? order);
  }

  private async move(order: OrderRecord, table: Table): Promise<boolean> {
    const orderdata = asUntold(order.orderdata.filter(isLive));
    // A copy, so that `order` keeps its old table: the message below needs that name, and
    // `announceTables` gets both states, the table left and the table entered.
    const atTable = { ...order, orderdata, guestdata: { ...order.guestdata, ...table } };
    const message = `${text('order.lbl_table_transfer')} ${order.guestdata.table_name}`;
    try {
      // The storing is handed over as a function and gets the original order; a failure of it ends
      // in the catch below and turns into false.
      await this.sendPrinted('printordertransfer', atTable, message, () => this.storeTable(order, table));
    } catch (failure) {
      this.failures.log(failure);
      return false;
    }
    this.followUps.announceTables([order, atTable]);
    return true;
  }

  private async storeTable({ guestdata }: OrderRecord, table: Table): Promise<void> {
    // Asked again instead of reusing the earlier answer, since the connection or the local copy
    // may have changed while the user was choosing a table.
    const { isAtBackOffice, local } = await this.placeOf(guestdata);
    if (isAtBackOffice) {
      await this.moveAtBackOffice(guestdata.foliounkid!, table);
      // Not awaited: the move already stands at the back office, so a failed refresh is logged and
      // does not make the order count as unmoved.
      if (local) this.refreshLocalCopy(local, guestdata.foliounkid!).catch(this.failures.log);
      return;
    }
    // With neither a reachable back office nor a copy on the device there is nothing to write the
    // new table to.
    if (!local) throw new Refusal(text('order.lbl_not_on_device'));
    // Changes the stored record itself, marking it as updated with the present UTC time, before it
    // is written back under its `guestunkid`.
    Object.assign(local.guestdata, table, { updated: 1, updated_at: DateTimeUtil.getUTCDateTimeString() });
    await this.databaseService.updateOrder(local.guestdata.guestunkid, local);
  }

  /** A copy that waits on the device is moved there also when online: going up, it would bring the old table back. */
  private async placeOf({ foliounkid, guestunkid }: OrderHeader) {
    // Two folio ids are compared when both sides have one; otherwise the `guestunkid` decides. A
    // local copy that has no folio id yet is thus still found for an order that has one.
    const local = (await this.databaseService.getAllOrders()).find(({ guestdata: own }) =>
      foliounkid && own.foliounkid ? sameId(own.foliounkid, foliounkid) : own.guestunkid === guestunkid,
    );
    // Needs a folio id, a connection and no waiting local copy. `local` may be present in either
    // case, which is why `storeTable` looks at it twice.
    const isAtBackOffice = !!foliounkid && this.internetService.online && !(local && isWaiting(local));
    return { local, isAtBackOffice };
  }

  private async moveAtBackOffice(foliounkid: string, { tableunkid }: Table): Promise<void> {
    try {
      accepted(await this.orderApiService.updateTableunkid({ foliounkid, tableunkid }));
    } catch (failure) {
      // Only the answer may have been lost.
      const order = isUnanswered(failure) && (await this.orderApiService.getOrderData(foliounkid));
      // A refusal that was answered is thrown on without a second look. After an unanswered
      // request the order is read again: if table 12 was asked for and the order now stands at 12,
      // the move has worked and the failure is dropped; at any other table it is thrown.
      if (!order || !sameId(order.guestdata.tableunkid, tableunkid)) throw failure;
    }
  }

  private async refreshLocalCopy(local: OrderRecord, foliounkid: string): Promise<void> {
    await this.databaseService.keepSavedOrder(local, await this.orderApiService.getOrderData(foliounkid));
  }

  /** `send` moves what is news in the order. The kitchen is told once that is done, if the outlet wants it. */
  private sendPrinted<Reply>(
    wanted: 'printordertransfer' | 'printitemtransfer',
    order: OrderRecord,
    transferMessage: string,
    send: () => Promise<Reply>,
  ): Promise<Reply> {
    // With the setting off, the order is sent directly, without a ticket.
    if (!isOn(this.common.getOutletConfig('dinein')?.[wanted])) return send();
    const ticket = { ...order, guestdata: { ...order.guestdata, transferMessage } };
    // A function, so that the number is looked up when the ticket is printed and not before the
    // sending, when a new order may not have one yet.
    const print = async () => printTickets(this.orderPrinter, ticket, await this.numbered(order));
    const { foliounkid, guestunkid } = order.guestdata;
    // An order without a folio id goes by its `guestunkid`.
    return this.cutOffSaves.sendNoted(ticket, send, print, foliounkid || guestunkid);
  }
}
