import { inject, Injectable } from '@angular/core';
import { isActiveAt } from '../../core/availability.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import type { ActiveTime } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import type { ModifierLine, ProductFields } from '../engine/order-record.ts';
import type { ProductTile } from './item-records.ts';
import { exceedsStock, type StockedLine } from './line.rules.ts';

/** Whether products are on offer, frozen or in stock, and the questions that let a user order them anyway. */
@Injectable({ providedIn: 'root' })
export class ProductAvailability {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();

  /** A test for one walk over the menu: what is active now, or everything for a user who may order out of hours. */
  offeredNow(): (record: ActiveTime) => boolean {
    if (this.common.hasPrivilege(Privilege.orderInactiveItem)) return () => true;
    const time = DateTimeUtil.getOutletTime();
    return (record) => isActiveAt(record, time);
  }

  addMenuStock(product: Pick<ProductFields, 'productunkid' | 'menu_stock'>): void {
    const stock = this.common.getMenuStock(product.productunkid);
    if (stock !== undefined) product.menu_stock = stock;
  }

  /** Brings the freeze mark and the stock up to date. */
  refresh(product: ProductTile): void {
    const { freezeStatus, freezeReason } = this.common.checkIsItemFreeze(product);
    product.isfreeze = freezeStatus ? 1 : 0;
    product.freeze_reason = freezeReason;
    this.addMenuStock(product);
  }

  /** The same for thousands of products at once, of which few are frozen or counted. */
  refreshAll(products: readonly ProductTile[]): void {
    const frozen = this.storage.read('APP_freezeitem')?.map(({ unkid }) => unkid) ?? [];
    const counted = this.storage.read('APP_stockitem')?.map(({ productunkid }) => productunkid) ?? [];
    const listed = new Set([...frozen, ...counted].map(String));
    for (const product of products) {
      const mayChange =
        isOn(product.isfreeze) || isOn(product.isitemgroup) || listed.has(String(product.productunkid));
      if (mayChange) this.refresh(product);
    }
  }

  /** The names of those products of which the lines would take more than there is. */
  shortOfStock(
    products: readonly Pick<ProductFields, 'productunkid' | 'product_name'>[],
    lines: readonly StockedLine[],
  ): string[] {
    return products
      .filter(({ productunkid: id }) => exceedsStock(id, this.common.getMenuStock(id), lines))
      .map(({ product_name }) => product_name);
  }

  /** The names of the frozen parts of a set menu, each with its reason. */
  frozenAmong(parts: readonly ModifierLine[]): string[] {
    return parts.flatMap((part) => {
      const { freezeStatus, freezeReason } = this.common.checkIsItemFreeze({
        productunkid: part.productunkid,
      });
      if (!freezeStatus) return [];
      return freezeReason ? `${part.product_name} (${freezeReason})` : part.product_name;
    });
  }

  confirmFrozen(reason: string | null | undefined): Promise<boolean> {
    const message = `${text('order.lbl_itemfroze')} <b>${escapeHtml(reason)}</b>`;
    return this.confirmOrRefuse(Privilege.orderFrozenItem, 'Frozen', message);
  }

  confirmOutOfStock(productNames: readonly string[]): Promise<boolean> {
    const title = text('itemlookup.lbl_menuoutofstock');
    const message = `<b>${escapeHtml(productNames.join(', '))}</b> ${title}`;
    return this.confirmOrRefuse(Privilege.orderOutOfStock, title, message);
  }

  /** Anybody may answer this one with yes. */
  confirmInactive(message: string): Promise<boolean> {
    return this.confirm('Inactive', message);
  }

  tellLineIsFull(): void {
    void this.zqAlert.showAlertMessage(text('item.lbl_maxQty'), text('item.lbl_maxItemQtyValid'));
  }

  private confirmOrRefuse(right: Privilege, title: string, message: string): Promise<boolean> {
    if (this.common.hasPrivilege(right))
      return this.confirm(title, `${message}<br />${text('order.lbl_order_anyway')}`);
    void this.zqAlert.showAlertMessage(title, message);
    return Promise.resolve(false);
  }

  private async confirm(title: string, message: string): Promise<boolean> {
    return !!(await unlessDismissed(this.zqAlert.confirm(message, title)));
  }
}
