/*
 * Writes a manufacture voucher through the shared `VoucherEditor`, which holds the header, the
 * lines and the catalog. Each item added is priced by a request for its ingredient rate, using the
 * rate method of the outlet and the day in the header. If no rate comes, the line falls back to
 * one fetched earlier or to the price it started with. The fetched rate stays on the line, so that
 * the price column can offer it again.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { roundTo } from '../../order/engine/amounts.ts';
import { createDefaultManufacture } from '../../services/inventory/engine/defaults.ts';
import type { StockVoucher } from '../../services/inventory/engine/records.ts';
import {
  computeProduction,
  newVoucherLine,
  type ManufactureLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf, PRICE_DIGITS } from '../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { warnOfOtherDays } from '../../services/inventory/messages.ts';
import { author, outletSettings } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { rateText, type Hint } from '../shared/inventory/grid.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { MANUFACTURE } from '../shared/inventory/voucher-kinds.ts';

/**
 * Has a name of its own because it is also the method used when the outlet's setting matches none
 * of the list.
 */
const LAST_PURCHASE = { id: 2, name: 'coststock.lbl_lastprate' } as const;
const RATE_METHODS = [
  { id: 1, name: 'coststock.lbl_configured' },
  LAST_PURCHASE,
  { id: 3, name: 'coststock.lbl_runningprate' },
  { id: 4, name: 'coststock.lbl_wacrate' },
  { id: 5, name: 'coststock.lbl_fiforate' },
  { id: 6, name: 'coststock.lbl_transaction' },
] as const;

/** Books intermediate items that were made here, at what their ingredients cost. */
@Component({
  selector: 'page-new-manufacture-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewManufactureFormPage implements OnInit {
  recalled?: StockVoucher;
  lastSelectedFilters?: RegisterFilters;

  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');
  /**
   * The setting is turned into a number before it is compared: '4' finds the entry with id 4,
   * while '9' or a missing setting finds none and gives `LAST_PURCHASE`.
   */
  private readonly method =
    RATE_METHODS.find(({ id }) => id === Number(outletSettings().useingredientrateinmfg)) ?? LAST_PURCHASE;
  /** The rate last fetched for an item, per its default unit: it stands in when the next request fails. */
  private readonly knownRates = new Map<Id, number | undefined>();

  private readonly editor = new VoucherEditor<Line>({
    kind: MANUFACTURE,
    blank: createDefaultManufacture(author()),
    // The choice is limited to intermediate items; others are not offered for production.
    offers: (item) => item.item_type === 'INTERMEDIATE',
    // Asynchronous, as each new line waits for its rate.
    build: (items) => this.linesFor(items),
    compute: computeProduction,
  });
  private readonly lines = this.editor.lines;

  protected readonly form = this.editor.form({
    headerfor: 'AddManufacturing',
    fields: [
      { ...this.editor.dateField, set: (day: string) => this.onDateChange(day) },
      { ...this.editor.remarkField, left: (byTap) => this.remarkLeft(byTap) },
    ],
    tables: [
      this.lines.table([
        this.lines.nameColumn(),
        this.editor.quantityColumn(),
        this.lines.unitColumn('price'),
        {
          ...voucherColumns().price,
          enter: (line, price) => this.lines.change(line, { price }),
          // Evaluated per line, so a line without a fetched rate simply has no hint.
          hint: (line) => this.fetchedRate(line),
        },
        { ...voucherColumns().amount, label: text('common_report.lbl21') },
      ]),
    ],
  });

  ngOnInit(): void {
    void this.editor.open(this.recalled, this.lastSelectedFilters);
    // A recalled voucher keeps its own day and time; only a new one gets the present, split at the
    // space into its two fields.
    if (this.recalled) return;
    const [filterdate, voucher_time] = author().now.split(' ');
    Object.assign(this.editor.header, { filterdate, voucher_time });
  }

  /**
   * The day is set before the recalculation. Items added afterwards are priced for the new day,
   * because `initTran` reads it from the header.
   */
  private onDateChange(day: string): void {
    this.editor.header.filterdate = day;
    this.editor.computeAll();
  }

  private remarkLeft(byTap: boolean): void {
    this.editor.computeAll();
    // Leaving the field by a tap skips the warning about other days.
    if (!byTap) warnOfOtherDays(this.zqAlert);
  }

  /**
   * Waits for each item in turn, so the requests don't overlap and the lines keep the order of the
   * items.
   */
  private async linesFor(items: InventoryItem[]): Promise<Line[]> {
    const lines: Line[] = [];
    for (const item of items) lines.push(await this.initTran(item));
    return lines;
  }

  private async initTran(item: InventoryItem): Promise<Line> {
    const { catalog, header } = this.editor;
    const id = item.itemmasterunkid;
    const line = newVoucherLine(item, catalog, author());
    // A failed request is logged and doesn't stop the item from being added; it goes on below as a
    // line without a rate.
    const rate = await this.invApi
      .getIngridientitemrate(id, this.method.id, header.filterdate)
      .catch(this.failures.log);
    // The line stays in the item's default unit here, which is why known rates are kept per that
    // unit. A known rate of 0 is used too, since only a missing one falls through to the line's
    // own price.
    if (!rate) return { ...line, price: this.knownRates.get(id) ?? line.price };
    const { Ratetotal, BaseUnit: unitunkid, Baseunitname: unit_name } = rate;
    // The rate arrives per base unit and is converted first: 0.02 per gram is remembered as 20 for
    // an item whose default unit is the kilogram.
    this.knownRates.set(id, catalog.convertPrice(id, Ratetotal, unitunkid, item.unitunkid));
    // Spreading `rate` keeps `Ratetotal`, `BaseUnit` and `Baseunitname` on the line for
    // `fetchedRate`. Price and unit come last, so that both speak of the base unit; one without
    // the other would misprice the line.
    return { ...line, ...rate, price: roundTo(numberOf(Ratetotal), PRICE_DIGITS), unitunkid, unit_name };
  }

  /** A tap takes the line back to the base unit, at the rate as it came. */
  private fetchedRate(line: Line): Hint | undefined {
    const { Ratetotal: price, BaseUnit: unitunkid, Baseunitname: unit_name } = line;
    // Lines that aren't new and lines priced by the fallback have nothing to offer.
    if (!line.isNew || price === undefined) return undefined;
    const shown = `${rateText(price)} / ${unit_name ?? ''}`;
    const details = [text(this.method.name), shown, text('goods_receipt_note.lbl1')];
    // Goes through `change`, so the line is computed again with price and unit set together.
    return { text: shown, details, apply: () => this.lines.change(line, { price, unitunkid, unit_name }) };
  }
}
