import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { ItemLookupService } from '../../services/item-lookup/item-lookup.service.ts';
import type { InStock } from '../../services/item-lookup/portal-stock.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { unlessWarned, UPDATE_STOCK } from './freezing.ts';
import { changedItem, isQuantity, type ItemLookupRow, portalState, stockSheet } from './item-lookup.rules.ts';
import { MenuBrowser } from './menu-browser.ts';

const SHEET = {
  excelSheetHeader: ['ItemName', 'Stock'],
  figure: 'Stock',
  asExported: 'StockOnHand',
  exportSheetName: 'MenuItemStock',
  url: 'itemlookup/import_validate',
};
const loadWizard = async () => (await import('../import-wizard/import-wizard.modal.ts')).ImportWizardModal;

/** Changes what is in stock on a portal, and how much the outlet has left of its products. */
@Injectable()
export class StockChanges {
  private readonly browser = inject(MenuBrowser);
  private readonly itemLookupService = inject(ItemLookupService);
  private readonly socketService = inject(SocketService);
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ITEMLOOKUP');
  private readonly common = new Common();

  /** On the shown portal: one row, or else the ticked ones. */
  async EditStock(state: InStock, row?: ItemLookupRow): Promise<void> {
    const rows = row ? [row] : this.browser.selectedRows;
    const obstacle = this.obstacleTo(rows, row);
    if (obstacle) return this.zqAlert.showWarningMessage('Update Item', obstacle);
    const reach = await unlessDismissed(this.askReach(row));
    if (!reach) return;

    const { selectedMenu, groupId, subGroupId, authcode } = this.browser;
    const items = rows.map((changed) => changedItem(changed, state, reach === 'button2'));
    const Menu = { items, menu_id: selectedMenu.menuunkid, category_id: groupId, subcategory_id: subGroupId };
    const portal = selectedMenu.foodportal_name.toLowerCase();
    const send = async () =>
      unlessWarned(await this.itemLookupService.EditStockOfItems(Menu, portal, authcode));
    const reply = await this.failures.attempt(send, UPDATE_STOCK);
    if (!reply) return;
    await this.browser.initItemLookup();
    this.zqAlert.showSuccessMessage(UPDATE_STOCK.title, escapeHtml(reply.message));
  }

  async UpdateMenuStock(row: ItemLookupRow): Promise<void> {
    const quantity = await this.zqAlert.askText({
      title: text('itemlookup.lbl_enterstock'),
      message: `${text('itemlookup.lbl_enterstockmsg')} <b>${escapeHtml(row.product_name)}</b>`,
      name: 'Stock',
      keyboard: 'decimal',
      placeholder: text('itemlookup.lbl_stock'),
      cancel: text('common.lbl31'),
      button: 'Save',
      accepts: (typed) => isQuantity(typed) || this.zqAlert.showNotification(text('itemlookup.lbl_stockval')),
    });
    if (quantity) await this.storeQuantities(row.productunkid, quantity);
  }

  async import(): Promise<void> {
    const sheet = await unlessDismissed(this.modalCtrl.openLargeModal(loadWizard(), SHEET));
    if (!sheet) return;
    if (sheet.data.some((row) => String(row['can_import']) === '0')) {
      return this.zqAlert.showWarningMessage(
        text('itemlookup.lbl_menustock'),
        text('itemlookup.lbl_validationmsg'),
      );
    }
    await this.storeQuantities(-1, 0, sheet.data);
  }

  export(): void {
    this.API.export(stockSheet(this.browser.rows), SHEET.exportSheetName);
  }

  /** Why the portal can't take a change of these rows now, as HTML. */
  private obstacleTo(rows: ItemLookupRow[], single?: ItemLookupRow): string | undefined {
    const states = rows.map(portalState);
    if (states.includes('inProcess')) {
      return single
        ? `Previous status is not reflected in swiggy portal please try after some time! <br/><br/> Updated time on swiggy : ${escapeHtml(single.portal?.last_update_time)}`
        : 'The previous status of any of the selected items is not yet reflected on swiggy portal so please try after some time!';
    }
    if (!states.includes('notListed')) return undefined;
    const portal = escapeHtml(this.browser.selectedMenu.foodportal_name);
    return `${single ? 'This item' : 'The any of the selected items'} is not available on ${portal} portal so first sync menu then update item stock!`;
  }

  /** "button2" for every place where the portal's menu has the item; empty for no. */
  private async askReach(row?: ItemLookupRow): Promise<string> {
    const message = text('itemlookup.lbl_Updatestock');
    if (Number(row?.portal?.count) > 1) {
      const [button1, button2] = ['Current Only', 'All occurrences in this menu'];
      const question = { ...UPDATE_STOCK, message, button1, button2 };
      const { action, data } = await this.zqAlert.askConfirmationOptions(question);
      return action ? data : '';
    }
    return (await this.zqAlert.confirm(message, UPDATE_STOCK.title)) ? 'button1' : '';
  }

  private async storeQuantities(
    productid: Numeric,
    stockvalue: Numeric,
    stockdata?: object[],
  ): Promise<void> {
    const outletunkid = this.common.getOutletID();
    const send = () => this.itemLookupService.updateItemStock(outletunkid, productid, stockvalue, stockdata);
    if (!(await this.failures.attempt(send, UPDATE_STOCK))) return;
    this.socketService.emitEvent('itemMenustock', { data: this.storage.read('APP_stockitem'), outletunkid });
    await this.browser.initItemLookup();
    this.zqAlert.showSuccessMessage(text('itemlookup.lbl_menustock'), text('itemlookup.lbl_updatestockmsg'));
  }
}
