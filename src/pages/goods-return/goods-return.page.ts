/*
 * Runs the shared document register with the settings for goods returns. The page itself holds no
 * list: it builds the register, passes it to DocumentRegisterComponent for display and starts it
 * with any filters it was given.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Privilege } from '../../core/privileges.ts';
import { text } from '../../core/texts/text.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { FolioRegister } from '../shared/inventory/folio-register.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';

/** The register of goods returns. */
@Component({
  selector: 'page-goods-return',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class GoodsReturnPage implements OnInit {
  /**
   * Read once, by ngOnInit; a value set later has no effect on the start.
   */
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);

  /**
   * Void, print and edit each depend on their own privilege for returns. When copying these
   * settings for another document, change type, rights and form page together.
   */
  protected readonly register = new FolioRegister({
    type: InventoryFolioType.goodsReturn,
    headerfor: 'goodsreturn',
    title: text('navigation.lbl_goodsreturn'),
    emptyText: text('common.lbl_goods_return'),
    rights: {
      void: Privilege.voidGoodsReturn,
      print: Privilege.printGoodsReturn,
      edit: Privilege.editGoodsReturn,
    },
    allVendors: text('report.lbl_select_vendor'),
    // Replaces the root page with the return form, handing over the register's parameters as they
    // come.
    openForm: (params) => this.nav.setRoot('NewGoodsReturnFormPage', params),
  }).register;

  /**
   * The register is not awaited, so the page is drawn while it starts.
   */
  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }
}
