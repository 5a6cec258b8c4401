import { inject } from '@angular/core';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn, sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import type { LineListTotals } from '../../../services/inventory/engine/pricing.ts';
import type {
  Adjustment,
  Discount,
  PurchaseOrderLine as Line,
} from '../../../services/inventory/engine/records.ts';
import { inactiveName } from '../../../services/inventory/inventory-items.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import type { DocumentLines } from './document-lines.ts';
import { money, plain, type Column, type LineTable, type Sign } from './grid.ts';
import { discountSign, pricedColumns } from './priced-detail.ts';

export function discountTypeSign<Row>(of: (row: Row) => Discount, changed: (row: Row) => void): Sign<Row> {
  const flip = (row: Row) => {
    of(row).discounttype = isOn(of(row).discounttype) ? 0 : 1;
    changed(row);
  };
  return { label: text('purchaseorder.lbl_discount_type'), text: (row) => discountSign(of(row)), flip };
}

export function adjustmentSign<Row>(of: (row: Row) => Adjustment, changed: (row: Row) => void): Sign<Row> {
  const flip = (row: Row) => {
    of(row).adjustmenttype = isOn(of(row).adjustmenttype) ? 0 : 1;
    changed(row);
  };
  return {
    label: text('purchaseorder.lbl_adjustment_type'),
    text: (row) => (isOn(of(row).adjustmenttype) ? '+' : '−'),
    flip,
  };
}

export interface TableOptions {
  showsLastPurchase?(): boolean;
  /** The item lines whose quantity and unit are settled, and the charges that can't be exchanged. */
  locks?: Partial<Record<'quantity' | 'unit' | 'charge', (line: Line) => boolean>>;
  /** A line's quantity doesn't fall below it. */
  least?(line: Line): number;
}

/** The tables in which priced items and charges are typed. Made where `inject` works. */
export class PricedTables {
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('INVENTORY');
  private readonly taxGroups = inject(StorageService).read('APP_taxgroupdetail') ?? {};

  ofItems(
    lines: DocumentLines<Line>,
    sums: () => LineListTotals,
    options: TableOptions & { enterTotal(line: Line, total: number): void },
  ): LineTable<Line> {
    const { price, total, ...between } = this.columns(lines, sums);
    const enterTotal = (line: Line, value: number, typed: string) => {
      if (/\d/.test(typed)) options.enterTotal(line, value);
    };
    const { quantity, unit = quantity } = options.locks ?? {};
    const enterQuantity = (line: Line, typed: number) => {
      const least = options.least?.(line) ?? 0;
      if (typed < least)
        this.failures.tell(text('front_common.lbl_warning'), text('purchaseorder.lbl_less_than_received'));
      lines.change(line, { qty: Math.max(typed, least) });
    };
    const table = lines.table([
      lines.nameColumn(),
      {
        label: text('purchaseorder.lbl_poqty'),
        text: (line) => plain(line.qty),
        enter: enterQuantity,
        locked: quantity,
      },
      { ...lines.unitColumn('rate'), locked: unit },
      {
        ...price,
        hint: (line) =>
          options.showsLastPurchase?.() === false ? undefined : lines.lastPurchase(line, 'rate'),
      },
      ...Object.values(between),
      { ...total, enter: enterTotal },
    ]);
    return { ...table, typedByRow: true };
  }

  ofCharges(
    lines: DocumentLines<Line>,
    sums: () => LineListTotals,
    { locks }: TableOptions,
  ): LineTable<Line> {
    const heading = text('purchaseorder.lbl_poextracharge');
    const columns = [
      { ...lines.nameColumn(heading), locked: locks?.charge },
      ...Object.values(this.columns(lines, sums)),
    ];
    return { ...lines.table(columns, { heading, addLabel: text('extracharge.lbl7') }), typedByRow: true };
  }

  taxName(id: Id | null): string {
    return this.taxGroups[id ?? '']?.tax_name ?? 'Select Tax';
  }

  /** The group that the user chooses. An inactive one is offered only to the stored line that has it. */
  async chooseTax(line: Pick<Line, 'taxgroupunkid' | 'isNew'>, tap: Event): Promise<Id | undefined> {
    const items = Object.values(this.taxGroups).flatMap(
      ({ taxgroupunkid: id, tax_name = '', isactive = 1 }) => {
        if (isOn(isactive)) return { id, value: tax_name };
        return !line.isNew && sameId(id, line.taxgroupunkid) ? { id, value: inactiveName(tax_name) } : [];
      },
    );
    if (!items.length)
      return void this.failures.tell('No Records', 'It seems like you have not configured taxgroup!');
    const selected = { id: line.taxgroupunkid ?? '' };
    return (await unlessDismissed(this.modalCtrl.openDropdown({ items, selected, showSearchBar: true }, tap)))
      ?.id;
  }

  private columns(lines: DocumentLines<Line>, sums: () => LineListTotals) {
    const shown = pricedColumns();
    const footer = (field: keyof LineListTotals) => () => money(sums()[field]);
    const changed = (line: Line) => lines.change(line);
    const pickTax = async (line: Line, tap: Event) => {
      const taxgroupunkid = await this.chooseTax(line, tap);
      if (taxgroupunkid && !sameId(taxgroupunkid, line.taxgroupunkid)) lines.change(line, { taxgroupunkid });
    };
    return {
      price: {
        ...shown.price,
        footer: footer('totalBaseAmount'),
        enter: (line, rate) => lines.change(line, { rate }),
      },
      discount: {
        ...shown.discount,
        footer: footer('discount'),
        text: (line) => plain(line.discount.discountValue),
        enter: (line, discountValue) => lines.change(line, { discount: { ...line.discount, discountValue } }),
        sign: discountTypeSign((line) => line.discount, changed),
      },
      tax: {
        ...shown.tax,
        footer: footer('tax'),
        text: (line) => this.taxName(line.taxgroupunkid),
        pick: pickTax,
      },
      subtotal: { ...shown.subtotal, footer: footer('subtotal') },
      adjustment: {
        ...shown.adjustment,
        footer: footer('adjustment'),
        text: (line) => money(line.adjustment.adjustmentAmount),
        enter: (line, adjustmentAmount) =>
          lines.change(line, { adjustment: { ...line.adjustment, adjustmentAmount } }),
        sign: adjustmentSign((line) => line.adjustment, changed),
      },
      total: { ...shown.total, footer: footer('total') },
    } satisfies Record<string, Column<Line>>;
  }
}
