import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { isHeld, toldUnits, unheardOf } from '../engine/kitchen.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { isSamePart } from '../engine/stored-ids.ts';
import { OrderPrinter } from '../ports.ts';

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** By their ids, how many of guests' dishes this terminal knows to have been sent to the kitchen. */
    toldGuestDishes: Record<string, number>;
  }
}

const REMEMBERED = 1000;

/**
 * Where no terminal confirms what guests order by phone, nobody may have told the kitchen of their dishes. The first terminal
 * that stores anything of such an order does. Marked as a reprint, since the back office may have, or another terminal: the
 * order doesn't say.
 */
@Injectable({ providedIn: 'root' })
export class GuestDishes {
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly storage = inject(StorageService);
  private readonly common = new Common();

  /** `sent` brings news of its own, which its tickets tell. What is no longer in `stored`, nobody wants. */
  tellKitchen(sent: OrderRecord, stored = sent): void {
    const isGuests = isOn(sent.guestdata.contactless?.iscontactless);
    if (!isGuests || isOn(this.common.getOutletConfig('other')?.orderconfirmusingterminal)) return;
    const told = { ...this.storage.read('toldGuestDishes') };
    // He has begun the order. Whoever else has added to it did so at a terminal, which has printed that.
    const guest = sent.orderdata[0]?.userunkid;
    const kept = stored.orderdata.filter((line) => isLive(line) && !isHeld(line));
    const dishes = kept.flatMap((line): OrderItemLine[] => {
      const own = sent.orderdata.find((other) => isSamePart(other, line));
      // Without an id it is new, and so are the dishes of a split: the kitchen knows them from before.
      if (!own?.foliodetailunkid || !sameId(own.userunkid, guest)) return [];
      return [{ ...own, quantity: toldUnits(own) }];
    });
    const heard = dishes.map(({ foliodetailunkid: id = '', quantity }) => {
      return [id, Math.min(told[id] ?? 0, quantity)] as const;
    });
    const untold = unheardOf(dishes, Object.fromEntries(heard));
    for (const line of kept)
      if (line.foliodetailunkid && sent.orderdata.some((own) => isSamePart(own, line)))
        told[line.foliodetailunkid] = line.quantity;
    if (untold.length) this.orderPrinter.printKot(structuredClone({ ...stored, orderdata: untold }), true);
    // Last, since a full store throws.
    this.storage.add('toldGuestDishes', Object.fromEntries(Object.entries(told).slice(-REMEMBERED)));
  }
}
