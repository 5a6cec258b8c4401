/*
 * Supplies a form with a check box and a column that share one state. Switching the box on, or a
 * call of `follow` after the lines changed, reads the stock of items not yet asked for; the column
 * then finds its text in `stock` by item. The owner has to call `follow` itself, as nothing here
 * watches the lines.
 */
import { inject } from '@angular/core';
import type { Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { Failures } from '../../../ui/failures.ts';
import type { FormField } from './form-definition.ts';
import type { Column } from './grid.ts';

interface Line {
  itemmasterunkid: Id;
}

/** A column with this outlet's stock, and the box that switches it on. Made where `inject` works. */
export class StockOnHand {
  readonly field: FormField = {
    type: 'check',
    label: text('common_report.lbl_addbookstaock'),
    hidden: () => !this.live().length,
    value: () => this.isOn,
    set: (isOn) => this.show(isOn),
  };
  readonly column: Column<Line> = {
    label: text('purchaseorder.lbl_stockonhand'),
    away: true,
    hidden: () => !this.isOn,
    mark: (line) => this.column.text(line),
    // Empty until the item's stock has been read, unlike '0'.
    text: (line) => this.stock.get(String(line.itemmasterunkid)) ?? '',
  };

  private readonly live: () => Line[];
  private readonly invApi = inject(InventoryApiService);
  private readonly failures = new Failures('INVENTORY');
  private readonly stock = new Map<string, string>();
  private readonly asked = new Set<string>();
  private isOn = false;

  constructor(live: () => Line[]) {
    this.live = live;
  }

  /** After a change of the lines: reads the stock of new items. The column goes with the last line. */
  async follow(): Promise<void> {
    const all = this.live().map((line) => String(line.itemmasterunkid));
    // Only ever switches off: a box that is off stays off when lines come.
    this.isOn &&= all.length > 0;
    const ids = all.filter((id) => !this.asked.has(id));
    if (!this.isOn || !ids.length) return;
    // Noted before the wait, so that a call in the meantime doesn't ask for the same items again.
    for (const id of ids) this.asked.add(id);
    const levels = await this.invApi.getStockNow(ids).catch(this.failures.log);
    if (!levels) return;
    // Items that the answer leaves out count as having none.
    for (const id of ids) this.stock.set(id, '0');
    for (const level of levels) this.stock.set(String(level.itemmasterunkid), level.stock);
  }

  private show(isOn: boolean): Promise<void> {
    this.isOn = isOn;
    // Switching on again reads every item anew.
    this.asked.clear();
    return this.follow();
  }
}
