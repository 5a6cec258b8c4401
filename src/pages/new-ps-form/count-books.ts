import { inject } from '@angular/core';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { VoucherHeader } from '../../services/inventory/engine/records.ts';
import type { PhysicalStockLine as Line } from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService, NEVER_BOUGHT } from '../../services/inventory/inventory-api.service.ts';
import { someNames } from '../../services/inventory/messages.ts';
import { outletId } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import type { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { CLOSING_STOCK, isOfOpeningStock } from '../shared/inventory/voucher-kinds.ts';

/** What the books hold of the items of a count. Made where `inject` works. */
export class CountBooks {
  private readonly editor: VoucherEditor<Line>;
  private readonly invApi = inject(InventoryApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  /** Counted since their book stock was read. */
  private readonly behind = new Set<Line>();
  /** By item: the closing stock at the time when it was counted here. */
  private readonly closing = new Map<string, number>();

  constructor(editor: VoucherEditor<Line>) {
    this.editor = editor;
  }

  /** A few requests for all items; the answer gives each its last purchase and book stock. */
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

  /**
   * A count is one of opening stock unless the user says otherwise, and many are made later in the day: what had left
   * the shelf by then would be booked out a second time. False stops the save.
   */
  async settle(): Promise<boolean> {
    await this.loader.during(() => this.catchUp());
    const { editor, closing } = this;
    const closingOf = (line: Line) => closing.get(String(line.itemmasterunkid)) ?? line.bookstock;
    const moved = editor.live.filter((line) => closingOf(line) !== line.bookstock);
    if (!isOfOpeningStock(editor.header) || !moved.length) return true;
    const question = `${text('physicalstock.lbl_moved')} <b>${someNames(moved.map((line) => line.name))}</b>`;
    const wasBefore = await unlessDismissed(this.zqAlert.confirm(question, undefined, { orNo: true }));
    if (wasBefore === false) {
      for (const line of moved) editor.lines.change(line, { bookstock: closingOf(line) });
      Object.assign(editor.header, { stockID: CLOSING_STOCK.id, stockValue: CLOSING_STOCK.value });
    }
    // The answer holds until one of them is counted again.
    if (wasBefore !== undefined) closing.clear();
    return wasBefore !== undefined;
  }

  private async catchUp(): Promise<void> {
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

  private async readStock(ids: Id[], header: VoucherHeader): Promise<(id: Id) => number> {
    const read = async (stockID?: string) => {
      const levels = byItem(await this.invApi.getStockDetail(header.filterdate, ids, outletId(), stockID));
      return (id: Id) => numberOf(levels.get(String(id))?.stock_on_hand);
    };
    const closing = read(CLOSING_STOCK.id);
    const own = isOfOpeningStock(header) ? read(header.stockID) : closing;
    const [closingOf, stockOf] = await Promise.all([closing, own]);
    for (const id of ids) this.closing.set(String(id), closingOf(id));
    return stockOf;
  }
}

const byItem = <Row extends { itemmasterunkid: Id }>(rows: Row[] | null) =>
  new Map(rows?.map((row) => [String(row.itemmasterunkid), row]));
