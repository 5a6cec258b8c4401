/*
 * Decides whether a transfer may be written, and with which marks. The checks run one after
 * another: the minimum at this outlet, empty quantities and stock, the destination and its
 * maximum, and last whether the indent is complete. The first one that fails ends the run, so
 * later questions are not asked. A refusal comes back as undefined after a message or a declined
 * question, while a broken precondition or a cancelled question rejects.
 */
import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import type { StockVoucher, VoucherHeader, VoucherLine } from '../../services/inventory/engine/records.ts';
import { furtherLines, shortLines } from '../../services/inventory/engine/transfer.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { nameList } from '../../services/inventory/messages.ts';
import { outletId } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';

/** For the header of the copy that is sent; the form's own stays pending. */
export type TransferMarks = Partial<Pick<VoucherHeader, 'status' | 'updated' | 'is_issued_from_indent'>>;

const namesOf = (lines: VoucherLine[]) => lines.map((line) => line.name);

/** The checks and questions before a transfer is written. */
@Injectable({ providedIn: 'root' })
export class TransferChecksService {
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');

  /** Nothing when one of them stops the save. `stored` are a recalled transfer's lines as they came. */
  async pass(
    transfer: StockVoucher,
    stored: VoucherLine[],
    catalog: ItemCatalog,
    issuesIndent: boolean,
  ): Promise<TransferMarks | undefined> {
    const { to_outletunkid: id, to_outletname: name = '' } = transfer.voucher_detail;
    const lines = transfer.item_detail.filter(isLive);
    // Measured against the stored lines, so that goods which a recalled transfer has already sent
    // are not checked as if they left again.
    const further = furtherLines(lines, stored, catalog);
    const minimum = { kind: 'ST', limit: 'MIN', lines: further } as const;
    // Without further lines nothing more leaves this outlet, and the minimum is not looked at.
    if (further.length && !(await this.invItems.CheckMaxMinQtyOutlet(catalog, minimum))) return;
    if (!(await this.checkCanIssueZeroStock(lines, further, catalog))) return;

    const outlet = this.storage.read('APP_all_outlet')?.find((row) => sameId(row.outletunkid, id));
    // The destination must be among the stored outlets, and each line's unit must be known in the
    // catalogue. The steps below read the outlet's settings and the quantities, and could not go
    // on without them.
    if (!outlet || lines.some((line) => !catalog.unit(line.itemmasterunkid, line.unitunkid)))
      throw new Refusal('Opps somethig went wrong - NEW_ST-02');
    const { autoreceive, autocompleteindent } = outlet.outletconfiglist.other ?? {};
    // A transfer to the own outlet is not marked as received here, whatever the setting says.
    const isReceived = isOn(autoreceive) && !sameId(id, outletId());
    const maximum = { kind: 'ST', limit: 'MAX', lines, destination: { id, name } } as const;
    // The destination's maximum matters now just when the goods arrive with the save. Here all
    // live lines are passed and not the further ones alone.
    if (isReceived && !(await this.invItems.CheckMaxMinQtyOutlet(catalog, maximum))) return;

    // The order spares a question: without an indent nothing is asked, and an outlet that
    // completes indents by itself answers for the user.
    const completes = issuesIndent && (isOn(autocompleteindent) || (await this.isFullyIssued()));
    // An indent completed at an outlet that receives by itself gives is_issued_from_indent 1,
    // status RECEIVED and updated 1. Without automatic receipt, the spread of false adds no key,
    // and the header keeps its own status.
    return {
      is_issued_from_indent: completes ? 1 : 0,
      ...(isReceived && { status: 'RECEIVED', updated: 1 }),
    };
  }

  /** Stock that can't be read stops nothing. */
  private async checkCanIssueZeroStock(
    lines: VoucherLine[],
    further: VoucherLine[],
    catalog: ItemCatalog,
  ): Promise<boolean> {
    // Covers negative figures as well as zero. It comes before the stock is read, so a quantity of
    // 0 is refused without a request.
    const empty = lines.filter((line) => numberOf(line.quantity) <= 0);
    if (empty.length) return this.refuse(text('purchaseorder.lbl_Zerostock') + nameList(namesOf(empty)));
    const ids = lines.map((line) => line.itemmasterunkid);
    const read = () => this.invApi.getStockNow(ids);
    // A failed read is logged and leaves no levels. The list of short items is then empty and the
    // save goes on.
    const levels = await this.loader.during(read).catch(this.failures.log);
    // Stock is asked for all lines, but only the further ones are measured against it.
    const short = levels ? namesOf(shortLines(further, levels, catalog)) : [];
    if (!short.length) return true;
    // Short stock is a plain refusal for a user without this privilege. A user who has it gets a
    // question and may go on.
    if (!new Common().hasPrivilege(Privilege.transferShortStock))
      return this.refuse(
        `${text('purchaseorder.lbl_notenoughstock')}<br><b>${escapeHtml(short.join(', '))}</b>`,
      );
    const question = text('purchaseorder.lbl_notenoughstockconfirm') + nameList(short);
    return this.zqAlert.confirm(question, text('physicalstock.lblst'));
  }

  /** Yes and No both save; Cancel rejects with nothing. */
  private async isFullyIssued(): Promise<boolean> {
    const { action, data } = await this.zqAlert.askConfirmationOptions({
      title: text('front_common.lbl_mark_complete'),
      message: text('front_common.lbl_indet_fully_isuued'),
    });
    // Rejecting keeps Cancel apart from No: false would save the transfer and leave the indent
    // open, whereas this stops the save.
    if (!action) throw null;
    return data === 'button1';
  }

  /**
   * The return type is the literal false, so a check can show its message and end in one
   * statement. The message is not awaited.
   */
  private refuse(html: string): false {
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), html);
    return false;
  }
}
