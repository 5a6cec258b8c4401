import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply, ServerReply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import type { InventoryItem, InventoryUnit, MessageTemplate } from '../../core/records/master-data.ts';
import type * as Session from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { menuOf } from './front-data.ts';
import * as rules from './outlet.rules.ts';

/** Keeps what belongs to the session's outlet: its configuration, its menu and its inventory items. */
@Injectable({ providedIn: 'root' })
export class OutletStore {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly common = new Common();

  /** Stores the user's lists and finds the chosen pair in them; undefined when one of the two is missing. */
  storeLists(
    lists: Partial<Session.UsersOutlets>,
    outletId: Id,
    terminalId: Id,
  ): Session.TerminalConfig | undefined {
    const outlets = Array.isArray(lists.outlet) ? lists.outlet : [];
    const outlet = outlets.find((row) => sameId(row.outletunkid, outletId));
    const outletWise = this.storage.read('outletWisePeripheralEnable');
    const terminals = rules.terminalsOfMode(lists.terminal ?? [], outlet, outletWise);
    const terminal = terminals.find((row) => sameId(row.terminalunkid, terminalId));
    this.storage.addAll({
      APP_outlet: outlets,
      APP_all_outlet: lists.alloutlet,
      APP_terminal: terminals,
      APP_interface: lists.interface,
    });
    return outlet && terminal && rules.buildTerminalConfig(outlet, terminal);
  }

  async select(terminal: Session.TerminalConfig): Promise<void> {
    this.storage.addAll({
      activeOrderType: rules.activeOrderTypes(terminal.outletconfig),
      receiptType: rules.receiptTypes(terminal.outletconfig),
      ratePlan: rules.NO_RATE_PLAN_OVERRIDE,
      selectedTerminal: terminal,
    });
    void this.loadReceiptMessages(terminal.terminalunkid);
    await this.loadInventory();
  }

  /** Replaces menu, rate matrix and logo in the configuration database; a failed write is only logged. */
  async saveMenu(front: Session.FrontData): Promise<void> {
    const records = {
      APP_menuconfig: menuOf(front) ?? {},
      APP_ratematrix: front.ratematrix ?? {},
      APP_outletLogo: front.outletLogoInBase64 ?? '',
    };
    await Promise.all(
      Object.entries(records).map(([key, value]) =>
        this.databaseService.saveConfiguration(key, value).catch(this.log),
      ),
    );
  }

  async loadInventory(): Promise<boolean> {
    const reply = await this.forThisOutlet(
      this.API.doGet<{ items?: InventoryItem[]; units?: InventoryUnit[] } | undefined>({
        url: 'inv_item/getInventoryData',
        data: { userunkid: this.common.getUserID(), outletunkid: this.common.getOutletID() },
      }),
    );
    if (!isAccepted(reply, 200)) return false;
    const items = reply?.data?.items ?? [];
    const records = {
      INV_Products: items,
      INV_Intermediate_Products: items.filter((item) => item.item_type === 'INTERMEDIATE'),
      INV_Units: Array.isArray(reply?.data?.units) ? reply.data.units : [],
    };
    await this.databaseService.truncateInventory().catch(this.log);
    try {
      await Promise.all(
        Object.entries(records).map(([key, rows]) => this.databaseService.saveInventory(key, rows)),
      );
      return true;
    } catch (error) {
      this.log(error);
      throw false;
    }
  }

  /** The reply to a side request; undefined when it failed, or when the outlet has been left meanwhile. */
  async forThisOutlet<Data>(request: Reply<Data>): Promise<ServerReply<Data> | undefined> {
    const outletId = this.common.getOutletID();
    const reply = await request.catch(this.log);
    return outletId === this.common.getOutletID() ? reply : undefined;
  }

  readonly log = (error: unknown): undefined => void this.databaseService.logIt('ERROR', error, 'SESSION');

  private async loadReceiptMessages(terminalunkid: Id): Promise<void> {
    const request = { terminalunkid, companyunkid: this.common.getCompanyunkid() };
    const reply = await this.forThisOutlet(
      this.API.doPost<MessageTemplate[]>(tunnel('notificationsettings/getTerminalNotificationList', request)),
    );
    if (isAccepted(reply, 200)) this.storage.addAll({ notificationDetails: reply?.data });
  }
}
