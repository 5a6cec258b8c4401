/*
 * Sets up the shared register for purchase orders: how its rows are listed, how one order is read
 * and shown, and which buttons it has. Each button pairs a `run` with, for most of them, a rule
 * from `offers` that judges the order at hand. Some runs store a change through the order service
 * and return a text once it is done; others leave for a form page and take the order and the
 * register's filters along. The outlet's approval setting is read once, and both the button rules
 * and the mail check depend on it.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { DocumentMailService } from '../../services/inventory/document-mail.service.ts';
import {
  InventoryFolioType,
  type PurchaseOrderRecord as Order,
} from '../../services/inventory/engine/records.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { outletSettings, templateOf } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { button, CommonActions, type VendorChoice } from '../shared/inventory/common-actions.ts';
import { purchaseOrderRows } from '../shared/inventory/document-lists.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { DocumentRegister } from '../shared/inventory/document-register.ts';
import { pricedDetail } from '../shared/inventory/priced-detail.ts';
import type {
  DocumentDetail,
  RegisterFilters,
  RegisterPlace,
} from '../shared/inventory/register-definition.ts';
import { allowAction, type OrderAction } from './purchase-order.rules.ts';

/** The register of purchase orders. */
@Component({
  selector: 'page-purchase-order',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class PurchaseOrderPage implements OnInit {
  /**
   * Read once, in ngOnInit, so a value set later has no effect. Without it the register starts
   * with no filters handed over.
   */
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly mail = inject(DocumentMailService);
  private readonly actions = inject(CommonActions);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly common = new Common();
  /**
   * Taken when the page is created; a setting changed afterwards counts only for the next instance
   * of the page.
   */
  private readonly needsApproval = isOn(outletSettings().askforapprovepo);

  /**
   * Field initializers run from top to bottom, and `vendorFilter()` is called right here, so
   * `actions` must stay declared above this field. The services used inside the arrow functions
   * are reached only when those run.
   */
  protected readonly register = new DocumentRegister<Order, VendorChoice>({
    headerfor: 'purchaseorder',
    title: text('purchaseorder.lbl_po'),
    emptyText: text('common.lbl_purchase_item_detail'),
    party: this.actions.vendorFilter(),
    statuses: { CREATED: 'Created', APPROVED: 'Approved', REJECTED: 'Rejected', COMPLETED: 'Completed' },
    list: purchaseOrderRows(),
    read: (id) => this.poService.getPoDetail(id),
    statusOf: (order) => order.order_detail.status,
    detail: detailOf,
    add: (place) => this.openPoForm('add', place),
    void: {
      offered: this.offers('void'),
      warnsOfStock: true,
      reasonTitle: 'Reason',
      // One reason goes with the whole list of ids.
      send: (ids, reason) => this.poService.voidPo(ids, reason),
    },
    actions: [
      {
        ...button('print'),
        offered: this.offers('print'),
        run: (order) => this.invPrint.printPoVoucher(order.order_detail.purchaseorderunkid),
      },
      { ...button('email'), run: (order) => this.emailPo(order) },
      { ...button('duplicate'), run: (order, place) => this.duplicatePo(order, place) },
      {
        ...button('recall'),
        offered: this.offers('recall'),
        lock: InventoryFolioType.purchaseOrder,
        // The same form serves adding, recalling and duplicating; the first argument tells it
        // which. Recall is the one action here that names a lock.
        run: (order, place) => this.openPoForm('edit', place, order),
      },
      {
        ...button('reject'),
        offered: this.offers('reject'),
        run: (order) => this.updatePO(order, 'REJECTED'),
      },
      {
        ...button('undo'),
        offered: this.offers('undo'),
        // Undo puts a completed order back to APPROVED even where the outlet asks for no approval.
        // There it can still be received or completed again, but no longer recalled, since recall
        // wants CREATED.
        run: (order) => this.completeOrUndoPo(order, 'APPROVED'),
      },
      {
        ...button('complete'),
        offered: this.offers('complete'),
        run: (order) => this.completeOrUndoPo(order, 'COMPLETED'),
      },
      {
        ...button('receive'),
        offered: this.offers('receive'),
        run: (order, place) => this.receivePo(order, place),
      },
      {
        ...button('approve'),
        offered: this.offers('approve'),
        run: (order) => this.updatePO(order, 'APPROVED'),
      },
    ],
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }

  /**
   * Returns a test rather than an answer, because the order is known only when the register asks.
   * Each call works out the whole table for the order's present status and picks one entry, so
   * nothing has to be refreshed after a status change.
   */
  private offers(action: OrderAction): (order: Order) => boolean {
    return ({ order_detail }) =>
      allowAction(order_detail.status, this.needsApproval, (right) => this.common.hasPrivilege(right))[
        action
      ];
  }

  /**
   * True means that the caller may go on. Item lines and charge lines are both handed to the
   * check.
   */
  private isActive(order: Order): boolean {
    return this.invItems.checkInactiveLines('PO', order.item_detail, order.charge_detail);
  }

  /** An order with inactive lines can still be rejected. */
  private async updatePO(order: Order, status: 'APPROVED' | 'REJECTED'): Promise<string | void> {
    // The check comes first in the condition, so it runs for a rejection too; its result then
    // merely has no effect.
    if (!this.isActive(order) && status === 'APPROVED') return;
    // The status is written into the open order itself, because `savePo` takes the whole record,
    // unlike `completePo`, which gets an id and a status.
    Object.assign(order.order_detail, {
      status,
      updated: 1,
      modified_datetime: DateTimeUtil.getWorkingDateTimeString(),
    });
    await this.loader.during(() => this.poService.savePo(order));
    // Only a finished update returns a text. The early return gives undefined, so the two outcomes
    // can be told apart.
    return text('purchaseorder.lbl_poupdated');
  }

  /**
   * The target status alone decides the direction: APPROVED means undo, COMPLETED means complete,
   * and both the question and the closing text follow from it.
   */
  private async completeOrUndoPo(order: Order, status: 'COMPLETED' | 'APPROVED'): Promise<string | void> {
    const isUndo = status === 'APPROVED';
    const question = text(isUndo ? 'front_common.lbl_undocomplete' : 'front_common.lbl_completepo');
    // The question is asked before the loader starts, so the loader covers only the request. A
    // refusal ends here with nothing sent.
    if (!(await this.zqAlert.confirm(question))) return;
    await this.loader.during(() => this.poService.completePo(order.order_detail.purchaseorderunkid, status));
    return text(isUndo ? 'front_common.lbl_appr' : 'front_common.lbl_completesuccessfully');
  }

  /**
   * Stores nothing; it only opens the form with the order as a pattern. The inactive lines are
   * checked first, and the units are looked at only if that passes. Either check can stop the
   * copy.
   */
  private async duplicatePo(order: Order, place: RegisterPlace): Promise<void> {
    if (!this.isActive(order)) return;
    const goesOn = await this.invItems.checkInactiveUnit(order.item_detail, (line) => line.linkmappingunkid);
    if (goesOn) await this.openPoForm('duplicate', place, order);
  }

  /**
   * The order itself is not changed here. It travels to the goods receipt form as `receivedOrder`.
   */
  private receivePo(receivedOrder: Order, { lastSelectedFilters }: RegisterPlace): Promise<void> {
    return this.nav.setRoot('NewGrnFormPage', { receivedOrder, lastSelectedFilters });
  }

  private async emailPo({ order_detail: { status, vendor, purchaseorderunkid } }: Order): Promise<void> {
    // Where approval is asked, a CREATED or REJECTED order gets a warning and no mail. Without
    // approval every status passes.
    if (this.needsApproval && status !== 'APPROVED' && status !== 'COMPLETED') {
      return this.failures.tell(text('discount.lbl_warning'), text('purchaseorder.lbl_approvedemailvoucher'));
    }
    const document = {
      emailFor: 'PurchaseOrder',
      voucherunkid: purchaseorderunkid,
      templateunkid: templateOf('po'),
    } as const;
    // The vendor's mail data is handed over as a function, so it is not looked up before `mail`
    // asks for it.
    await this.actions.mail(document, () => this.mail.getMailInfo(vendor));
  }

  private openPoForm(
    operation: 'add' | 'edit' | 'duplicate',
    place: RegisterPlace,
    purchaseOrder?: Order,
  ): Promise<void> {
    const { lastSelectedFilters } = place;
    // Spreading undefined adds nothing, so for 'add' the parameters have no `purchaseOrder` member
    // at all, rather than one that is undefined.
    return this.nav.setRoot('NewPoFormPage', {
      operation,
      lastSelectedFilters,
      ...(purchaseOrder && { purchaseOrder }),
    });
  }
}

function detailOf(order: Order): DocumentDetail {
  const { orderno, vendor_name, purchaseorder_datetime, comment } = order.order_detail;
  // One receipt can cover several lines and would then be listed once per line, so the set keeps
  // each number once, in order of first appearance. Lines with receipts 7, 7 and 8 give "7,8". A
  // line without a history adds nothing.
  const receipts = new Set(
    order.item_detail.flatMap((line) => line.receive_history ?? []).map((row) => row.grnno),
  );
  // There are four entries in every case; a missing remark or receipt leaves an empty string in
  // its place.
  const notes = [
    vendor_name,
    `${text('common_report.lbl1')}: ${DateTimeUtil.formatedDateTime(purchaseorder_datetime)}`,
    comment ? `${text('front_common.lbl_remark')}: ${comment}` : '',
    receipts.size ? `${text('purchaseorder.lbl_grnno')}: ${[...receipts].join()}` : '',
  ];
  // The priced part is spread last, so a member of the same name there would replace `number` or
  // `notes`.
  return { number: orderno, notes, ...pricedDetail(order) };
}
