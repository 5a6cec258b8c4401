import type { TaxSale } from '../back-office/gateway/tables.ts';
import type { HotelCharge } from '../back-office/hotel/tables.ts';
import type { BackOffice } from '../e2e/back-office.ts';
import { idOf, isUntraced, trailOf, UNTRACED } from '../src/order/engine/settlement/account-trail.ts';
import { effectsOf } from '../src/order/engine/settlement/tenders.ts';
import type { Book, Round } from './books.ts';
import { isLive } from './ledger.ts';
import type { PaidFolio } from './payments.ts';
import { isOnRoom } from './rooms.ts';

const PORTAL = ['servicecontroller/sendportaldata', 'servicecontroller/docancelirn'];
const HOTEL = ['accountcharge', 'accountchargevoid', 'accountpayment', 'accountpaymentvoid'].map(
  (operation) => `posting:${operation}`,
);
const PRINTER = 'fiscal';
const CENT = 0.01;

interface Message {
  /** Numbers of orders and of their tables, and places without one. */
  names: string[];
  isOfHotel: boolean;
}

/** What a hotel should hold for a payment, by the id that is stored with it. */
interface Claim {
  order: PaidFolio;
  payment: PaidFolio['paymentdata'][number];
  kind: string;
  id: string;
}

/** What a hotel and the tax office hold is what the orders say, once. What can't be put right from here, a waiter was told. */
export class Outsiders implements Book {
  /** All that a waiter has read. */
  private readonly messages: Message[] = [];
  hasPrinter = false;
  /** The paths by which a terminal reaches them. */
  readonly paths = [...PORTAL];
  private readonly isOfClosedDay: (order: PaidFolio) => boolean;

  constructor(isOfClosedDay: (order: PaidFolio) => boolean) {
    this.isOfClosedDay = isOfClosedDay;
  }

  /** Before the waiters sign in. Of three houses, one leaves its accounts to a hotel, one has a fiscal printer, one both. */
  async open(office: BackOffice, seed: string): Promise<object> {
    const kind = Number(seed) % 3;
    this.hasPrinter = kind !== 1;
    if (kind !== 2) {
      const jsondata = JSON.stringify({ pms_code: '2', Parameters_values: { OutsideGuestCode: 'WALK-IN' } });
      await office.demo('table/payment_type', { where: { shortcode: 'LODGE' }, set: { jsondata } });
      const where = { business_name: 'Harbour Law' };
      await office.demo('table/account', { where, set: { account_code: 'H1' } });
      this.paths.push(...HOTEL);
    }
    if (this.hasPrinter) {
      await office.demo('table/company', { set: { FiscalQREnabled: '1' } });
      await office.demo('fiscal', {});
      this.paths.push(PRINTER, PRINTER, PRINTER, PRINTER);
    }
    return { outsiders: ['both', 'hotel', 'tax office'][kind] };
  }

  tell(message: string): void {
    const names = [...(message.match(/[\w-]*\d+/g) ?? []), ...(message.match(/(?<!\w )\(.+?\)/g) ?? [])];
    this.messages.push({ names, isOfHotel: !message.includes('tax office') });
  }

  private isTold(order: PaidFolio): boolean {
    return this.messages.some((message) => isAbout(order, message));
  }

  /** A waiter was told, or its answer was lost, without which nothing more follows. */
  private isExcused({ order, payment }: Claim): boolean {
    return this.isTold(order) || isUntraced(payment);
  }

  /** A charge and its money for each time that a waiter was told of the order's: its payment may never have been stored. */
  private givenUp(orders: PaidFolio[]): { order: PaidFolio; kind: HotelCharge['kind'] }[] {
    const told = this.messages.filter(({ isOfHotel }) => isOfHotel);
    return orders.flatMap((order) =>
      told
        .filter((message) => isAbout(order, message))
        .flatMap(() => [
          { order, kind: 'accountcharge' as const },
          { order, kind: 'accountpayment' as const },
        ]),
    );
  }

  /** Whether the voucher lies in the fiscal printer: "… #D1-1, 25.18" is a sale, and "-25.18" its void. */
  async hasComeOut(message: string, office: BackOffice): Promise<boolean> {
    const [, number, sum] = /#(\S+), (-?\d+(?:\.\d+)?)/.exec(message)!;
    const headers = (await office.demo<PaidFolio[]>('table/folio')).map(({ guestdata }) => guestdata);
    const sold = headers.find(({ display_order_no }) => display_order_no === number);
    // What was sold without a line isn't stored yet.
    const isIts = ({ receiptno }: TaxSale) =>
      sold ? receiptno === sold.receiptno : headers.every((header) => header.receiptno !== receiptno);
    const isHeld = (await office.demo<TaxSale[]>('table/tax_sale')).some(
      (sale) => !sale.voided && sale.amount === Math.abs(Number(sum)) && isIts(sale),
    );
    return isHeld === Number(sum) > 0;
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    const orders = folios as PaidFolio[];
    const sales = await office.demo<TaxSale[]>('table/tax_sale');
    const charges = await office.demo<HotelCharge[]>('table/hotel_charge');
    return [
      ...(this.hasPrinter ? this.compareSales(orders, sales) : []),
      ...this.compareCharges(orders, charges),
    ];
  }

  private compareSales(orders: PaidFolio[], sales: TaxSale[]): string[] {
    const live = sales.filter(({ by, voided }) => by === 'printer' && !voided);
    const numbers = new Set(orders.map(({ guestdata }) => guestdata.receiptno));
    const strays = live
      .filter(({ receiptno }) => !numbers.has(receiptno))
      .map(({ amount, code }) => `The tax office holds ${amount} (${code}) for no order.`);
    return orders
      .flatMap((order) => {
        const { state, guestdata, sums } = order;
        const { receiptno, display_order_no, morvel_ref_id } = guestdata;
        const own = live.filter((sale) => !!receiptno && sale.receiptno === receiptno);
        // The hotel's own invoice takes the place of this one.
        const due = state === 'settled' && !isOnRoom(order) ? sums.finalTotal : 0;
        const isRight =
          own.length === (due ? 1 : 0) && own.every(({ amount }) => Math.abs(amount - due) < CENT);
        // Until somebody accepts a marketplace's order, nobody here has sold it.
        if (isRight || this.isTold(order) || (!!morvel_ref_id && !own.length)) return [];
        const held = own.map(({ amount, code }) => `${amount} (${code})`).join(', ') || 'nothing';
        return [`The tax office holds ${held} of #${display_order_no}, not ${due}.`];
      })
      .concat(strays);
  }

  private compareCharges(orders: PaidFolio[], charges: HotelCharge[]): string[] {
    // What is on a room, `Rooms` looks after.
    const onAccounts = charges.filter(({ kind, voided }) => kind !== 'room' && !voided);
    const live = new Map(onAccounts.map((charge) => [charge.id, charge]));
    const faults: string[] = [];
    const claims: Claim[] = orders.flatMap((order) =>
      order.paymentdata
        .filter((line) => !effectsOf(line).room)
        .flatMap((payment) => {
          const { charge, payment: money } = trailOf(payment);
          const ids = {
            accountcharge: charge,
            ...(!effectsOf(payment).account && { accountpayment: money }),
          };
          return Object.entries(ids).map(([kind, id]) => ({ order, payment, kind, id }));
        }),
    );
    // What has no id there may be any that is left. A day that was closed takes none of what is posted late, or anew.
    const isLost = ({ order, id }: Claim) =>
      id === UNTRACED || (this.isOfClosedDay(order) && !live.has(idOf(id)));
    const lost = new Set(claims.filter(isLost));
    // Of two with the same sum, each gets the one for its own dishes, and whoever can do without one what is left.
    const open = new Set(claims.sort((a, b) => Number(this.isExcused(a)) - Number(this.isExcused(b))));
    const searches: ((claim: Claim, charge: HotelCharge) => boolean)[] = [
      ({ id }, charge) => charge.id === idOf(id),
      (claim, charge) => lost.has(claim) && isChargedFor(claim.order, charge, charges),
      (claim) => lost.has(claim),
    ];
    for (const isIts of searches) {
      for (const claim of open) {
        const { payment, kind } = claim;
        const held = [...live.values()].find(
          (one) => one.kind === kind && one.amount === payment.amount && isIts(claim, one),
        );
        if (!held) continue;
        open.delete(claim);
        if (isDue(claim) || this.isExcused(claim)) live.delete(held.id);
      }
    }
    for (const claim of open) {
      const { order, payment, kind } = claim;
      if (isDue(claim) && !this.isExcused(claim))
        faults.push(
          `#${order.guestdata.display_order_no}: the hotel has no ${kind} for ${payment.description}.`,
        );
    }
    for (const { order, kind } of this.givenUp(orders)) {
      const one = [...live.values()].find(
        (charge) => charge.kind === kind && isChargedFor(order, charge, charges),
      );
      if (one) live.delete(one.id);
    }
    const left = [...live.values()].map(({ id, kind, amount }) => `a ${kind} of ${amount} (${id})`);
    // Of an order that had no number yet.
    const numbers = new Set(orders.map(({ guestdata }) => guestdata.display_order_no));
    const unnamed = this.messages.filter(({ names }) => !names.some((number) => numbers.has(number)));
    if (left.length > unnamed.length) faults.push(`The hotel holds ${left.join(' and ')} for nothing.`);
    return faults;
  }
}

const isDue = ({ order, payment }: Claim): boolean =>
  !payment.void && isLive(order) && !!trailOf(payment).parameters;

/** By its number or, as long as it had none, by its place: "(201)". */
function isAbout({ guestdata }: PaidFolio, { names }: Message): boolean {
  const { display_order_no, table_name, room_no, fname } = guestdata;
  const own = [display_order_no, ...[table_name, room_no, fname].map((place) => `(${place})`)];
  return own.some((name) => names.includes(name));
}

/** Its dishes are on the charge for which money was posted. */
function isChargedFor({ orderdata }: PaidFolio, charge: HotelCharge, charges: HotelCharge[]): boolean {
  const named = charge.kind === 'accountpayment' ? charges.filter(({ id }) => isIn(id, charge)) : [charge];
  return orderdata.some(({ product_name }) => named.some((one) => isIn(product_name, one)));
}

const isIn = (name: string, { details }: HotelCharge) => JSON.stringify(details).includes(`"${name}"`);
