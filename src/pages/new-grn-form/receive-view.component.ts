/*
 * Lets the user tick what has come of a purchase order and turns the ticks into a goods receipt.
 * On init `receivePO` derives working lines and charges from the order; both grids read and change
 * these same objects. `continue` checks the quantities, reads the catalog and emits the finished
 * receipt through `taken`. `completePO` closes the order without a receipt and emits `left`.
 */
import { ChangeDetectionStrategy, Component, inject, Input, type OnInit, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { storedMaster } from '../../order/stored-master.ts';
import type { PricedFolio, ReceiptLine } from '../../services/inventory/engine/folio.ts';
import {
  exceedsRemaining,
  processPoToGRN,
  receiveHistory,
  receivePO,
  type HistoryGroup,
  type Receiving,
  type ReceivingLine,
} from '../../services/inventory/engine/receiving.ts';
import type { PurchaseOrderRecord } from '../../services/inventory/engine/records.ts';
import { quantityText } from '../../services/inventory/engine/values.ts';
import { inactiveName, InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author } from '../../services/inventory/setup.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { money, quantity, type LineTable } from '../shared/inventory/grid.ts';
import { LineGridComponent } from '../shared/inventory/line-grid.component.ts';

/**
 * Shared with the form page, which refuses with the same words when the order, read again before
 * the save, has less remaining.
 */
export const TOO_MUCH = 'You cannot receive quantity greater than the remaining quantity!';

/**
 * A tick lives on the line itself. The same flag unlocks the quantity cell and tells the navigator
 * that work is under way.
 */
const ticks = {
  has: (line: ReceiptLine) => !!line.includeInGRN,
  set: (line: ReceiptLine, isTicked: boolean) => void (line.includeInGRN = isTicked),
};

/** What the company no longer uses can't be booked any more; the rest of its order can. */
const isInUse = ({ isactive }: ReceiptLine) => !sameId(isactive, '0');
/**
 * A line that can't be ticked because its item is out of use is listed under the name
 * `inactiveName` makes of it.
 */
const nameOf = (line: ReceiptLine) => (isInUse(line) ? line.name : inactiveName(line.name));

/** The lines of an order with what remains of them, to tick what has come. */
@Component({
  selector: 'receive-view',
  imports: [HeaderComponent, IconDirective, IonButton, IonContent, LineGridComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './receive-view.component.html',
  styleUrls: ['../shared/inventory/document-form.component.css', './receive-view.component.css'],
})
export class ReceiveViewComponent implements OnInit {
  @Input({ required: true }) order!: PurchaseOrderRecord;
  readonly taken = output<PricedFolio>();
  readonly left = output();

  protected readonly quantity = quantity;
  protected readonly day = (grndate: string) => DateTimeUtil.formatedDate(grndate);
  protected history: HistoryGroup[] = [];
  /**
   * Settled once on init from the order as opened; ticking or typing doesn't change it.
   */
  protected hasOpenLines = false;
  protected readonly items: LineTable<ReceivingLine> = {
    heading: text('goods_receipt_note.lbl_items'),
    // `receiving` is assigned in `ngOnInit`, after this table was built, so it may be read only
    // inside the function.
    lines: () => this.receiving.lines,
    ticks: { ...ticks, offered: (line) => !line.received && isInUse(line) },
    // Pointing at a line narrows the history to that line.
    pointed: (line) => this.showReceiveHistory(line),
    columns: [
      { label: text('purchaseorder.lbl_poitem'), text: nameOf },
      {
        label: text('goods_receipt_note.lbl_ordered_quantity'),
        text: (line) => quantityText(line.ordered_qty, line.dad),
      },
      {
        label: text('goods_receipt_note.lbl_remaining_quantity'),
        text: (line) => quantityText(line.remaining_qty, line.dad),
      },
      {
        label: text('goods_receipt_note.lbl_receiving'),
        atOnce: true,
        // The quantity can be typed only after the line was ticked.
        locked: (line) => !line.includeInGRN,
        text: (line) => (line.received ? text('goods_receipt_note.lbl_fully_received') : String(line.qty)),
        // Takes the typed quantity as it is; the limit is checked for all lines together in
        // `continue`.
        enter: (line, _, typed) => (line.qty = typed),
      },
      { label: text('inventoryitem.lbl_unit'), words: true, text: (line) => line.unit_name ?? '' },
    ],
  };
  protected readonly charges: LineTable<ReceiptLine> = {
    heading: text('purchaseorder.lbl_poextracharge'),
    // Charges are offered only while some item line is still open. If all lines are received, this
    // list is empty even when the order has charges.
    lines: () => (this.hasOpenLines ? this.receiving.charges : []),
    ticks: { ...ticks, offered: isInUse },
    columns: [
      { label: text('purchaseorder.lbl_poextracharge'), text: nameOf },
      { label: text('purchaseorder.lbl_poprice'), text: (line) => money(line.amount) },
    ],
  };

  private readonly nav = inject(NavigatorService);
  protected readonly poService = inject(PurchaseOrderService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  /**
   * Made from the required input, which isn't set yet while the fields are initialised.
   */
  private receiving!: Receiving;

  ngOnInit(): void {
    this.receiving = receivePO(this.order);
    const { lines, charges } = this.receiving;
    // The navigator gets functions, so ticks set later count too. One ticked line or charge is
    // work under way, and a dismissed question counts as staying.
    this.nav.work = {
      isUnderWay: () => [...lines, ...charges].some(ticks.has),
      giveUp: async () => !!(await this.confirmLoss()),
    };
    this.hasOpenLines = this.receiving.lines.some((line) => !line.received);
    this.showReceiveHistory();
  }

  /**
   * Too large a quantity ends this before any request. The catalog is then read for all lines of
   * the order, ticked or not, and `processPoToGRN` builds the receipt from it.
   */
  protected async continue(): Promise<void> {
    const { lines } = this.receiving;
    if (exceedsRemaining(lines)) return this.failures.tell(text('front_common.lbl_warning'), TOO_MUCH);
    const ids = lines.map((line) => line.linkmappingunkid);
    const catalog = await this.loader.during(() => this.invItems.getInventoryData(ids));
    const receipt = processPoToGRN(this.receiving, storedMaster, catalog, author());
    // A receipt with charges alone is accepted. If it has neither items nor charges, the view
    // stays and asks for a selection.
    if (receipt.item_detail.length || receipt.charge_detail.length) this.taken.emit(receipt);
    else this.failures.tell(text('order.lbl_cannotcontinue'), text('common.lbl_selectitem'));
  }

  protected async completePO(): Promise<void> {
    // When completing fails, the error leaves the callback before the notice and `left`, so the
    // view stays open on the order.
    await this.failures.attempt(async () => {
      await this.poService.completePo(this.order.order_detail.purchaseorderunkid, 'COMPLETED');
      this.zqAlert.showNotification(text('front_common.lbl_completesuccessfully'));
      this.left.emit();
    });
  }

  /**
   * Gives undefined when the question is dismissed, which `giveUp` turns into false.
   */
  private confirmLoss(): Promise<boolean | undefined> {
    const question = text('front_common.lbl_closewindowwithoutsavedchanges');
    return unlessDismissed(this.zqAlert.confirm(question, 'Cancel order'));
  }

  /**
   * Without a line the history covers the whole order, as it does on init.
   */
  private showReceiveHistory(line?: ReceivingLine): void {
    this.history = receiveHistory(line ? [line] : this.order.item_detail);
  }
}
