import { inject, Injectable } from '@angular/core';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import type { OrderRef } from '../../order/roads/recall-road.ts';
import type { SelectedOrder } from '../../order/roads/void.rules.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { PoleDisplayService } from '../peripherals/pole-display.service.ts';
import { AwaitedCards } from '../settlement/awaited-cards.ts';
import { KotReprint } from './kot-reprint.ts';
import { OrderLocks } from './order-locks.service.ts';
import { type OwnedOrder, OwnerChange } from './owner-change.ts';
import { hasUnsavedChanges } from './unsaved-orders.ts';

/** An order as a list knows it. The right to recall it goes by `due`. */
export type OrderKeys = OrderRef & { due?: Numeric };

const NO_MENU =
  'You have not configured menu or menu item for this outlet. Please check your configuration in the back office.';

/**
 * What every list does with a saved order. Each action shows its own loader, questions and failures;
 * false or undefined means that nothing was done and that the user knows why.
 */
@Injectable({ providedIn: 'root' })
export class OrderActions {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderOp = inject(OrderService);
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly loader = inject(LoaderService);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly zqAlert = inject(AlertService);
  private readonly locks = inject(OrderLocks);
  private readonly kotReprint = inject(KotReprint);
  private readonly ownerChange = inject(OwnerChange);
  private readonly awaitedCards = inject(AwaitedCards);
  private readonly failures = new Failures('ORDEROPERATION');
  /** The orders whose bill has been asked for, and may still wait for the tax office's code. */
  private readonly printing = new Set<string>();

  /** The order screen is of no use without a menu. */
  checkMenu(): boolean {
    return (
      !!this.storage.read('isMenuActive') || this.failures.refusal(text('front_common.lbl_warning'), NO_MENU)
    );
  }

  /** Whether the back office can be reached; if not, the user is told. */
  checkOnline(): boolean {
    return (
      this.internetService.online ||
      this.failures.refusal(text('front_common.lbl_nointernet'), text('front_common.lbl_needinternet'))
    );
  }

  /** Unless the user has left changes to one of these orders unsaved, and is told. */
  checkSaved(foliounkids: readonly (string | undefined)[]): boolean {
    return (
      !hasUnsavedChanges(foliounkids) ||
      this.failures.refusal('Warning', text('order.lbl_save_changes_first'))
    );
  }

  /**
   * The one gate before work on whole saved orders. Refuses those with changes that are unsaved here or wait on
   * the device, those that are in use or have been voided elsewhere, and with `toSettle` partly paid ones.
   * Gives the back office's copies.
   */
  async readForWork(
    keys: readonly OrderRef[],
    { toSettle = false } = {},
  ): Promise<OrderRecord[] | undefined> {
    const foliounkids = keys.map(({ foliounkid }) => foliounkid);
    if (!foliounkids.every(Boolean))
      return void this.failures.tell('Warning', text('order.lbl_changes_on_device'));
    if (!this.checkSaved(foliounkids)) return undefined;
    const foliounkid = foliounkids.join();
    const orders = await this.failures.attempt(async () => {
      if (!toSettle) return this.orderOp.getOrderForSplitMerge({ foliounkid, guestunkid: '' });
      await this.orderOp.preCheckingForMultiSettle(foliounkid);
      return this.orderOp.getUnlessVoided(foliounkid);
    });
    return orders && [orders].flat();
  }

  /**
   * The order for the order screen, which takes the lock. With `toSettle` the right to settle decides. Whoever has left changes
   * on it unsaved needs no right, and must be able to give them up even if others have voided it since.
   */
  recall(keys: OrderKeys, { toSettle = false, evenVoid = false } = {}): Promise<OrderRecord | undefined> {
    return this.failures.attempt(() => {
      if (toSettle) return this.orderOp.initSettleOrder(keys);
      if (hasUnsavedChanges([keys.foliounkid])) return this.orderOp.getOrder(keys, { evenVoid: true });
      return this.orderOp.recallOrder(keys, { evenVoid });
    });
  }

  /** What the user has left unsaved. The order screen finds it by the order's key; a new order is only here. */
  resume(order: OrderRecord): Promise<OrderRecord | undefined> {
    return order.guestdata.foliounkid ? this.recall(order.guestdata) : Promise.resolve(order);
  }

  /** The order to print or to look at: the lock is checked, no right. */
  read(keys: OrderKeys): Promise<OrderRecord | undefined> {
    return this.failures.attempt(() => this.orderOp.getOrder(keys));
  }

  /** For another receipt: the first may have come without the tax office's code. */
  async readBill(keys: OrderKeys): Promise<OrderRecord | undefined> {
    await this.loader.during(() => this.outsideBooks.settleOrder(keys));
    return this.read(keys);
  }

  /** Settles over the list. True once the payments are saved. */
  async settle(keys: OrderKeys): Promise<boolean> {
    if (!this.checkSaved([keys.foliounkid])) return false;
    const order = await this.recall(keys, { toSettle: true });
    if (!order) return false;
    const { guestunkid } = order.guestdata;
    return this.locks.duringSettlement(order, async () => {
      const result = await unlessDismissed(this.settlementDialog.open(order));
      const settling = this.orderOp.settleOrder(result, guestunkid);
      if (!(await unlessDismissed(settling))) return false;
      this.poleDisplayService.showThankYou();
      return true;
    });
  }

  /** The guest check while something is due, else the receipt. Waits for a manager's approval, not for paper. */
  async print(keys: OrderKeys): Promise<boolean> {
    const { guestunkid } = keys;
    if (this.printing.has(guestunkid)) return false;
    this.printing.add(guestunkid);
    try {
      const order = await this.readBill(keys);
      if (order) await (await this.printService()).printingWrapper('printOrder', order);
      return !!order;
    } finally {
      this.printing.delete(guestunkid);
    }
  }

  /** Lets the user choose lines to print again; the held ones among them are fired and saved. */
  async reprintKot(keys: OrderKeys): Promise<boolean> {
    const order = await this.read(keys);
    return !!order && this.kotReprint.reprint(order);
  }

  async voidOrders(
    orders: SelectedOrder[],
    { notice = 'Successfully voided the order(s)!' } = {},
  ): Promise<boolean> {
    if (!this.checkOnline() || !this.checkSaved(orders.map(({ foliounkid }) => foliounkid))) return false;
    if (!(await this.awaitedCards.mayGoOnWithout(orders))) return false;
    if (!(await unlessDismissed(this.orderOp.initVoidOrder(orders)))) return false;
    this.zqAlert.showNotification(notice);
    return true;
  }

  async changeOwner(orders: readonly OwnedOrder[]): Promise<boolean> {
    const foliounkids = orders.map(({ foliounkid }) => foliounkid);
    return this.checkOnline() && this.checkSaved(foliounkids) && this.ownerChange.change(orders);
  }
}
