import { inject } from '@angular/core';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { ReasonType } from '../../../core/enumerations.ts';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import type { Id, Numeric } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { SELECT_UNIT, type ItemCatalog } from '../../../services/inventory/engine/item-catalog.ts';
import type { DocumentLine } from '../../../services/inventory/engine/records.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { ReasonPicker } from '../../../ui/pickers/reason-picker.service.ts';
import { rateText, type Column, type Hint, type LineTable } from './grid.ts';

export interface LinesOptions<Line> {
  /** The record's own list: it is changed in place. */
  lines(): Line[];
  catalog(): ItemCatalog;
  /** The item or charge of a line. */
  itemOf(line: Line): Id;
  /** The back office's ids of a stored line, its own first. A line picked in its place takes them over. */
  keys: (keyof Line)[];
  /** Parts with ids of their own, which go over as well: the back office would keep a second discount beside the first. */
  parts?: (keyof Line)[];
  /** What the picker has; those on live lines are left out. */
  offered(): ChoiceRow[];
  /** New lines for what was picked, in that order, not computed yet. */
  build(ids: Id[]): Promise<Line[]> | Line[];
  /** Brings the amounts and marks of a new or changed line up to date, in place. */
  compute(line: Line, isStored: boolean): void;
  /** After every change, for the totals. */
  changed?(): void;
  /** The `updated` of a removed stored line; 1 when left out. */
  removedMark?: number;
  /** Further fields of a removed stored line. */
  removedFields?(line: Line): object;
  /** This line keeps its item, and can't be removed. */
  keeps?(line: Line): boolean;
  /** In place of the texts for items. */
  picker?: { title: string; noneLeft: string };
}

export const itemChoices = (items: readonly InventoryItem[]): ChoiceRow[] =>
  items.map((item) => ({ id: item.itemmasterunkid, value: item.name }));

/** Adding, replacing, changing and removing the lines of one list, for any kind. Made where `inject` works. */
export class DocumentLines<Line extends DocumentLine> {
  private readonly options: LinesOptions<Line>;
  private readonly invItems = inject(InventoryItemsService);
  private readonly modalCtrl = inject(ModalService);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly failures = new Failures('INVENTORY');

  constructor(options: LinesOptions<Line>) {
    this.options = options;
  }

  /** With the button that adds, and those that remove. */
  table(
    columns: Column<Line>[],
    { heading = text('common_report.lbl61'), addLabel = text('purchaseorder.lbl_poadditem') } = {},
  ): Required<Pick<LineTable<Line>, 'add'>> & LineTable<Line> {
    const add = { label: addLabel, run: () => this.add() };
    return {
      heading,
      columns,
      lines: () => this.options.lines(),
      add,
      remove: (line) => this.remove(line),
      keeps: (line) => this.options.keeps?.(line) ?? false,
    };
  }

  /** A tap on the name picks another item in its place. */
  nameColumn(label = text('purchaseorder.lbl_poitem')): Column<Line> {
    return {
      label,
      text: (line) => line.name,
      pick: (line) => this.replace(line),
      locked: (line) => this.options.keeps?.(line) ?? false,
    };
  }

  /** A change of unit converts the field `price`, and never the quantity. */
  unitColumn(price?: keyof Line): Column<Line> {
    const pick = async (line: Line, myEvent: Event) => {
      const change = await this.invItems.unitSelection(this.options.catalog(), {
        itemmasterunkid: this.options.itemOf(line),
        curr_unitunkid: line.unitunkid,
        currentPrice: price ? (line[price] as Numeric) : 0,
        myEvent,
      });
      if (!change) return;
      const { price: converted, ...unit } = change;
      this.change(line, { ...unit, ...(price && { [price]: converted }) } as Partial<Line>);
    };
    const shown = (line: Line) => line.unit_name || SELECT_UNIT;
    return { label: text('inventoryitem.lbl_unit'), words: true, text: shown, pick };
  }

  /** For a price column's `hint`: the last purchase of a line picked here. A tap puts it into the field `price`. */
  lastPurchase(line: Line, price: keyof Line): Hint | undefined {
    const { lastpurchaserate: rate, lastpurchaseunit: unit } = line;
    if (!line.isNew || !rate) return undefined;
    const [catalog, item] = [this.options.catalog(), this.options.itemOf(line)];
    const shown = `${rateText(rate)} / ${catalog.unit(item, unit)?.unit_name ?? ''}`;
    const details = [
      `${text('goods_receipt_note.lbl_last_purchase_rate')}: ${shown}`,
      `${text('goods_receipt_note.lbl_last_purchase_date')}: ${DateTimeUtil.formatedDate(line.lastpurchasedate)}`,
      `${text('goods_receipt_note.lbl_voucher_no')}: ${line.voucherno}`,
      text('goods_receipt_note.lbl1'),
    ];
    const apply = () => {
      const converted = catalog.convertPrice(item, rate, unit, line.unitunkid);
      if (converted !== undefined) this.change(line, { [price]: converted } as Partial<Line>);
    };
    return { text: shown, details, apply };
  }

  isStored(line: Line): boolean {
    return !!line[this.options.keys[0]];
  }

  /** Writes the fields, and computes the line and the totals again. */
  change(line: Line, fields: Partial<Line> = {}): void {
    this.options.compute(Object.assign(line, fields), this.isStored(line));
    this.options.changed?.();
  }

  /** Adds lines for these items without asking, as an import does. */
  async append(ids: Id[]): Promise<Line[]> {
    const built = await this.build(ids);
    for (const line of built) this.options.compute(line, false);
    this.options.lines().push(...built);
    this.options.changed?.();
    return built;
  }

  /** Puts a line that was just built in the place of `old`, or at the end. */
  put(line: Line, old?: Line): void {
    if (old && this.isStored(old)) {
      for (const key of this.options.keys) line[key] = old[key];
      for (const part of this.options.parts ?? []) line[part] = Object.assign({}, old[part], line[part]);
    }
    const list = this.options.lines();
    list[old ? list.indexOf(old) : list.length] = line;
    line.isNew = true;
    this.change(line);
  }

  /** Stored lines stay in the list as removed ones, and need a reason: it is asked for once. */
  async remove(...lines: Line[]): Promise<boolean> {
    const needsReason = (line: Line) => this.isStored(line) && !line.isNew;
    const reason = lines.some(needsReason) ? await this.askReason() : '';
    if (reason === undefined) return false;
    const list = this.options.lines();
    for (const line of lines) {
      if (!this.isStored(line)) list.splice(list.indexOf(line), 1);
      else this.markRemoved(line, needsReason(line) ? reason : undefined);
    }
    this.options.changed?.();
    return true;
  }

  private async add(): Promise<void> {
    const params = this.pickerParams();
    const picked = params && (await unlessDismissed(this.modalCtrl.pickMany(params)));
    if (picked?.length) await this.append(picked.map(({ id }) => String(id)));
  }

  private async replace(old: Line): Promise<void> {
    const params = this.pickerParams();
    const picked = params && (await unlessDismissed(this.modalCtrl.pickOne(params)));
    const [line] = picked ? await this.build([String(picked.id)]) : [];
    if (line) this.put(line, old);
  }

  private async build(ids: Id[]): Promise<Line[]> {
    const built = (await this.failures.attempt(async () => this.options.build(ids))) ?? [];
    for (const line of built) line.isNew = true;
    return built;
  }

  private pickerParams(): { title: string; data: ChoiceRow[] } | undefined {
    const { options } = this;
    const { title, noneLeft } = options.picker ?? {
      title: 'Select Item',
      noneLeft: text('common.lbl_noselection'),
    };
    const taken = new Set(
      options
        .lines()
        .filter(isLive)
        .map((line) => String(options.itemOf(line))),
    );
    const data = options.offered().filter(({ id }) => !taken.has(String(id)));
    if (!data.length) this.failures.tell(text('front_common.lbl_warning'), noneLeft);
    return data.length ? { title, data } : undefined;
  }

  private async askReason(): Promise<Id | undefined> {
    const reason = this.reasonPicker.pick(ReasonType.RemoveStockLine, { title: 'Reason' });
    return (await unlessDismissed(reason))?.id;
  }

  private markRemoved(line: Line, voidreasonid?: Id): void {
    Object.assign(line, {
      isvoid: 1,
      updated: this.options.removedMark ?? 1,
      voidreasonid,
      modified_datetime: DateTimeUtil.getWorkingDateTimeString(),
      voiddatetime: DateTimeUtil.obj2strDateTime(new Date()),
      ...this.options.removedFields?.(line),
    });
  }
}
