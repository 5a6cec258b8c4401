import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import type { ServerReply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text } from '../../core/texts/text.ts';
import { FreezeAction, ItemLookupService } from '../../services/item-lookup/item-lookup.service.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { frozenEntry, type ItemLookupRow, OWN } from './item-lookup.rules.ts';
import { MenuBrowser } from './menu-browser.ts';

export const UPDATE_STOCK = { title: 'Update Stock' };

/** The hub says no inside a successful reply. */
export function unlessWarned<R extends ServerReply & { resultValue?: { error?: string } }>(reply: R): R {
  if (reply.resultValue?.error === 'warning') throw new Refusal(reply.message ?? '', reply);
  return reply;
}

/** Freezes and releases items: one row on the own menu, or the ticked rows there and on the chosen portals. */
@Injectable()
export class Freezing {
  private readonly browser = inject(MenuBrowser);
  private readonly itemLookupService = inject(ItemLookupService);
  private readonly socketService = inject(SocketService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ITEMLOOKUP');
  private readonly common = new Common();

  async freezeItems(row?: ItemLookupRow): Promise<void> {
    const rows = row ? [row] : this.browser.selectedRows;
    const targets = row ? [OWN] : await this.askPortal('Freeze In');
    const reason = targets.includes(OWN) ? await this.askReason() : '';
    if (reason !== undefined) await this.updateItemStatus(rows, targets, FreezeAction.FREEZE, reason);
  }

  async releaseItems(row?: ItemLookupRow): Promise<void> {
    const rows = row ? [row] : this.browser.selectedRows;
    const question = {
      title: text('order.lbl_unfreezeitemtitle'),
      message: text('order.lbl_unfreezeitem'),
      primaryButton: text('order.lbl_unfreezebutton'),
    };
    if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return;
    await this.updateItemStatus(
      rows,
      row ? [OWN] : await this.askPortal('Unfreeze In'),
      FreezeAction.RELEASE,
      '',
    );
  }

  /** The own menu's name and the portals', in lower case; none when the user backs out. */
  private async askPortal(title: string): Promise<string[]> {
    if (!this.browser.authcode) return [OWN];
    const menus = await this.browser.allMenus();
    const names = new Set(menus.map((menu) => menu.foodportal_name.toLowerCase() || OWN));
    const data = [...names].map((value) => ({ id: value, value }));
    const picked = await unlessDismissed(this.modalCtrl.pickMany({ title, data }));
    return picked?.map(({ value }) => value) ?? [];
  }

  private askReason(): Promise<string | undefined> {
    const title = text('itemlookup.lbl_freezeresone');
    return this.zqAlert.askText({
      title,
      name: 'freezeReason',
      placeholder: title,
      cancel: text('common.lbl31'),
      button: text('itemlookup.lbl_freezebutton'),
      accepts: (typed) => typed || this.zqAlert.showNotification(text('itemlookup.lbl_enterfreezeresone')),
    });
  }

  /** The own menu and the portals don't wait for each other, and each tells of its own failure. */
  private async updateItemStatus(
    rows: ItemLookupRow[],
    targets: string[],
    action: FreezeAction,
    reason: string,
  ): Promise<void> {
    const portals = targets.filter((target) => target !== OWN);
    const parts = [
      ...(targets.includes(OWN) ? [() => this.updateOwn(rows, action, reason)] : []),
      ...(portals.length ? [() => this.updatePortals(rows, portals, action)] : []),
    ];
    const done = await Promise.all(parts.map((part) => this.failures.attempt(part, UPDATE_STOCK)));
    if (!done.includes(true)) return;
    await this.browser.initItemLookup();
    if (parts.length === 1) this.zqAlert.showSuccessMessage(UPDATE_STOCK.title, 'Stock update successfully.');
  }

  private async updateOwn(rows: ItemLookupRow[], status: FreezeAction, reason: string): Promise<boolean> {
    if (!this.internetService.isInternetConnected()) {
      this.zqAlert.showNoInternetMessage();
      return false;
    }
    const entries = rows.map((row) => frozenEntry(row, reason));
    const menutran = entries.map(({ menuunkid }) => menuunkid).join();
    const isFreeze = status === FreezeAction.FREEZE;
    await (isFreeze
      ? this.itemLookupService.freezeItems(menutran, reason)
      : this.itemLookupService.releaseItem(menutran));
    const items = isFreeze
      ? { FreezeUnFreezeItemsList: entries }
      : { unkid: entries.map(({ unkid }) => unkid).join() };
    this.socketService.emitEvent('itemFreezeUnfreeze', {
      ...items,
      outletunkid: this.common.getOutletID(),
      status,
    });
    return true;
  }

  private async updatePortals(
    rows: ItemLookupRow[],
    portals: string[],
    action: FreezeAction,
  ): Promise<boolean> {
    const items = rows.map((row) => ({
      item_name: row.product_name,
      pos_item_id: row.itemgroupunkid || row.productunkid,
    }));
    const item_in_stock = action === FreezeAction.FREEZE ? 0 : 1;
    const changes = portals.map((foodportalname) => ({ items, item_in_stock, foodportalname }) as const);
    unlessWarned(await this.itemLookupService.globalStockUpdate(changes, this.browser.authcode));
    return true;
  }
}
