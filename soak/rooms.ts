import type { HotelCharge } from '../back-office/hotel/tables.ts';
import type { PaymentLine } from '../src/order/engine/order-record.ts';
import { isOwnPosting } from '../src/order/engine/settlement/tenders.ts';
import type { Book, Round } from './books.ts';
import { Dice } from './dice.ts';
import { isLive, type Items, PAID } from './ledger.ts';
import type { PaidFolio } from './payments.ts';

/** The way of paying that stands for the house's own hotel. */
export const HOTEL = 'Brindlecove Hotel';

const CENT = 0.01;
const STANDING = 'must be taken back at the hotel:';
const roomOf = ({ description }: PaymentLine) => description.split('|')[1];

export const isOnRoom = ({ paymentdata }: PaidFolio): boolean => {
  const live = paymentdata.filter((line) => !line.void);
  return live.length > 0 && live.every(isOwnPosting);
};

/**
 * A hotel's guests pay with their rooms. That hotel has no request to take a charge back, so a waiter is told of each that
 * stands for nothing.
 */
export class Rooms implements Book {
  isOpen = false;
  /** How often a waiter was told of it, by the order's number. */
  private readonly told = new Map<string, number>();
  /** Dishes of orders that may be on a room, or have been. */
  private readonly posted = new Set<string>();

  /** In every other house. */
  open(seed: string): object {
    this.isOpen = new Dice(`${seed} rooms`).oneIn(2);
    return { rooms: this.isOpen };
  }

  post(items: Items): void {
    for (const dish of Object.keys(items)) this.posted.add(dish);
  }

  /** No other payment follows that one: it must be taken back first, and another terminal may have it on the order still. */
  isPosted(items: Items): boolean {
    return PAID in items && this.mayPay(items);
  }

  /** Then the order may leave the screen by itself. */
  mayPay(items: Items): boolean {
    return Object.keys(items).some((dish) => this.posted.has(dish));
  }

  tell(message: string): void {
    const [, numbers = ''] = message.split(STANDING);
    for (const [number] of numbers.matchAll(/[\w-]*\d+/g))
      this.told.set(number, (this.told.get(number) ?? 0) + 1);
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    const charges = await office.demo<HotelCharge[]>('table/hotel_charge?kind=room');
    return (folios as PaidFolio[]).flatMap((order) => {
      const number = order.guestdata.display_order_no;
      const standing = charges.filter(({ foliounkid }) => foliounkid === order.foliounkid);
      const faults: string[] = [];
      for (const payment of isLive(order) ? order.paymentdata : []) {
        if (payment.void || !isOwnPosting(payment)) continue;
        const isIts = ({ room, amount }: HotelCharge) =>
          room === roomOf(payment) && Math.abs(amount - payment.amount) < CENT;
        const index = standing.findIndex(isIts);
        if (index >= 0) standing.splice(index, 1);
        else faults.push(`#${number}: room ${roomOf(payment)} isn't charged ${payment.amount}.`);
      }
      if (standing.length <= (this.told.get(number) ?? 0)) return faults;
      const held = standing.map(({ room, amount }) => `${amount} on room ${room}`).join(', ');
      return [...faults, `#${number}: nobody was told that the hotel still has ${held}.`];
    });
  }
}
