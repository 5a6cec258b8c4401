/*
 * Turns a document's id into a report request and hands the reply to the viewer window. The public
 * print methods differ only in the endpoint, the ids they send and the template they look up; all
 * of them end in `print`. That method checks the template, posts through `InventoryClient` while
 * the loader runs, lets an optional step amend the reply, and passes it to `showPrintOnNextTab`,
 * which also takes a reply from elsewhere.
 */
import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { isEmpty, type Id, type Numeric } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ViewerWindow } from '../../ui/viewer-window.ts';
import { InventoryFolioType as Type } from './engine/records.ts';
import { InventoryClient } from './inventory-client.ts';
import { templateOf } from './setup.ts';

/** What the back office's report engine needs to draw a document; passed on as it comes. */
export interface VoucherPrintReply {
  data: { data?: { foliotypeunkid?: Numeric; VoucherType?: string }[] };
  mrt: unknown;
}

/**
 * Keyed by the `kind` that callers pass. `template` has to be a `TemplateKind`, as `templateOf`
 * builds the setting's name from it: 'stocktransfer' gives 'st' and so reads `st_templateunkid`.
 */
const VOUCHERS = {
  manufacturing: { template: 'manufac', type: Type.manufacture },
  physicalstock: { template: 'physic', type: Type.physicalStock },
  stockadjustment: { template: 'stock', type: Type.stockAdjustment },
  stocktransfer: { template: 'st', type: Type.stockTransfer },
} as const;

const ADJUSTMENT_NAMES: Partial<Record<string, TextKey>> = {
  [Type.wastage]: 'common_report.lbl_wastageadj',
  [Type.consumption]: 'common_report.lbl_consumption',
};

/** Opens a document in the back office's report viewer. No operation fails: each tells what went wrong. */
@Injectable({ providedIn: 'root' })
export class InventoryPrintService {
  private readonly client = inject(InventoryClient);
  private readonly loader = inject(LoaderService);
  private readonly viewerWindow = inject(ViewerWindow);
  private readonly failures = new Failures('INVENTORY');

  printPoVoucher(purchaseorderunkid: Id): Promise<void> {
    return this.print('inv_purchaseorder/print_data', {
      purchaseorderunkid,
      templateunkid: templateOf('po'),
    });
  }

  printGRN_GR(foliounkid: Id, foliotypeunkid: InventoryFolio): Promise<void> {
    const templateunkid = templateOf(foliotypeunkid === Type.goodsReceipt ? 'grn' : 'gr');
    return this.print('folio/print_data', { foliounkid, templateunkid, foliotypeunkid });
  }

  /**
   * Only stock adjustments have their rows renamed before they are shown; the other kinds go to
   * the viewer as they came.
   */
  printVoucherMaster(voucherunkid: Id, kind: keyof typeof VOUCHERS): Promise<void> {
    const { template, type } = VOUCHERS[kind];
    const request = { voucherunkid, templateunkid: templateOf(template), foliotypeunkid: type };
    return this.print(
      'inv_voucher/print_data',
      request,
      kind === 'stockadjustment' ? nameAdjustments : undefined,
    );
  }

  printIndent(indentunkid: Id): Promise<void> {
    return this.print('inv_indent/print_data', { indentunkid, templateunkid: templateOf('in') });
  }

  printMarketList(marketlistunkid: Id): Promise<void> {
    return this.print('inv_marketlist/print_data', { marketlistunkid, templateunkid: templateOf('market') });
  }

  /**
   * The template comes from the caller here, not from the outlet's settings, but an empty one is
   * stopped in `print` all the same.
   */
  printPaymentReceipt(foliodetailunkid: Id, templateunkid: Id): Promise<void> {
    return this.print('cashiering/print_data', { foliodetailunkid, templateunkid });
  }

  showPrintOnNextTab({ data, mrt }: VoucherPrintReply): void {
    const fields = { jsondataForm: JSON.stringify(data), mrt: JSON.stringify(mrt) };
    void this.viewerWindow.show(fields);
  }

  private async print(
    url: string,
    request: Record<string, Id>,
    amend?: (reply: VoucherPrintReply) => void,
  ): Promise<void> {
    // `templateOf` gives an empty id when the outlet has set no template, so this ends before a
    // request is sent.
    if (isEmpty(request['templateunkid'])) {
      return this.failures.tell(
        text('front_common.lbl_warning'),
        text('front_common.lbl_vouchernotconfigured'),
      );
    }
    try {
      // `post` and not `ask`, which would return `data` alone: `mrt` sits beside it in the reply.
      const read = () => this.client.post<VoucherPrintReply['data'], VoucherPrintReply>(url, request);
      const reply = await this.loader.during(read);
      // Has to come before the viewer, which gets the reply as JSON text; a later change to the
      // rows wouldn't reach it.
      amend?.(reply);
      this.showPrintOnNextTab(reply);
    } catch (failure) {
      if (failure instanceof Refusal) this.failures.log(failure);
      else this.failures.report(failure, { fallback: text('front_common.lbl_opsomethingwrong') });
    }
  }
}

export type InventoryFolio = typeof Type.goodsReceipt | typeof Type.goodsReturn;

/**
 * Changes the rows in place. A wastage row gets the wastage label, a consumption row its own, and
 * any other type the general adjustment label; a reply without rows is left alone.
 */
function nameAdjustments({ data }: VoucherPrintReply): void {
  for (const row of data.data ?? []) {
    row.VoucherType = text(ADJUSTMENT_NAMES[String(row.foliotypeunkid)] ?? 'common_report.lbl_adjustment');
  }
}
