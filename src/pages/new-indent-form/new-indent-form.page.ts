/*
 * Builds one form definition for an indent from two sides: the outlet that asks and the store that
 * grants. `ngOnInit` picks the side by `activeTab` and lays its fields, tables and extras over the
 * common part. Both sides work on the same `indent.item_detail` and change lines through `lines`,
 * which then lets the stock display follow. Only the asking side loads the catalog, since only
 * there can items be added.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Id } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import {
  authorisedShare,
  createDefaultIndent,
  exceedsRequest,
  isAuthorised,
  newIndentLine,
  type IndentHeader,
  type IndentLine as Line,
  type IndentTab,
} from '../../services/inventory/engine/indent.ts';
import { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { author, userId } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { DocumentLines, itemChoices } from '../shared/inventory/document-lines.ts';
import { indentRows } from '../shared/inventory/document-lists.ts';
import {
  filtersFor,
  linesChanged,
  type FormDefinition,
  type TextField,
} from '../shared/inventory/form-definition.ts';
import { plain, quantity, type Column } from '../shared/inventory/grid.ts';
import { Addressee } from '../shared/inventory/other-outlet.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { StockOnHand } from '../shared/inventory/stock-on-hand.ts';

/**
 * A side has to bring its fields and tables; whatever else it gives is optional and wins over the
 * common definition, because it is spread last.
 */
type Side = Pick<FormDefinition, 'fields' | 'tables'> & Partial<FormDefinition>;

/** An outlet asks a store for items; on the tab "RECEIVED" that store enters what it grants. */
@Component({
  selector: 'page-new-indent-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewIndentFormPage implements OnInit {
  /**
   * Has to be set before `ngOnInit`, which builds the form from it once. `send` reads it again to
   * decide whose outlet is written.
   */
  activeTab: IndentTab = 'FORWARDED';
  indent = createDefaultIndent(author());
  lastSelectedFilters?: RegisterFilters;

  /**
   * Built in `ngOnInit` and not here, because tab and indent are assigned to the page after
   * construction.
   */
  protected form!: FormDefinition;

  private readonly nav = inject(NavigatorService);
  private readonly indentService = inject(IndentService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly list = indentRows();
  /**
   * Empty until `loadItems` replaces the whole object, so `lines` gets it through a function.
   */
  private catalog = new ItemCatalog();

  private readonly stock = new StockOnHand(() => this.live);
  /**
   * `lines` is initialised further down, so its use must stay inside these callbacks. The two
   * depend on each other: `store` can have the lines removed, and `lines` asks `store` which items
   * it carries.
   */
  private readonly store: Addressee = new Addressee({
    header: () => this.header,
    hasLines: () => this.live.length > 0,
    removeLines: () => this.lines.remove(...this.live),
  });
  private readonly lines = new DocumentLines<Line>({
    keys: ['indenttranunkid', 'indentunkid'],
    lines: () => this.indent.item_detail,
    catalog: () => this.catalog,
    itemOf: (line) => line.itemmasterunkid,
    // Only active items that the chosen store carries can be picked.
    offered: () => itemChoices(this.catalog.active.filter((item) => this.store.carries(item))),
    // An id the catalog doesn't know is dropped without a line: of three ids with one unknown, two
    // lines are made.
    build: (ids) =>
      ids
        .flatMap((id) => this.catalog.item(id) ?? [])
        .map((item) => newIndentLine(item, this.catalog, author().now)),
    // A stored line is flagged 1 as soon as it is computed after a change; a new one stays at 0.
    compute: (line, isStored) => (line.updated = isStored ? 1 : 0),
    changed: () => void this.stock.follow(),
    removedFields: () => ({ voiduserunkid: userId() }),
  });
  /**
   * Shared by both sides; `granting` spreads it and adds its own limits.
   */
  private readonly remarkField: TextField = {
    type: 'text',
    label: text('common_report.lbl_remark'),
    lines: 2,
    value: () => this.header.remark ?? '',
    set: (remark) => (this.header.remark = remark),
  };

  ngOnInit(): void {
    // `header` is held by the closures below, so `indent` must not be replaced by another object
    // once this has run; the form would go on reading the old one.
    const { activeTab: indentTab, lastSelectedFilters, header } = this;
    const isStore = indentTab === 'RECEIVED';
    const title = text('navigation.lbl_indent');
    const mayPrint = new Common().hasPrivilege(Privilege.printIndent);
    this.form = {
      headerfor: 'AddIndent',
      title,
      caption: header.indentunkid
        ? `${isStore ? 'Received' : 'Forwarded'} ${title}`
        : text('inventoryitem.lbl_forwardindent'),
      number: () => header.indent_voucherno,
      storedId: () => header.indentunkid,
      lockType: InventoryFolioType.indent,
      record: () => this.indent,
      reread: (id) => this.indentService.getIndentDetail(id),
      list: this.list,
      party: () => ({ id: header.to_outletunkid, value: '' }),
      send: () => this.send(),
      print: mayPrint ? (id) => this.invPrint.printIndent(id) : undefined,
      isChanged: () => linesChanged(header.indentunkid, this.indent.item_detail),
      // Carries the tab along, so the register can open on the side the user came from.
      back: (saved) =>
        this.nav.setRoot('IndentPage', {
          indentTab,
          // A stored one has a day of its own, on which the register stands.
          lastSelectedFilters: filtersFor(header.indentunkid ? undefined : saved, lastSelectedFilters),
        }),
      ...(isStore ? this.granting() : this.asking()),
    };
    // Lines present at opening are not new. This has to run before the user can add any, as it
    // goes over the whole list.
    for (const line of this.indent.item_detail) line.isNew = false;
    // The granting side has no way to add items and needs neither the catalog nor the loaded
    // `store`.
    if (!isStore) void this.loadItems();
  }

  private get header(): IndentHeader {
    return this.indent.indent_detail;
  }

  /**
   * Leaves out voided lines, so they count neither for the stock display nor as a reason to keep
   * the store.
   */
  private get live(): Line[] {
    return this.indent.item_detail.filter(isLive);
  }

  private asking(): Side {
    const { lines, store, stock } = this;
    const table = lines.table([
      lines.nameColumn(text('front_common.lbl_item')),
      this.entry('front_common.lbl_quantity', 'quantity'),
      lines.unitColumn(),
      stock.column,
    ]);
    // The table's adding part takes its `lacks` from the store, because what can be offered
    // depends on it.
    table.add.lacks = store.lacks;
    return { fields: [store.field, this.remarkField, stock.field], tables: [table] };
  }

  /**
   * The requested quantity is plain text here and the granted one is the only cell to type in.
   * Addressee and remark belong to the asking outlet and are shown disabled, an empty remark not
   * at all.
   */
  private granting(): Side {
    const { header, stock } = this;
    const columns: Column<Line>[] = [
      { label: text('front_common.lbl_item'), text: (line) => line.name },
      { label: text('front_common.lbl_quantity'), text: (line) => quantity(line.quantity, line) },
      this.entry('inventoryitem.lbl_authqty', 'auth_qty'),
      stock.column,
    ];
    const table = { heading: text('common_report.lbl61'), lines: () => this.indent.item_detail, columns };
    const disabled = () => true;
    return {
      fields: [
        { ...this.store.field, label: 'Outlet', value: () => header.received_from_outletname, disabled },
        { ...this.remarkField, disabled, hidden: () => !header.remark },
        stock.field,
      ],
      tables: [table],
      buttons: [
        {
          label: text('inventoryitem.lbl_indentauthqty'),
          icon: 'checkmark-done-outline',
          run: () => this.authoriseAsRequested(),
        },
      ],
      // Goes through without a question unless some line exceeds its request; then the user's
      // answer decides.
      mayBeSaved: () =>
        !this.indent.item_detail.some(exceedsRequest) ||
        this.zqAlert.confirm(text('front_common.lbl_authqty_confirmation'), 'Confirmation'),
    };
  }

  /**
   * The field name becomes the key of the change: typing 3 in the column for 'auth_qty' calls
   * `change` with `{ auth_qty: 3 }` and leaves `quantity` alone.
   */
  private entry(label: TextKey, field: 'quantity' | 'auth_qty'): Column<Line> {
    return {
      label: text(label),
      text: (line) => plain(line[field]),
      enter: (line, value) => this.lines.change(line, { [field]: value }),
    };
  }

  private async loadItems(): Promise<void> {
    const ids = this.indent.item_detail.map((line) => line.itemmasterunkid);
    const read = () => this.invItems.getInventoryData(ids);
    // Both loads run side by side, and only the first result is kept. The catalog is replaced when
    // both are done; if either fails, the empty one stays.
    [this.catalog] = await Promise.all([this.loader.during(read), this.store.load()]);
  }

  private async authoriseAsRequested(): Promise<void> {
    // A dismissed dialog gives no lines, so nothing is changed.
    const lines = (await unlessDismissed(this.askWhichToAuthorise())) ?? [];
    for (const line of lines) this.lines.change(line, { auth_qty: numberOf(line.quantity) });
  }

  /**
   * When all lines or none are authorised, one yes or no covers the whole indent. When some are,
   * the user chooses between all lines and the open ones.
   */
  private async askWhichToAuthorise(): Promise<Line[]> {
    const lines = this.indent.item_detail;
    const [share, title] = [authorisedShare(lines), text('inventoryitem.lbl_setauthqty')];
    if (share !== 'some') {
      const question = share === 'all' ? 'inventoryitem.lbl_allauthset' : 'inventoryitem.lbl_copyquninauth';
      return (await this.zqAlert.confirm(text(question), title)) ? lines : [];
    }
    const { action, data } = await this.zqAlert.askConfirmationOptions({
      title,
      message: text('inventoryitem.lbl_authqutmsg'),
      button1: text('inventoryitem.lbl_authbutton1'),
      button2: text('inventoryitem.lbl_authbutton2'),
    });
    // With five lines, two of them authorised, 'button1' returns all five and overwrites the two;
    // the other button returns the remaining three.
    return action ? lines.filter((line) => data === 'button1' || !isAuthorised(line)) : [];
  }

  /** The store's save leaves the indent with the outlet that asked. */
  private send(): Promise<Id> {
    // Takes the outlet out of the writer's origin, so that it can be written for the asking side
    // only.
    const { outletunkid, ...writer } = author().origin;
    // On the tab 'RECEIVED' this is false, and spreading false adds nothing: the header keeps its
    // own `outletunkid`.
    const asker = this.activeTab === 'FORWARDED' && { outletunkid };
    // Later spreads win, so the writer's data replaces that of the header. The result is a copy,
    // and the header on the page stays as it was if the save fails.
    const indent_detail = { ...this.header, ...writer, ...asker, updated: 1 };
    return this.indentService.saveIndentDetail({ ...this.indent, indent_detail });
  }
}
