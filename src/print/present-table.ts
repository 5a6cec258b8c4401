import { DestroyRef, inject, Injectable } from '@angular/core';
import { DatabaseService } from '../core/database/database.service.ts';
import { EventBus } from '../core/event-bus.ts';
import { NetworkStatusService } from '../core/network/network-status.service.ts';
import { OrderApiService } from '../order/api/order-api.service.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { isSameOrder } from '../order/engine/stored-ids.ts';
import { AppPlatform } from '../platform/app-platform.ts';
import { Failures } from '../ui/failures.ts';
import { type JournalEntry, PrintJournal } from './print-journal.ts';

/** Guests may have moved since a print was kept: it goes, and is listed, with the table where they sit by now. */
@Injectable({ providedIn: 'root' })
export class PresentTable {
  private readonly databaseService = inject(DatabaseService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly journal = inject(PrintJournal);
  private readonly events = inject(EventBus);
  private readonly life = inject(DestroyRef);
  private readonly log = new Failures('PRINTING').log;

  /** Calls `changed` when what is kept has been given another table. */
  onMove(changed: () => void): void {
    const follow = async () => {
      let hasMoved = false;
      for (const left of this.journal.leftOver) {
        const entry = await this.follow(left);
        // Meanwhile it may have been answered.
        if (entry === left || !this.journal.leftOver.some(({ mark }) => mark === left.mark)) continue;
        this.journal.keep(entry);
        hasMoved = true;
      }
      if (hasMoved) changed();
    };
    for (const topic of ['app:databaseOperation', 'order:stored'] as const)
      this.events.subscribe(topic, follow, this.life);
  }

  async follow(entry: JournalEntry): Promise<JournalEntry> {
    const job = entry.job!;
    const { guestdata } = job.printData;
    const order = await this.presentCopy(job.printData).catch(this.log);
    if (!order || order.guestdata.tableunkid === guestdata.tableunkid) return entry;
    const { tableunkid, table_name } = order.guestdata;
    const printData = { ...job.printData, guestdata: { ...guestdata, tableunkid, table_name } };
    return { ...entry, job: { ...job, printData } };
  }

  private async presentCopy(order: OrderRecord): Promise<OrderRecord | undefined> {
    const { guestunkid, foliounkid } = order.guestdata;
    if (!AppPlatform.isWeb)
      return (await this.databaseService.recallOrder(guestunkid)).find((copy) => isSameOrder(order, copy));
    return foliounkid && this.internetService.online
      ? this.orderApiService.getOrderData(foliounkid)
      : undefined;
  }
}
