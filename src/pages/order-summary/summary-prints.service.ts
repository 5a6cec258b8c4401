import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { PrintService } from '../../print/print.service.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import { loadPage } from '../../shell/pages.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';

/** An order's receipt on paper or as a file. Loaded when first used, since it brings the printing along. */
@Injectable({ providedIn: 'root' })
export class SummaryPrints {
  private readonly storage = inject(StorageService);
  private readonly orderActions = inject(OrderActions);
  private readonly printService = inject(PrintService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ORDERSUMMARY');

  /** True when the usual receipt was asked for. A company with a bill of its own gets the choice at `tap`. */
  async printReceipt(keys: OrderKeys, tap: Event): Promise<boolean> {
    if (!isOn(this.storage.read('allow_custom_receipt'))) return this.orderActions.print(keys);
    const orderObj = await this.orderActions.readBill(keys);
    if (!orderObj) return false;
    const choice = this.modalCtrl.createPopover(
      loadPage('CustomReceiptComponent'),
      tap,
      { orderObj },
      'custom-receipt-popup',
    );
    return (await unlessDismissed(choice))?.operation === 'receipt';
  }

  async generatePdf(keys: OrderKeys): Promise<false> {
    const order = await this.orderActions.readBill(keys);
    if (!order) return false;
    // Asked first, so that no manager is fetched in vain.
    if (!this.printService.generatePdf(order)) {
      return this.failures.refusal(
        text('front_common.lbl_warning'),
        text('common.lbl_pdf_configuration_warning'),
      );
    }
    const orderdata = await this.printService.printingWrapper('generatePdf', order);
    if (!orderdata) return false;
    const params = { orderdata, ordername: order.guestdata.display_order_no };
    await unlessDismissed(
      this.modalCtrl.openDefaultModal(loadPage('DownloadPdfComponent'), params, 'download-pdf-modal'),
    );
    return false;
  }
}
