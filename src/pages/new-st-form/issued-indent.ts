/*
 * Looks for transfers that already carry goods of the indent now being issued. On opening, it
 * reads the transfers of the past days and shows what has gone out. Before the save, it checks the
 * indent's status afresh and looks for transfers that have come up since. Both steps share the
 * rows found on opening: what was in them is not asked about a second time.
 */
import { inject } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { dayAfter, daysFrom } from '../../services/inventory/engine/days.ts';
import type { IndentHeader, IndentRecord } from '../../services/inventory/engine/indent.ts';
import type { StockVoucher } from '../../services/inventory/engine/records.ts';
import { isLive } from '../../services/inventory/engine/values.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { nameList } from '../../services/inventory/messages.ts';
import { workingDay } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { voucherRows, writtenOn } from '../shared/inventory/document-lists.ts';
import { quantity } from '../shared/inventory/grid.ts';
import type { RegisterRow } from '../shared/inventory/register-definition.ts';
import { TRANSFER } from '../shared/inventory/voucher-kinds.ts';

/**
 * Caps the number of past days read, since every day costs a request of its own.
 */
const DAYS_BACK = 31;

/**
 * The indent that a transfer issues. Its lock can be taken over, and an indent that is issued in part stays approved:
 * only the transfers tell that its goods have left already. Made where `inject` works.
 */
export class IssuedIndent {
  /**
   * A function and not the record itself, because the page is handed its indent after this object
   * has been made.
   */
  private readonly indent: () => IndentRecord | undefined;
  private readonly indentService = inject(IndentService);
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly list = voucherRows(TRANSFER);
  /**
   * The transfers seen on opening, whether they issue this indent or not. It stays empty when they
   * could not be read, and then today's transfers count as new at the save.
   */
  private earlier: RegisterRow[] = [];

  /** Without an indent there is nothing to watch. */
  constructor(indent: () => IndentRecord | undefined) {
    this.indent = indent;
  }

  /** What can't be read stops nothing. */
  async open(): Promise<void> {
    const header = this.indent()?.indent_detail;
    // A failure is logged and goes no further, so the form opens even without this look back.
    if (header) await this.lookBack(header).catch(this.failures.log);
  }

  /** Tells what has been issued already: the form proposes all that was authorised. */
  private async lookBack({ indentunkid, voucher_date, filterdate }: IndentHeader): Promise<void> {
    const today = workingDay();
    // Cuts the time off, leaving a plain day that can be compared as text.
    const written = (voucher_date ?? filterdate).slice(0, 10);
    // Sorted as text, the later of the two days comes second, and that one is taken. For an indent
    // written 5 days ago the search starts 5 days back; for one written 90 days ago it starts 31
    // days back.
    const [, first] = [written, dayAfter(today, -DAYS_BACK)].sort();
    const earlier = daysFrom(first, dayAfter(today, -1)).map((day) => this.transfers(day));
    // Today is asked for apart from the range, which ends yesterday. So today's transfers are read
    // even when the indent was written today.
    this.earlier = (await Promise.all([...earlier, this.transfers(today)])).flat();
    const issued = await this.issuing(this.earlier, indentunkid);
    if (!issued.length) return;
    // Has to finish before the texts below are put together, as they read the names of the lines.
    await this.invItems.nameLines(issued.flatMap(({ item_detail }) => item_detail));
    const shown = issued.map(({ voucher_detail, item_detail }) => {
      const goods = item_detail.filter(isLive).map((line) => `${line.name} ${quantity(line.quantity, line)}`);
      return `${voucher_detail.voucher_no}: ${goods.join(', ')}`;
    });
    // Not awaited, so opening the form does not wait until the message is closed.
    void this.zqAlert.showAlertMessage(text('inventoryitem.lbl_issued_already'), nameList(shown));
  }

  /** Whether to go on with the save. */
  async isDue(): Promise<boolean> {
    const id = this.indent()?.indent_detail.indentunkid;
    if (!id) return true;
    // Reads the indent anew: the copy on the form may be hours old, and someone else may have
    // closed the indent since.
    const { indent_detail } = await this.loader.during(() => this.indentService.getIndentDetail(id));
    // Throws instead of answering false, so the user is told why the save stops. This comes before
    // the question below, which makes sense just for an indent that can still be issued.
    if (indent_detail.status !== 'APPROVED') throw new Refusal(text('inventoryitem.lbl_changed_elsewhere'));
    const since = await this.loader.during(() => this.issuedSince(id));
    return (
      !since.length || this.zqAlert.confirm(text('inventoryitem.lbl_issued_meanwhile') + nameList(since))
    );
  }

  /** The numbers of the transfers. */
  private async issuedSince(indentId: Id): Promise<string[]> {
    // Compares by id with the rows seen on opening. If those held transfers 7 and 8 and today's
    // list now has 7, 8 and 9, only 9 is read in full and checked.
    const isNew = ({ id }: RegisterRow) => !this.earlier.some((row) => sameId(row.id, id));
    const issued = await this.issuing((await this.transfers(workingDay())).filter(isNew), indentId);
    return issued.map(({ voucher_detail }) => voucher_detail.voucher_no);
  }

  private async issuing(rows: RegisterRow[], indentId: Id): Promise<StockVoucher[]> {
    // The link to the indent is taken from the full voucher, so each row costs one request, all
    // sent at once. Filtering the rows first keeps that number down.
    const records = await Promise.all(rows.map((row) => this.invApi.getVoucherRecord(row.id)));
    return records.filter(({ voucher_detail }) => sameId(voucher_detail.indentunkid ?? '', indentId));
  }

  /** Of a day, to the outlet that asked. */
  private transfers(day: string): Promise<RegisterRow[]> {
    const party = { id: this.indent()?.indent_detail.outletunkid ?? '', value: '' };
    return this.list(writtenOn(day, party));
  }
}
