import type { Page } from '@playwright/test';
import type { TaxSale } from '../back-office/gateway/tables.ts';
import type { HotelCharge } from '../back-office/hotel/tables.ts';
import type { BackOffice } from '../e2e/back-office.ts';
import { idOf, trailOf } from '../src/order/engine/settlement/account-trail.ts';
import { effectsOf } from '../src/order/engine/settlement/tenders.ts';
import type { Book, Round } from './books.ts';
import { isLive } from './ledger.ts';
import type { PaidFolio } from './payments.ts';
import { isOnRoom } from './rooms.ts';

/** The hotel's and the fiscal printer's. */
const ADDRESSES = /\/commonposing|:3041\//;
const IDS = /CC-\d+|account(?:charge|payment),\d+/g;
/** By when a terminal has written down what it was answered. */
const WRITTEN_MS = 500;
const CENT = 0.01;

/**
 * What a hotel and the tax office hold is what the orders say, once. What they were told right before a kill, nobody can
 * know; what can't be put right from here, a waiter was told.
 */
export class Outsiders implements Book {
  /** The ids of what they have answered to a terminal that lived on. */
  private readonly heard = new Set<string>();
  /** The numbers of the orders that waiters were told of. */
  private readonly told = new Set<string>();
  hasPrinter = false;

  /** Before the waiters sign in. Of three houses, one leaves its accounts to a hotel, one has a fiscal printer, one both. */
  async open(office: BackOffice, seed: string): Promise<object> {
    const kind = Number(seed) % 3;
    this.hasPrinter = kind !== 1;
    if (kind !== 2) {
      const jsondata = JSON.stringify({ pms_code: '2', Parameters_values: { OutsideGuestCode: 'WALK-IN' } });
      await office.demo('table/payment_type', { where: { shortcode: 'LODGE' }, set: { jsondata } });
      const where = { business_name: 'Harbour Law' };
      await office.demo('table/account', { where, set: { account_code: 'H1' } });
    }
    if (this.hasPrinter) {
      await office.demo('table/company', { set: { FiscalQREnabled: '1' } });
      await office.demo('fiscal', {});
    }
    return { outsiders: ['both', 'hotel', 'tax office'][kind] };
  }

  watch(page: Page): void {
    let life = {};
    const end = () => (life = {});
    page.on('domcontentloaded', end);
    page.on('close', end);
    page.on('response', (response) => {
      if (!ADDRESSES.test(response.url())) return;
      const current = life;
      const note = (text: string) =>
        setTimeout(() => {
          if (life === current) for (const [id] of text.matchAll(IDS)) this.heard.add(id);
        }, WRITTEN_MS);
      response.text().then(note, () => undefined);
    });
  }

  tell(message: string): void {
    for (const [number] of message.matchAll(/[\w-]*\d+/g)) this.told.add(number);
  }

  /** Whether the voucher lies in the fiscal printer: "… #D1-1, 25.18" is a sale, and "-25.18" its void. */
  async hasComeOut(message: string, office: BackOffice): Promise<boolean> {
    const [, number, sum] = /#(\S+), (-?[\d.]+)/.exec(message)!;
    const folios = await office.demo<PaidFolio[]>('table/folio');
    const sold = folios.find(({ guestdata }) => guestdata.display_order_no === number);
    const sales = await office.demo<TaxSale[]>('table/tax_sale');
    const isHeld = sales.some(
      ({ receiptno, amount, voided }) =>
        !voided && receiptno === sold?.guestdata.receiptno && amount === Math.abs(Number(sum)),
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
    return orders.flatMap((order) => {
      const { state, guestdata, sums } = order;
      const { receiptno, FISCAL, display_order_no, morvel_ref_id } = guestdata;
      const answers: string[] = JSON.stringify(FISCAL ?? '').match(IDS) ?? [];
      // A sale was told without its number if that couldn't be read right after the save.
      const own = live.filter((sale) =>
        sale.receiptno ? sale.receiptno === receiptno : answers.includes(sale.code ?? ''),
      );
      const sure = own.filter(({ code = '' }) => this.heard.has(code));
      // The hotel's own invoice takes the place of this one.
      const due = state === 'settled' && !isOnRoom(order) ? sums.finalTotal : 0;
      const isDue = ({ amount }: TaxSale) => Math.abs(amount - due) < CENT;
      // Until somebody accepts a marketplace's order, nobody here has sold it.
      const isHeld = !due || own.some(isDue) || !!morvel_ref_id;
      if (this.told.has(display_order_no) || (isHeld && sure.length <= (due ? 1 : 0) && sure.every(isDue)))
        return [];
      const held = own.map(({ amount, code }) => `${amount} (${code})`).join(', ') || 'nothing';
      return [`The tax office holds ${held} of #${display_order_no}, not ${due}.`];
    });
  }

  private compareCharges(orders: PaidFolio[], charges: HotelCharge[]): string[] {
    const live = new Map(charges.filter(({ voided }) => !voided).map((charge) => [charge.id, charge]));
    const faults: string[] = [];
    for (const order of orders) {
      const number = order.guestdata.display_order_no;
      for (const payment of order.paymentdata.filter((line) => !effectsOf(line).room)) {
        const { parameters, charge, payment: money } = trailOf(payment);
        const isDue = !payment.void && isLive(order) && !!parameters;
        for (const id of effectsOf(payment).account ? [charge] : [charge, money]) {
          const isHeld = live.get(idOf(id))?.amount === payment.amount;
          if (isDue && !isHeld && !this.told.has(number))
            faults.push(`#${number}: the hotel doesn't hold ${payment.description}.`);
          if (isDue || this.told.has(number)) live.delete(idOf(id));
        }
      }
    }
    for (const { id, kind, amount } of live.values())
      if (this.heard.has(`${kind},${id}`))
        faults.push(`The hotel holds a ${kind} of ${amount} (${id}) for nothing.`);
    return faults;
  }
}
