import { inject } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { IndentRecord } from '../../services/inventory/engine/indent.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { nameList } from '../../services/inventory/messages.ts';
import { workingDay } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { voucherRows, writtenOn } from '../shared/inventory/document-lists.ts';
import type { RegisterRow } from '../shared/inventory/register-definition.ts';
import { TRANSFER } from '../shared/inventory/voucher-kinds.ts';

/**
 * The indent that a transfer issues. Its lock can be taken over, and an indent that is issued in part stays approved:
 * only the transfers tell that its goods have left already. Made where `inject` works.
 */
export class IssuedIndent {
  private readonly indent: () => IndentRecord | undefined;
  private readonly indentService = inject(IndentService);
  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly list = voucherRows(TRANSFER);
  private earlier: RegisterRow[] = [];

  /** Without an indent there is nothing to watch. */
  constructor(indent: () => IndentRecord | undefined) {
    this.indent = indent;
  }

  async open(): Promise<void> {
    if (this.indent()) this.earlier = (await this.transfers().catch(this.failures.log)) ?? [];
  }

  /** Whether to go on with the save. */
  async isDue(): Promise<boolean> {
    const id = this.indent()?.indent_detail.indentunkid;
    if (!id) return true;
    const { indent_detail } = await this.loader.during(() => this.indentService.getIndentDetail(id));
    if (indent_detail.status !== 'APPROVED') throw new Refusal(text('inventoryitem.lbl_changed_elsewhere'));
    const since = await this.loader.during(() => this.issuedSince(id));
    return (
      !since.length || this.zqAlert.confirm(text('inventoryitem.lbl_issued_meanwhile') + nameList(since))
    );
  }

  /** The numbers of the transfers. */
  private async issuedSince(indentId: Id): Promise<string[]> {
    const isNew = ({ id }: RegisterRow) => !this.earlier.some((row) => sameId(row.id, id));
    const rows = (await this.transfers()).filter(isNew);
    const records = await Promise.all(rows.map((row) => this.invApi.getVoucherRecord(row.id)));
    return records
      .map(({ voucher_detail }) => voucher_detail)
      .filter(({ indentunkid }) => sameId(indentunkid ?? '', indentId))
      .map(({ voucher_no }) => voucher_no);
  }

  /** Today's, to the outlet that asked. */
  private transfers(): Promise<RegisterRow[]> {
    const party = { id: this.indent()?.indent_detail.outletunkid ?? '', value: '' };
    return this.list(writtenOn(workingDay(), party));
  }
}
