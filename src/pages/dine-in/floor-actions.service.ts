import { inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DineInService } from '../../services/dine-in/dine-in.service.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import { NewOrderService } from '../../shell/landing/new-order.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { TablePanel } from '../shared/table-panel/table-panel.ts';
import type { PanelRequest, PanelTab } from '../shared/table-panel/table-panel.types.ts';
import { FloorState } from './floor-state.service.ts';
import type { TableTile } from './floor.rules.ts';

/** Where a tap on a table leads: to a new order, to unsaved work, or to the panel and what that asks for. */
@Injectable()
export class FloorActions {
  private readonly floor = inject(FloorState);
  private readonly panel = inject(TablePanel);
  private readonly actions = inject(OrderActions);
  private readonly dineInService = inject(DineInService);
  private readonly newOrderService = inject(NewOrderService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly nav = inject(NavigatorService);
  private readonly zqAlert = inject(AlertService);
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('DINEIN');
  private readonly common = new Common();
  private selectedTable?: TableTile;
  private isBusy = false;

  constructor() {
    this.floor.loaded.pipe(takeUntilDestroyed()).subscribe(() => {
      const table = this.selectedTable;
      if (table) void this.panel.update(this.floor.cardsOf(table), this.floor.pendingOf(table));
    });
  }

  openTable(tapped: TableTile): Promise<void> {
    return this.oneAtATime(async () => {
      const table = await this.floor.upToDate(tapped);
      const unsaved = this.floor.unsavedOf(table).at(0);
      if (unsaved) return this.resume(unsaved);
      if (!this.canOpen()) return;
      return table.runningOrdersCount || table.pendingCount ? this.showPanel(table) : this.startOrder(table);
    });
  }

  openTableAction(table: TableTile, tab: PanelTab): Promise<void> {
    return this.oneAtATime(async () => (this.canOpen() ? this.showPanel(table, tab) : undefined));
  }

  openNewOrder(table: TableTile): Promise<void> {
    return this.oneAtATime(async () => this.startOrder(await this.floor.upToDate(table)));
  }

  /** The way to the order screen has moments without a dialog or a loader, in which a second tap would come through. */
  private async oneAtATime(work: () => Promise<void>): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    await work().finally(() => (this.isBusy = false));
  }

  private canOpen(): boolean {
    if (!this.actions.checkMenu()) return false;
    if (!AppPlatform.isWeb || this.internetService.isInternetConnected()) return true;
    this.zqAlert.showNoInternetMessage();
    return false;
  }

  private async showPanel(table: TableTile, tab?: PanelTab): Promise<void> {
    this.selectedTable = table;
    this.floor.noteTable(table.tableunkid);
    const request = await this.panel.open(
      'DINEIN',
      `Table - ${table.table_name}`,
      this.floor.cardsOf(table),
      this.floor.pendingOf(table),
      tab,
    );
    this.selectedTable = undefined;
    this.floor.noteTable('');
    if (request) await this.tableActionEvent(request, table);
  }

  private async tableActionEvent({ action, data }: PanelRequest, table: TableTile): Promise<void> {
    if (action === 'NEWORDER') await this.startOrder(table);
    // Nobody waits here: the next tap is taken at once, and waits for the orders itself.
    if (action === 'REFRESHORDERS') void this.floor.loadRunningOrders(true);
    if (action === 'RECALL') await this.redirectToOrderScreen(data);
    if (action !== 'SETTLE') return;
    if (this.common.hasPrivilege(Privilege.recallRunningOrder)) await this.redirectToOrderScreen(data, true);
    else if (await this.actions.settle(data)) void this.floor.initDineIn();
  }

  private async startOrder(table: TableTile): Promise<void> {
    const begun = this.floor.unsavedOf(table).find(({ guestdata }) => guestdata.isNewOrder);
    if (begun) return this.resume(begun);
    if (table.runningOrdersCount && !this.common.hasPrivilege(Privilege.orderOnBusyTable))
      return this.warn('dinein.lbl_nopermissiontoneworderonreservetable');
    if (!this.common.hasPrivilege(Privilege.newOrder)) return this.warn('dinein.lbl_nopermissiontoneworder');
    await this.show(
      await this.newOrderService.create(OrderTypeCode.DineIn, this.dineInService.headerFor(table)),
    );
  }

  private async resume(order: OrderRecord): Promise<void> {
    await this.show(await this.actions.resume(order));
  }

  private async redirectToOrderScreen(keys: OrderKeys, toSettle = false): Promise<void> {
    await this.show(await this.actions.recall(keys, { toSettle }), toSettle);
  }

  private async show(orderInfo: OrderRecord | undefined, openSettlement = false): Promise<void> {
    if (!orderInfo) return;
    this.storage.add('leftTable', orderInfo.guestdata.tableunkid);
    await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement, openFrom: 'DINEIN' });
  }

  private warn(reason: TextKey): void {
    this.failures.tell(text('front_common.lbl_warning'), text(reason));
  }
}
