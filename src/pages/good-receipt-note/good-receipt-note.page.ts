/*
 * Sets up the shared document register for goods receipts and starts it when the page opens.
 * FolioRegister turns the settings below into the register, DocumentRegisterComponent draws it,
 * and opening a form leads to the receipt form page.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Privilege } from '../../core/privileges.ts';
import { text } from '../../core/texts/text.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { FolioRegister } from '../shared/inventory/folio-register.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';

/** The register of goods receipts. */
@Component({
  selector: 'page-good-receipt-note',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class GoodReceiptNotePage implements OnInit {
  /**
   * Filters to start with, to be set before ngOnInit. Undefined when there are none to restore.
   */
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);

  /**
   * Only the finished register is kept. The type, the rights and the form page must all belong to
   * goods receipts, as they are what sets this page apart.
   */
  protected readonly register = new FolioRegister({
    type: InventoryFolioType.goodsReceipt,
    headerfor: 'goodReceiptNote',
    title: text('navigation.lbl_purchasegrn'),
    emptyText: text('goods_receipt_note.lbl_grn'),
    rights: {
      void: Privilege.voidGoodsReceipt,
      print: Privilege.printGoodsReceipt,
      edit: Privilege.editGoodsReceipt,
    },
    allVendors: text('common.lbl_select_vendor'),
    // An arrow function, so this.nav is looked up when a form is opened and the parameters pass on
    // unchanged.
    openForm: (params) => this.nav.setRoot('NewGrnFormPage', params),
  }).register;

  /**
   * Started here and not in the constructor, so filters assigned after creation still count.
   */
  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }
}
