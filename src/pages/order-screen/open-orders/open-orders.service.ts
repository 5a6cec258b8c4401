import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { markOf, type OrderMark } from '../../../order/engine/stored-ids.ts';
import { THIS_TAB } from '../../../core/this-tab.ts';
import {
  isInOtherTab,
  signedInOwner,
  storedUnsavedOrders,
} from '../../../services/order-actions/unsaved-orders.ts';
import { Failures } from '../../../ui/failures.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import {
  hasChanged,
  holdsWork,
  isEntryOf,
  isNew,
  labelNumber,
  NEW_ORDER_LABEL,
} from './open-orders.rules.ts';

/** The orders that one order screen has open, each with its baseline, and their copy in the record store. */
@Injectable()
export class OpenOrders {
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly common = new Common();
  private readonly owner = signedInOwner();
  private newOrdersCount = 0;

  /** The type for which the screen was opened; a conversion to no charge doesn't change it. */
  orderType = 0;
  current!: UnsavedOrderEntry;
  /** The orders that were left unsaved, the most recently left last. One that was taken up again keeps its place. */
  unsaved: UnsavedOrderEntry[] = [];

  constructor() {
    // On the baseline too, so that a print leaves the order unchanged.
    inject(EventBus).subscribe(
      'print:billCounted',
      ({ counter, count, ...mark }) => {
        const entry = this.all.find((open) => open && isEntryOf(open, mark));
        if (entry) entry.modified.guestdata[counter] = entry.original.guestdata[counter] = count;
      },
      inject(DestroyRef),
    );
  }

  get order(): OrderRecord {
    return this.current.modified;
  }

  get all(): UnsavedOrderEntry[] {
    return this.unsaved.includes(this.current) ? this.unsaved : [...this.unsaved, this.current];
  }

  /**
   * Takes up what a reload, a crash or an ended session has left in the record store, and gives what that has of `order`.
   * The screen is for its type, or for the one that it had before a conversion which was cut off.
   */
  restore(order: OrderRecord): UnsavedOrderEntry | undefined {
    const kept = storedUnsavedOrders().filter(holdsWork);
    const own = kept.filter(({ owner }) => owner === this.owner);
    // The key of an order that begins may be another's by chance.
    const hasBegun = !isNew(order) || order.orderdata.length > 0;
    const left = hasBegun ? own.find((entry) => isEntryOf(entry, markOf(order.guestdata))) : undefined;
    const typeOf = ({ guestdata }: OrderRecord) => Number(guestdata.type);
    this.orderType = typeOf(left?.original ?? order);
    this.unsaved = own.filter(({ original }) => typeOf(original) === this.orderType);
    this.storage.add(
      'setAsideOrders',
      kept.filter((entry) => !this.unsaved.includes(entry)),
    );
    this.newOrdersCount = Math.max(0, ...this.unsaved.map(({ modified }) => labelNumber(modified)));
    return left;
  }

  find(mark: OrderMark): UnsavedOrderEntry | undefined {
    return this.unsaved.find((entry) => isEntryOf(entry, mark));
  }

  /** Gives a new order its label, and a key that no open order has. */
  label({ guestdata }: OrderRecord): void {
    while (this.find(guestdata)) guestdata.guestunkid = Common.getNewGuestUnkId();
    guestdata.display_order_no = NEW_ORDER_LABEL + ++this.newOrdersCount;
  }

  /** Keeps the current order for later; false when it is saved and unchanged, so that there is nothing to keep. */
  saveTempOrder(): boolean {
    const keep = isNew(this.order) || hasChanged(this.current);
    this.unsaved = this.unsaved.filter((entry) => entry !== this.current);
    if (keep) this.unsaved.push(this.current);
    return keep;
  }

  /** The order has been saved or given up. The highest label is given out again. */
  forget(entry: UnsavedOrderEntry): void {
    this.unsaved = this.unsaved.filter((other) => other !== entry);
    if (!this.unsaved.length) this.newOrdersCount = 0;
    else if (this.newOrdersCount > 0 && labelNumber(entry.modified) === this.newOrdersCount)
      this.newOrdersCount--;
  }

  store(): void {
    // After a change of user or outlet the list belongs to another screen.
    if (this.owner !== signedInOwner()) return;
    const entries = this.unsaved.filter((entry) => entry !== this.current);
    if (holdsWork(this.current)) {
      const by = this.common.getUserSetting().name ?? '';
      this.current.changed = { by, at: DateTimeUtil.getWorkingDateTimeString() };
      entries.push(this.current);
    }
    try {
      const own = entries.map((entry) => ({ ...entry, owner: this.owner, tab: THIS_TAB }));
      const others = (this.storage.read('unsavedDirtyOrders') ?? []).filter(isInOtherTab);
      this.storage.add('unsavedDirtyOrders', [...others, ...own]);
    } catch (error) {
      // A full store costs the safety copy, but must not keep the order from being taken and saved.
      if (!(error instanceof DOMException)) throw error;
      this.failures.log(error);
    }
  }

  storeDurably(): Promise<void> {
    this.store();
    return this.storage.flush();
  }
}
