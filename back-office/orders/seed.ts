/*
 * Fills the order tables with made-up sales for each planned outlet that exists. Past days are
 * played from the longest ago up to yesterday, then today's running orders are left open. An
 * ordinary sale is opened, filled with random dishes, settled and saved; a few are voided, split
 * or merged instead. The tills share one key counter, and their random choices come from the seed
 * source.
 */
import { roundTo } from '../../src/order/engine/amounts.ts';
import type { OrderHeader, OrderTypeName } from '../../src/order/engine/order-record.ts';
import {
  discounts,
  menus,
  modifierGroups,
  paymentTypes,
  products,
  reasons,
  type Product,
} from '../catalog/tables.ts';
import { outlets, users, type Outlet } from '../company/tables.ts';
import { addDays, dateText, dateTimeText, now } from '../core/clock.ts';
import type { Seed } from '../core/seed.ts';
import { floors } from '../floor/tables.ts';
import { guests } from '../guests/tables.ts';
import { OrderComposer } from './compose.ts';
import { currencyDigits } from './master.ts';
import { saveOrder } from './save-order.ts';
import { deviceCopy, type Folio } from './tables.ts';
import { voidOrder } from './void-order.ts';

interface OutletPlan {
  outlet: string;
  terminal: string;
  users: string[];
  /** How often each type comes. */
  types: Partial<Record<OrderTypeName, number>>;
}

interface RunningOrder {
  outlet: string;
  ordertype: OrderTypeName;
  table?: string;
  user: string;
  /** Since it was opened. */
  minutes: number;
  /** Its last item is held back from the kitchen. */
  held?: boolean;
}

/**
 * The day's order count is drawn per outlet from perDay, both ends included; daysWithoutSales
 * holds days counted back from today, so 1 is yesterday.
 */
interface OrderSeed {
  history: number;
  daysWithoutSales: number[];
  perDay: [least: number, most: number];
  /** SKUs of the products that need more than a tap. */
  leftOut: string[];
  outlets: OutletPlan[];
  tenders: string[];
  onAccount: { tender: string; account: string; noChargeAccount: string };
  running: RunningOrder[];
}

/**
 * Sales start at 11:00 and spread over 660 minutes, so the last possible one is at 21:59:59.
 */
const [OPENS_HOUR, OPEN_MINUTES] = [11, 11 * 60];
const VOID_ORDER_REASON = 2;

/**
 * A Till reads the guests while it is constructed, so their table has to be filled before this
 * seed runs.
 */
export const after = ['accounts', 'guests'];

export function seed(source: Seed): void {
  const plan = source.section<OrderSeed>('orders');
  if (!plan) return;
  // A planned outlet without a record gets no till, and its running orders are then passed over
  // too.
  const tills = plan.outlets.flatMap((own) => {
    const outlet = outlets.get(own.outlet);
    return outlet ? new Till(source, plan, own, outlet) : [];
  });
  // A history option of 0 counts as given: no past day is played, but the running orders still
  // follow.
  for (let daysAgo = source.options.history ?? plan.history; daysAgo > 0; daysAgo--) {
    if (!plan.daysWithoutSales.includes(daysAgo)) for (const till of tills) till.sellDay(addDays(-daysAgo));
  }
  for (const order of plan.running)
    tills.find((till) => till.outlet.outletunkid === order.outlet)?.leaveRunning(order);
}

/** Far below the keys that devices make from their clocks. */
let lastKey = 1_000_000_000;

/** Plays the staff of one outlet. */
class Till {
  readonly outlet: Outlet;
  private readonly source: Seed;
  private readonly plan: OrderSeed;
  private readonly own: OutletPlan;
  private readonly dishes: Product[];
  private readonly seats;
  private readonly guests = guests.all();
  private readonly tenders = new Map(paymentTypes.all().map((tender) => [tender.paymenttypeunkid, tender]));
  private readonly modifiers = new Map(
    modifierGroups.all().map((group) => [group.modifiergroupunkid, group.entries]),
  );
  /**
   * Discounts above 20 are left out, as are those without a positive value.
   */
  private readonly discounts = discounts
    .all({ discount_type: '1' })
    .filter((d) => Number(d.value) > 0 && Number(d.value) <= 20);

  constructor(source: Seed, plan: OrderSeed, own: OutletPlan, outlet: Outlet) {
    [this.source, this.plan, this.own, this.outlet] = [source, plan, own, outlet];
    this.seats = floors.all({ outletunkid: outlet.outletunkid }).flatMap((floor) => floor.tablelist);
    // The limit of 200 counts menu entries before unsuitable ones are dropped, so fewer dishes may
    // remain. A product listed in several subgroups stays in several times and is picked more
    // often.
    this.dishes = (menus.get(outlet.menuunkid)?.groups ?? [])
      .flatMap((group) => group.subgroups.flatMap((subgroup) => subgroup.entries))
      .slice(0, 200)
      .flatMap(({ productunkid }) => products.get(productunkid) ?? [])
      .filter((dish) => !dish.members && Number(dish.price) > 0 && !plan.leftOut.includes(dish.SKU ?? ''));
  }

  sellDay(day: Date): void {
    const count = this.between(...this.plan.perDay);
    // Repeats each type by its weight, so that an even pick follows the plan: DINEIN 3 and
    // DELIVERY 1 give four entries, three of them DINEIN.
    const types = Object.entries(this.own.types).flatMap(([type, often]) => Array<string>(often).fill(type));
    for (let i = 0; i < count; i++) {
      const time = new Date(day);
      // Each order gets its own slice of the opening time. With 10 orders, i = 3 and a draw of
      // 0.5, that is 3.5 * 660 / 10 = 231 minutes after 11:00, or 14:51; setHours carries minutes
      // above 59 into the hours.
      time.setHours(OPENS_HOUR, ((i + this.source.random()) * OPEN_MINUTES) / count, this.between(0, 59));
      this.sell(this.source.pick(types) as OrderTypeName, time);
    }
  }

  leaveRunning({ ordertype, table, user, minutes, held }: RunningOrder): void {
    const midnight = new Date(`${dateText()} 00:00:00`).getTime();
    // Not before midnight, so that the order belongs to today: at 00:20, one planned as 45 minutes
    // old opens at 00:00.
    const time = new Date(Math.max(now().getTime() - minutes * 60_000, midnight));
    const seat = this.seats.find(({ table_name }) => table_name === table);
    const composer = this.fill(this.open(ordertype, time, user, seat), 3);
    // The floor reads from the key how long the guests have been there.
    composer.order.guestdata.guestunkid = String(Math.floor(time.getTime() / 1000));
    // Index 2 goes with the 3 passed to fill above; change both together.
    if (held) composer.order.orderdata[2].hold = 1;
    this.save(composer);
  }

  private sell(type: OrderTypeName, time: Date): void {
    const seat = type === 'DINEIN' ? this.source.pick(this.seats) : undefined;
    // Each call draws a new key and perhaps another user, but keeps type, time and table, as the
    // orders of a split or merge need.
    const open = () => this.open(type, time, this.source.pick(this.own.users), seat);
    const composer = this.fill(open(), this.between(1, type === 'DINEIN' ? 3 : 2));
    // One draw decides between exclusive cases: 3% are voided unpaid, then 2% split and 2% merged
    // if there is a table. Without a table, 0.03 to 0.07 is an ordinary sale. The discount has to
    // precede settle, which may halve the balance due.
    const luck = this.source.random();
    if (luck < 0.03) return this.void(this.save(composer));
    if (seat && luck < 0.05) return this.split(composer, open);
    if (seat && luck < 0.07) return this.merge([composer, this.fill(open(), 1)], open());
    if (luck > 0.9 && this.discounts.length) composer.discount(this.source.pick(this.discounts));
    this.save(this.settle(composer));
  }

  private open(ordertype: OrderTypeName, time: Date, userunkid: string, seat?: (typeof this.seats)[number]) {
    const details: Partial<OrderHeader> = {};
    if (seat) {
      // The table's waiter steps in when the user has none, also when the id is an empty string.
      const waiterunkid = users.get(userunkid)?.waiterunkid || seat.waiterunkid;
      Object.assign(details, {
        tableunkid: seat.tableunkid,
        waiterunkid,
        pax: this.between(1, Number(seat.capacity)),
      });
    }
    if (ordertype === 'ROOMSERVICE') details.room_no = String(this.between(101, 106));
    if (ordertype === 'DELIVERY' && this.guests.length) {
      // The guest's name goes into the header as fname, and isactive stays out of it.
      const { name, isactive, ...guest } = this.source.pick(this.guests);
      Object.assign(details, { ...guest, fname: name, gstin_number: '', expected_delivery_time: 30 });
    }
    const opening = { guestunkid: String(++lastKey), ordertype, time: dateTimeText(time), userunkid };
    // The details come last, so a guest's field replaces an opening one of the same name.
    return new OrderComposer(this.outlet, { ...opening, terminalunkid: this.own.terminal, ...details });
  }

  private fill(composer: OrderComposer, lines: number): OrderComposer {
    for (let line = 0; line < lines; line++) {
      const dish = this.source.pick(this.dishes);
      // Modifiers come from the dish's first group only; a dish without groups finds no choices
      // and gets none.
      const choices = this.modifiers.get(Object.keys(dish.modifiers ?? {})[0]);
      const modifiers =
        choices && this.source.random() < 0.4 ? [this.source.pick(choices).modifieritemtranunkid] : [];
      // One unit is picked half the time, two a third and three a sixth.
      composer.add(dish, this.source.pick([1, 1, 1, 2, 2, 3]), modifiers);
    }
    return composer;
  }

  private settle(composer: OrderComposer): OrderComposer {
    const { ordertype } = composer.order.guestdata;
    const { tender, account, noChargeAccount } = this.plan.onAccount;
    // A tender id without a payment type adds no payment and returns the composer unchanged.
    const pay = (id: string, amount?: number, cfaccountunkid?: string) => {
      const type = this.tenders.get(id);
      return type ? composer.pay({ ...type, cfaccountunkid }, amount) : composer;
    };
    const luck = this.source.random();
    if (ordertype === 'NOCHARGE') return pay(tender, undefined, noChargeAccount);
    if (luck < 0.02) return pay(tender, undefined, account);
    // These 6% pay in two parts: of 25.50 due, 12.75 goes to one tender here and the last line
    // adds a second payment.
    if (luck < 0.08)
      pay(this.source.pick(this.plan.tenders), roundTo(composer.totals().baldue / 2, currencyDigits()));
    else if (ordertype === 'DINEIN' && luck > 0.7) composer.tip(this.between(1, 5));
    return pay(this.source.pick(this.plan.tenders));
  }

  /** Every line becomes an order of its own. */
  private split(whole: OrderComposer, open: () => OrderComposer): void {
    // The extra dish gives even an order of one dish something to split. absorb empties only a
    // copy, so the lines are still there for the loop.
    this.absorb(this.fill(whole, 1), 'SPLIT');
    for (const line of whole.order.orderdata) {
      const part = open();
      part.order.orderdata.push(line);
      part.order.guestdata.issplited = true;
      this.save(this.settle(part));
    }
  }

  private merge(parts: OrderComposer[], whole: OrderComposer): void {
    for (const part of parts) this.absorb(part, 'MERGE');
    whole.order.orderdata = parts.flatMap((part) => part.order.orderdata);
    this.save(this.settle(whole));
  }

  private absorb(composer: OrderComposer, operation_name: string): void {
    // Saves the order with its lines first, then once more as a device would send it, without
    // lines and marked with the operation that took them.
    const order = deviceCopy(this.save(composer));
    const guestdata = { ...order.guestdata, updated: -1 as const, operation_name };
    saveOrder({ ...order, guestdata, orderdata: [] }, { userunkid: guestdata.userunkid, source: 'seed' });
  }

  private void(folio: Folio): void {
    // The void takes user and time from the order itself, so it falls on the day of the sale and
    // not on today.
    const { userunkid: user, time } = folio.guestdata;
    const reasonunkid = this.source.pick(reasons.all({ sysreasontypeunkid: VOID_ORDER_REASON }))?.reasonunkid;
    // About 30% become wastage, whose dishes stay used up in stock, while those of a voided order
    // go back.
    voidOrder(folio, { kind: this.source.random() < 0.3 ? 'wastage' : 'voided', user, time, reasonunkid });
  }

  private save(composer: OrderComposer): Folio {
    // Called for its effect on the order, since the result is dropped; it has to run before the
    // order is stored.
    composer.totals();
    return saveOrder(composer.order, { userunkid: composer.order.guestdata.userunkid, source: 'seed' });
  }

  private between(least: number, most: number): number {
    // Both ends can occur: between(1, 3) with a draw of 0.99 gives 1 + floor(2.97) = 3.
    return least + Math.floor(this.source.random() * (most - least + 1));
  }
}
