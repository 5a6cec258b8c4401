import { inject } from '@angular/core';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import type { VoucherHeader } from '../../services/inventory/engine/records.ts';
import type { PhysicalStockLine as Line } from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService, NEVER_BOUGHT } from '../../services/inventory/inventory-api.service.ts';
import { outletId } from '../../services/inventory/setup.ts';
import { Failures } from '../../ui/failures.ts';
import type { VoucherEditor } from '../shared/inventory/voucher-editor.ts';

/** What the books hold of the items of a count. Made where `inject` works. */
export class CountBooks {
  private readonly editor: VoucherEditor<Line>;
  private readonly invApi = inject(InventoryApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('INVENTORY');
  /** Counted since their book stock was read. */
  private readonly behind = new Set<Line>();

  constructor(editor: VoucherEditor<Line>) {
    this.editor = editor;
  }

  /** Two requests for all items; the answer gives each its last purchase and book stock. */
  async lookUp(ids: Id[], header: VoucherHeader) {
    const purchases = byItem(await this.invApi.getLastPurchaseDetailMultiItem(ids));
    const stockOf = await this.readStock(ids, header);
    return (id: Id) => {
      const row = purchases.get(String(id));
      const last = row && !sameId(row.lastpurchaseunit, 0) ? row : NEVER_BOUGHT;
      const { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno } = last;
      return {
        lastpurchaserate: numberOf(lastpurchaserate),
        lastpurchasedate,
        lastpurchaseunit,
        voucherno,
        bookstock: stockOf(id),
      };
    };
  }

  /** Sets a new count beside what the books hold now: what has moved since the last one isn't missing. */
  count(line: Line, physicalstock: number): void {
    this.editor.lines.change(line, { physicalstock });
    this.behind.add(line);
    // Without an answer the save asks again.
    if (this.internetService.isInternetConnected()) void this.catchUp().catch(this.failures.log);
  }

  async catchUp(): Promise<void> {
    const { editor, behind } = this;
    const lines = editor.live.filter((line) => behind.has(line));
    if (!lines.length) return;
    const ids = lines.map((line) => line.itemmasterunkid);
    const stockOf = await this.readStock(ids, editor.header);
    for (const line of lines)
      if (behind.delete(line)) editor.lines.change(line, { bookstock: stockOf(line.itemmasterunkid) });
  }

  /** Of all lines, as on another day or of another type. */
  async moveTo(header: VoucherHeader): Promise<void> {
    const { live, lines } = this.editor;
    const factsOf = await this.lookUp(
      live.map((line) => line.itemmasterunkid),
      header,
    );
    this.behind.clear();
    for (const line of live) lines.change(line, factsOf(line.itemmasterunkid));
  }

  private async readStock(ids: Id[], { filterdate, stockID }: VoucherHeader): Promise<(id: Id) => number> {
    const levels = byItem(await this.invApi.getStockDetail(filterdate, ids, outletId(), stockID));
    return (id) => numberOf(levels.get(String(id))?.stock_on_hand);
  }
}

const byItem = <Row extends { itemmasterunkid: Id }>(rows: Row[] | null) =>
  new Map(rows?.map((row) => [String(row.itemmasterunkid), row]));
