/*
 * Keeps one stock voucher while its form is open, and supplies the parts of the form that the
 * kinds have in common. `open` puts a recalled voucher in place and loads the catalog, from which
 * lines are then offered, built and given their units. Changes of a line go through `lines`, which
 * calls back into `compute` here for the figures and the marks of a change. `send` finally copies
 * header and lines into the request. Since `open` replaces both `voucher` and `catalog`, the
 * callbacks read them afresh at each call instead of holding on to them.
 */
import { inject } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { isOn, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { ItemCatalog, lacksUnit } from '../../../services/inventory/engine/item-catalog.ts';
import type {
  LastPurchaseInfo,
  StockVoucher,
  VoucherHeader,
  VoucherLine,
} from '../../../services/inventory/engine/records.ts';
import { newVoucherLine, unitFields } from '../../../services/inventory/engine/stock-vouchers.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../../services/inventory/inventory-print.service.ts';
import { author, outletSettings, userId } from '../../../services/inventory/setup.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { DocumentLines, itemChoices } from './document-lines.ts';
import { totalOf, voucherRows } from './document-lists.ts';
import {
  filtersFor,
  linesChanged,
  type DateField,
  type FormDefinition,
  type TextField,
} from './form-definition.ts';
import { plain, type Column } from './grid.ts';
import type { RegisterFilters } from './register-definition.ts';
import { voucherColumns } from './voucher-columns.ts';
import type { COUNT, VoucherKind } from './voucher-kinds.ts';

/**
 * What a kind of voucher adds to the editor. The required functions make the lines and work out
 * their figures; the optional ones narrow the picker, follow changes and reshape what is sent.
 */
export interface VoucherEditorOptions<Line extends VoucherLine> {
  kind: VoucherKind;
  /** Written on, unless `open` brings a recalled one. */
  blank: StockVoucher<Line>;
  /** Which items the picker has; all when left out. */
  offers?(item: InventoryItem): boolean;
  /**
   * Gets only items that the catalog knows; an id without an item is dropped before.
   */
  build(items: InventoryItem[]): Promise<Line[]>;
  /**
   * Writes its results on the line itself, as nothing is returned. `digits` is the number of
   * decimals from the stored master.
   */
  compute(line: Line, digits: number): void;
  /** After every change of the lines. */
  changed?(): void;
  /** A line as it is sent. */
  outgoing?(line: Line): Line;
}

/**
 * The page has to bring these three parts itself. It may also bring any other, which then replaces
 * the common one, as `own` is spread last in `form`.
 */
type OwnParts = Pick<FormDefinition, 'headerfor' | 'fields' | 'tables'> & Partial<FormDefinition>;

/** Header, lines and save of a count, an adjustment, a production or a transfer. Made where `inject` works. */
export class VoucherEditor<Line extends VoucherLine> {
  voucher: StockVoucher<Line>;
  /**
   * Empty until `open` has loaded it, so no item can be offered or built before that.
   */
  catalog = new ItemCatalog();
  readonly lines: DocumentLines<Line>;
  readonly dateField: DateField = {
    type: 'date',
    label: text('common_report.lbl1'),
    // Without the kind's right for dates the day can be read but not changed.
    disabled: () => !this.common.hasPrivilege(this.options.kind.rights.date),
    value: () => this.header.filterdate,
    set: (day) => (this.header.filterdate = day),
  };
  readonly remarkField: TextField = {
    type: 'text',
    label: text('front_common.lbl_remark'),
    lines: 2,
    value: () => this.header.remark,
    set: (remark) => (this.header.remark = remark),
  };

  private readonly options: VoucherEditorOptions<Line>;
  private readonly nav = inject(NavigatorService);
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly loader = inject(LoaderService);
  private readonly common = new Common();
  private lastSelectedFilters?: RegisterFilters;

  constructor(options: VoucherEditorOptions<Line>) {
    // Has to be set before the callbacks below run, since `compute` reads its options from the
    // instance.
    this.options = options;
    this.voucher = options.blank;
    this.lines = new DocumentLines<Line>({
      keys: ['voucherdetailunkid', 'voucherunkid'],
      lines: () => this.voucher.item_detail,
      catalog: () => this.catalog,
      itemOf: (line) => line.itemmasterunkid,
      // Only active items are offered, while a line that is already there may have one that is no
      // longer active.
      offered: () => itemChoices(this.catalog.active.filter((item) => options.offers?.(item) ?? true)),
      build: (ids) => options.build(ids.flatMap((id) => this.catalog.item(id) ?? [])),
      compute: (line, isStored) => this.compute(line, isStored),
      changed: () => options.changed?.(),
      removedFields: () => ({ voiduserunkid: userId() }),
    });
  }

  get header(): VoucherHeader {
    return this.voucher.voucher_detail;
  }

  /**
   * The lines that are not voided. Voided ones stay in `item_detail` and are sent along, so totals
   * have to be taken from here.
   */
  get live(): Line[] {
    return this.voucher.item_detail.filter(isLive);
  }

  /**
   * Number, id, record and total are functions, so that the form still gets the right ones after
   * `open` has put another voucher in place.
   */
  form(own: OwnParts): FormDefinition {
    const { kind } = this.options;
    const { title, lockType, rights, printAs, registerPage } = kind;
    const print = (id: Id) => this.invPrint.printVoucherMaster(id, printAs);
    return {
      title: text(title),
      lockType,
      number: () => this.header.voucher_no,
      storedId: () => this.header.voucherunkid,
      record: () => this.voucher,
      reread: (id) => this.invApi.getVoucherRecord(id),
      list: voucherRows(kind),
      // A count and a production have no `party` in their kind and give an empty id. An adjustment
      // gives its type, a transfer the outlet that it goes to.
      party: () => ({ id: 'party' in kind ? this.header[kind.party] : '', value: '' }),
      total: () => totalOf(this.live),
      send: () => this.send(),
      print: this.common.hasPrivilege(rights.print) ? print : undefined,
      isChanged: () => linesChanged(this.header.voucherunkid, this.voucher.item_detail),
      // Goes back to the register with filters made from the saved document and from those that
      // `open` was given.
      back: (saved) =>
        this.nav.setRoot(registerPage as typeof COUNT.registerPage, {
          lastSelectedFilters: filtersFor(saved, this.lastSelectedFilters),
        }),
      ...own,
    };
  }

  /** A recalled voucher is in place at once; its items follow. */
  async open(recalled?: StockVoucher, lastSelectedFilters?: RegisterFilters): Promise<void> {
    this.lastSelectedFilters = lastSelectedFilters;
    if (recalled) this.voucher = recalled as StockVoucher<Line>;
    const lines = this.voucher.item_detail;
    // The starting point for later changes: a line that was recalled is not new and not changed,
    // whatever its record said.
    for (const line of lines) Object.assign(line, { isNew: false, updated: 0 });
    const ids = lines.map((line) => line.itemmasterunkid);
    this.catalog = await this.loader.during(() => this.invItems.getInventoryData(ids));
    // Assigning an undefined result changes nothing, so a line whose unit the catalog lacks keeps
    // the fields it had. `send` is where such a line is stopped.
    for (const line of lines)
      Object.assign(line, unitFields(this.catalog, line.itemmasterunkid, line.unitunkid));
  }

  /** One of the item: at the last purchase rate where the outlet says so, else at the item's own. */
  lineOf(item: InventoryItem, last: LastPurchaseInfo) {
    // Without the setting no source is passed, so the start price is worked out from the item
    // alone.
    const sources = isOn(outletSettings().uselastpurchaserate) ? { last } : {};
    const price = this.catalog.startPrice(item, sources).rate;
    // The order counts: the facts of the last purchase lie over the new line, and the chosen price
    // lies over both, so a price in `last` can't get past the outlet's setting.
    return { ...newVoucherLine(item, this.catalog, author()), ...last, price };
  }

  quantityColumn(): Column<Line> {
    return {
      ...voucherColumns().quantity,
      // The bare number, since this text stands in an entry field.
      text: (line) => plain(line.quantity),
      enter: (line, quantity) => this.lines.change(line, { quantity } as Partial<Line>),
    };
  }

  /** Typed in, with the last purchase on offer. */
  priceColumn(): Column<Line> {
    return {
      ...voucherColumns().price,
      enter: (line, price) => this.lines.change(line, { price } as Partial<Line>),
      hint: (line) => this.lines.lastPurchase(line, 'price'),
    };
  }

  /** Stored lines then count as changed, so that they follow the header to another day. */
  computeAll(): void {
    // Goes through `change` without new values, so each line takes the same path as after an
    // entry.
    for (const line of this.voucher.item_detail) this.lines.change(line);
  }

  /**
   * Called by `lines` for a changed line. The header gets its time and user of change only when a
   * stored line is concerned; a new line leaves both as they were.
   */
  private compute(line: Line, isStored: boolean): void {
    this.options.compute(line, storedMaster.digits);
    line.updated = isStored ? 1 : 0;
    if (!isStored) return;
    this.header.modified_datetime = DateTimeUtil.getWorkingDateTimeString();
    this.header.modifiyby_userunkid = userId();
  }

  /** The back office books a line by its factor: without one nothing is sent. `marks` go into the sent header only. */
  async send(marks?: Partial<VoucherHeader>): Promise<Id> {
    // Works on copies, so the lines in the form stay as they are when saving fails. The unit
    // fields come last and win over what `outgoing` made of the line.
    const item_detail = this.voucher.item_detail.map((line) => {
      const unit = unitFields(this.catalog, line.itemmasterunkid, line.unitunkid);
      // Thrown before the request, so one live line without a unit holds back the whole voucher. A
      // voided one passes with the fields it has.
      if (!unit && isLive(line)) throw lacksUnit(line);
      return { ...(this.options.outgoing?.(line) ?? line), ...unit };
    });
    // `marks` lie over a copy of the header: after a failed save the form's own header doesn't
    // carry them.
    return (
      await this.invApi.savePhysicalStock({ voucher_detail: { ...this.header, ...marks }, item_detail })
    ).voucherId;
  }
}
