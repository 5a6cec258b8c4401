import { inject } from '@angular/core';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import {
  isSameStock,
  readStandings,
  type BookTime,
  type Change,
  type Stock,
} from '../../services/inventory/engine/late-papers.ts';
import {
  computeCount,
  endOfDay,
  isOfOpeningStock,
  stockTypeName,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService, NEVER_BOUGHT } from '../../services/inventory/inventory-api.service.ts';
import { author, latestDay, workingDay } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { changeList, isSecond } from '../shared/inventory/count-questions.ts';
import type { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { findTime, readBooks } from './count-time.ts';

/** What the books hold of the items of a count. Made where `inject` works. */
export class CountBooks {
  private readonly editor: VoucherEditor<Line>;
  private readonly invApi = inject(InventoryApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');
  /** Counted since their book stock was read, each with the turn of its last count. */
  private readonly behind = new Map<Line, number>();
  private turns = 0;
  /** Their differences have changed without anybody's doing. */
  private readonly corrected = new Set<Line>();
  /** All that was booked of each item when it was counted here. */
  private readonly booked: Stock = new Map();

  constructor(editor: VoucherEditor<Line>) {
    this.editor = editor;
  }

  /** Shows a recalled count beside what the books of its time hold by now. */
  async refresh(): Promise<void> {
    const { header, live } = this.editor;
    const clock = { workingDay: workingDay(), latestDay: latestDay() };
    const read = (time: BookTime, ids: Id[]) => this.invApi.getStockAt(time, ids);
    for (const { line, then, sure } of await readStandings(header, live, read, clock)) {
      if (then === undefined || isSameStock(then, sure)) continue;
      computeCount(Object.assign(line, { bookstock: sure }));
      this.corrected.add(line);
    }
  }

  /** A few requests for all items; the answer gives each its last purchase and book stock. */
  async lookUp(ids: Id[], time: BookTime) {
    const purchases = byItem(await this.invApi.getLastPurchaseDetailMultiItem(ids));
    const { booked, fieldsOf } = await this.readBooks(time, ids);
    for (const [id, level] of booked) this.booked.set(id, level);
    return (id: Id) => {
      const row = purchases.get(String(id));
      const last = row && !sameId(row.lastpurchaseunit, 0) ? row : NEVER_BOUGHT;
      const { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno } = last;
      const purchase = { lastpurchasedate, lastpurchaseunit, voucherno };
      return { lastpurchaserate: numberOf(lastpurchaserate), ...purchase, ...fieldsOf(id) };
    };
  }

  /** Sets a new count beside what the books hold now: what has moved since the last one isn't missing. */
  count(line: Line, physicalstock: number): void {
    this.editor.lines.change(line, { physicalstock });
    this.behind.set(line, ++this.turns);
    // Without an answer the save asks again.
    if (this.internetService.isInternetConnected()) void this.catchUp().catch(this.failures.log);
  }

  /** Sets what was counted beside what the books held at that time. False stops the save. */
  async settle(): Promise<boolean> {
    await this.loader.during(() => this.catchUp());
    const { header, live, lines } = this.editor;
    const { booked, corrected } = this;
    for (const line of corrected) lines.change(line);
    corrected.clear();
    const counted = live.filter((line) => booked.has(String(line.itemmasterunkid)));
    if (!counted.length) return true;
    const found = await findTime(
      { time: header, lines: counted, booked, workingDay: workingDay() },
      {
        read: (time, ids) => this.loader.during(() => this.invApi.getStockAt(time, ids)),
        askWhetherBefore: (time, moved) => this.askWhetherBefore(time, moved),
      },
    );
    if (!found) return false;
    const { stockID, stockValue } = found.time;
    for (const line of counted) lines.change(line, found.fieldsOf(line));
    Object.assign(header, { stockID, stockValue });
    // The answer holds until one of them is counted again.
    booked.clear();
    return true;
  }

  /** Of all lines, as on another day or of another type. */
  async moveTo(time: BookTime): Promise<void> {
    const { live, lines } = this.editor;
    const factsOf = await this.lookUp(
      live.map((line) => line.itemmasterunkid),
      time,
    );
    this.behind.clear();
    // Who chooses the end of a day that is over has said when it was counted.
    const isSaid = !isOfOpeningStock(time) && time.filterdate < workingDay();
    const since = isSaid ? { tran_datetime: endOfDay(time.filterdate) } : {};
    for (const line of live) lines.change(line, { ...factsOf(line.itemmasterunkid), ...since });
    if (isSaid) this.booked.clear();
  }

  private askWhetherBefore(time: BookTime, moved: Change[]): Promise<boolean | undefined> {
    const shown = `<b>${stockTypeName(time)}, ${DateTimeUtil.formatedDate(time.filterdate)}</b><br>`;
    const isToEvening = isOfOpeningStock(time) && time.filterdate < workingDay();
    const list = changeList(moved, isToEvening ? 'physicalstock.lbl_that_evening' : 'physicalstock.lbl_now');
    const message = shown + text('physicalstock.lbl_moved') + list;
    const answers: [TextKey, TextKey] = [
      'physicalstock.lbl_counted_after',
      'physicalstock.lbl_counted_before',
    ];
    return isSecond(this.zqAlert, 'physicalstock.lbl_when_counted', message, answers);
  }

  private async catchUp(): Promise<void> {
    const { editor, behind } = this;
    const lines = editor.live.filter((line) => behind.has(line));
    if (!lines.length) return;
    const asked = new Map(lines.map((line) => [line, behind.get(line)]));
    const ids = lines.map((line) => line.itemmasterunkid);
    const { booked, fieldsOf } = await this.readBooks(editor.header, ids);
    for (const [line, turn] of asked) {
      // Counted again, or moved to another day: this answer is from before that.
      if (behind.get(line) !== turn) continue;
      behind.delete(line);
      const id = String(line.itemmasterunkid);
      this.booked.set(id, booked.get(id) ?? 0);
      editor.lines.change(line, fieldsOf(id));
    }
  }

  private readBooks(time: BookTime, ids: Id[]) {
    const clock = { now: new Date(), workingTime: author().now, latestDay: latestDay() };
    return readBooks(time, ids, (one) => this.invApi.getStockAt(one, ids), clock);
  }
}

const byItem = <Row extends { itemmasterunkid: Id }>(rows: Row[] | null) =>
  new Map(rows?.map((row) => [String(row.itemmasterunkid), row]));
