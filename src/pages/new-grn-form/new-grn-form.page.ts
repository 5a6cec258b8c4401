/*
 * Takes a goods receipt through one of two views. Without an order the document form opens at
 * once; with `receivedOrder` the receive view comes first, and the receipt it emits replaces
 * `purchaseOrder` before the editor opens. Before a save, `mayBeSaved` checks the stock limits,
 * reads the order again and may ask whether to mark it complete. After the save, `saved` settles
 * whether `back` leads to the orders or to the receipts.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import {
  createDefaultGRN,
  type PricedFolio,
  type PurchaseFolio,
} from '../../services/inventory/engine/folio.ts';
import { catchUp, completesOrder, exceedsRemaining } from '../../services/inventory/engine/receiving.ts';
import { InventoryFolioType, type PurchaseOrderRecord } from '../../services/inventory/engine/records.ts';
import { furtherLines } from '../../services/inventory/engine/transfer.ts';
import { isLive } from '../../services/inventory/engine/values.ts';
import type { SavedFolio } from '../../services/inventory/grn.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { nameList } from '../../services/inventory/messages.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { folioForm } from '../shared/inventory/folio-form.ts';
import { filtersFor, linesChanged } from '../shared/inventory/form-definition.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { ReceiveViewComponent, TOO_MUCH } from './receive-view.component.ts';

const ALL_RECEIVED = 'All items of this PO has been fully received, do you want to mark it as complete?';

/** What the live lines bring into the stock. */
const goodsOf = ({ item_detail }: PricedFolio) =>
  item_detail
    .filter(isLive)
    .map(({ name, linkmappingunkid: itemmasterunkid, qty: quantity, unitunkid, isvoid }) => ({
      name,
      itemmasterunkid,
      quantity,
      unitunkid,
      isvoid,
    }));

/** Writes a new goods receipt or a recalled one. Given an order, it first asks what has come of it. */
@Component({
  selector: 'page-new-grn-form',
  imports: [DocumentFormComponent, ReceiveViewComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    @if (receivedOrder && !isTakenOver) {
      <receive-view [order]="receivedOrder" (taken)="takeOver($event)" (left)="entry.form.back()" />
    } @else {
      <document-form [form]="entry.form" />
    }
  `,
})
export class NewGrnFormPage implements OnInit {
  purchaseOrder = createDefaultGRN(author());
  /** With it the page returns to the purchase orders. */
  receivedOrder?: PurchaseOrderRecord;
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);

  /**
   * The goods of a recalled receipt as they were when the page opened, which `fitsInStock` sets
   * against the present ones. It stays empty for a new receipt.
   */
  private storedGoods: ReturnType<typeof goodsOf> = [];

  /**
   * Nothing here sets it back, so the receive view doesn't return once its receipt has been taken
   * over.
   */
  protected isTakenOver = false;
  protected readonly entry = folioForm({
    type: InventoryFolioType.goodsReceipt,
    headerfor: 'AddGoodReceiptNote',
    title: text('navigation.lbl_purchasegrn'),
    rights: { print: Privilege.printGoodsReceipt, date: Privilege.dateGoodsReceipt },
    // `takeOver` puts another object into `purchaseOrder` after this definition was built, so the
    // folio has to be looked up at each call.
    folio: () => this.purchaseOrder,
    mayBeSaved: () => this.mayBeSaved(),
    isWatched: () => !!this.orderDue,
    saved: (sent, reply) => this.saved(sent, reply),
    isChanged: () => {
      const { order_detail, item_detail, charge_detail } = this.purchaseOrder;
      return linesChanged(order_detail.foliounkid ?? '', item_detail, charge_detail);
    },
    cancelsUnasked: () => !!this.receivedOrder,
    // `receivedOrder` is looked up on leaving: `saved` may have cleared it by then, and the way
    // leads to the receipts instead of the orders.
    back: (saved): Promise<void> => {
      const { lastSelectedFilters } = this;
      return this.receivedOrder
        ? this.nav.setRoot('PurchaseOrderPage', { lastSelectedFilters })
        : this.nav.setRoot('GoodReceiptNotePage', {
            lastSelectedFilters: filtersFor(saved, lastSelectedFilters),
          });
    },
  });

  ngOnInit(): void {
    // Must happen before the form can edit a line. `goodsOf` builds new objects, so a quantity
    // changed later on the receipt doesn't change what is remembered here.
    if (this.purchaseOrder.order_detail.foliounkid) this.storedGoods = goodsOf(this.purchaseOrder);
    // With an order, `purchaseOrder` is still the blank default at this point; `takeOver` opens
    // the editor once there is a receipt.
    if (!this.receivedOrder) void this.entry.editor.open();
  }

  protected takeOver(receipt: PricedFolio): void {
    // The receipt has to be in place before the editor opens, because the form reaches the folio
    // through this field.
    this.purchaseOrder = receipt;
    this.isTakenOver = true;
    void this.entry.editor.open();
  }

  /** The order of which goods are on this receipt. */
  private get orderDue(): PurchaseOrderRecord | undefined {
    // One ticked item line is enough; ticked charges are not looked at.
    const isFromOrder = this.purchaseOrder.item_detail.some((line) => line.includeInGRN);
    return isFromOrder ? this.receivedOrder : undefined;
  }

  private async mayBeSaved(): Promise<boolean> {
    const receipt = this.purchaseOrder;
    const order = this.orderDue;
    // The stock check runs first, and a "no" there spares the request for the order. `isStillDue`
    // may also throw a `Refusal`, which leaves this method as a rejection and not as false.
    if (!(await this.fitsInStock()) || (order && !(await this.isStillDue(order)))) return false;
    // "Cancel" would promise that nothing is saved.
    const ask = () => unlessDismissed(this.zqAlert.confirm(ALL_RECEIVED, 'Mark complete', { orNo: true }));
    // Set anew at each attempt, so a "yes" from an earlier one can't linger. The conditions run
    // from left to right: the question appears only if there is an order, the receipt completes it
    // and `mayComplete` holds. It comes after `isStillDue`, which has brought receipt and order
    // together by then.
    receipt.order_detail.mark_po_complete =
      !!order && completesOrder(receipt) && this.poService.mayComplete && !!(await ask());
    // A "no" to completing the order leaves the flag false, and the receipt is saved all the same.
    return true;
  }

  private async fitsInStock(): Promise<boolean> {
    const { catalog } = this.entry.editor;
    // Without further lines nothing is asked of the service and the receipt passes.
    const lines = furtherLines(goodsOf(this.purchaseOrder), this.storedGoods, catalog);
    const question = { kind: 'GRN', limit: 'MAX', lines } as const;
    return !lines.length || this.invItems.CheckMaxMinQtyOutlet(catalog, question);
  }

  /** No lock guards an order that is being received: another terminal, or a save whose reply was lost, may have been first. */
  private async isStillDue({ order_detail: opened }: PurchaseOrderRecord): Promise<boolean> {
    const order = await this.loader.during(() => this.poService.getPoDetail(opened.purchaseorderunkid));
    const { status } = order.order_detail;
    // An order still in the status it was opened with passes, and so does one that is now
    // 'APPROVED'. One opened as 'APPROVED' and meanwhile 'COMPLETED' is refused.
    if (status !== opened.status && status !== 'APPROVED')
      throw new Refusal(text('inventoryitem.lbl_changed_elsewhere'));
    // Comes before the check on quantities, so that this check sees the receipt after the fresh
    // order was applied to it. More than remains is refused outright; if it still fits, the user
    // is asked only when `since` names something.
    const since = catchUp(this.purchaseOrder, order);
    if (exceedsRemaining(this.purchaseOrder.item_detail)) throw new Refusal(TOO_MUCH);
    return (
      !since.length ||
      this.zqAlert.confirm(text('goods_receipt_note.lbl_received_meanwhile') + nameList(since))
    );
  }

  /**
   * Runs with what was sent and what came back, before `back` uses `receivedOrder`. A receipt
   * without an order needs none of this.
   */
  private saved({ order }: PurchaseFolio, { order_ids }: SavedFolio): void {
    if (!this.receivedOrder) return;
    if (isOn(order.is_received_from_po)) {
      // The number comes from the reply and goes into message markup, hence the escaping; a reply
      // without ids gives an empty number.
      const number = escapeHtml(order_ids?.[0] ?? '');
      this.zqAlert.showSuccessMessage('Alert', `GRN saved Successfully. Ref Number - ${number}`);
    } else {
      // Nothing of the order is left on it, and the orders' filters mean nothing among the receipts.
      this.receivedOrder = this.lastSelectedFilters = undefined;
    }
  }
}
