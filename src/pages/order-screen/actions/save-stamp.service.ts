import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { dateTimeText } from '../../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { cutOffNote } from '../../../core/sync/push-notes.ts';
import { orderParams } from '../../../order/order-arithmetic.ts';
import { bringToDay } from '../../../order/roads/day-close.rules.ts';
import { Failures } from '../../../ui/failures.ts';
import { hasChanged, isNew } from '../open-orders/open-orders.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { CancelCheck } from './cancel-check.service.ts';

/** Of the header's `updated`. */
const ONLY_PARTS_CHANGED = 2;

/** Marks an order for its next attempt to be saved: key, number, times, and what is known of the attempts before. */
@Injectable({ providedIn: 'root' })
export class SaveStamp {
  private readonly databaseService = inject(DatabaseService);
  private readonly cancelCheck = inject(CancelCheck);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly common = new Common();

  async stamp(entry: UnsavedOrderEntry): Promise<void> {
    const header = entry.modified.guestdata;
    // An earlier attempt may have arrived: its answer was lost, or a crash cut it off.
    if (entry.attempted)
      entry.modified.pushed = cutOffNote(entry.attempted, entry.modified.pushed, entry.attemptedHeader);
    if (hasChanged(entry)) {
      header.updated_at = DateTimeUtil.getUTCDateTimeString();
      header.modified_datetime = dateTimeText(new Date());
      header.modifiedby = this.common.getUserID() ?? '';
      if (!isNew(entry.modified) && !header.updated) header.updated = ONLY_PARTS_CHANGED;
    }
    this.cancelCheck.reportTakenOff(entry.modified);
    bringToDay(header, DateTimeUtil.getWorkingDateTimeString());
    if (isNew(entry.modified) && !header.sendForSync) {
      const first = orderParams.getTimingAndNumberForNewOrder();
      Object.assign(header, first, { guestunkid: await this.freeKey(first.guestunkid), sendForSync: true });
      Object.assign(entry.original.guestdata, { guestunkid: header.guestunkid, hash_code: header.hash_code });
    }
    entry.modified.draft ??= this.common.getHashCode();
    entry.attempted = structuredClone(entry.modified.orderdata);
    entry.attemptedHeader = structuredClone(header);
  }

  /** Keys are seconds of the clock, and the device holds other terminals' orders too. */
  private async freeKey(key: string): Promise<string> {
    const holders = await this.databaseService.recallOrder(key).catch(this.failures.log);
    return holders?.length ? this.freeKey(Common.getNewGuestUnkId()) : key;
  }
}
