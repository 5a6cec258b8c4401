import type { TaxSale } from '../back-office/gateway/tables.ts';
import type { BackOffice } from '../e2e/back-office.ts';
import type { Book, Round } from './books.ts';
import { Dice } from './dice.ts';
import type { PaidFolio } from './payments.ts';
import { isOnRoom } from './rooms.ts';

const CENT = 0.01;
/** What the guest form must show for an invoice. Who takes an order away is asked for nothing. */
const GUEST = { guestname: '1', gstin_number: '1', address: '1', city: '1', zipcode: '1' };

/**
 * The tax office's portal has one invoice for each paid order whose guest wants one, unless the fiscal printer tells of
 * that order. What it holds of an order that is open again stands until that is paid anew, or void.
 */
export class Invoices implements Book {
  isOpen = false;
  private hasPrinter = false;

  /** In every other house, before the waiters sign in. */
  async open(office: BackOffice, seed: string, hasPrinter: boolean): Promise<object> {
    this.isOpen = new Dice(`${seed} portal`).oneIn(2);
    this.hasPrinter = hasPrinter;
    if (this.isOpen) {
      await office.demo('table/company', { set: { IsEinvoicePortal: '1' } });
      const outletconfiglist = { dinein: GUEST, roomservice: GUEST };
      await office.demo('table/outlet', { set: { outletconfiglist } });
    }
    return { portal: this.isOpen };
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    if (!this.isOpen) return [];
    const invoices = (await office.demo<TaxSale[]>('table/tax_sale')).filter(
      ({ by, voided }) => by === 'portal' && !voided,
    );
    return (folios as PaidFolio[]).flatMap((order) => {
      const { state, guestdata, sums, foliounkid } = order;
      const held = invoices
        .filter((invoice) => invoice.foliounkid === foliounkid)
        .map(({ amount }) => amount);
      const isSold = state === 'settled' && (isOnRoom(order) || !this.hasPrinter);
      const isDue = isSold && !!guestdata.gstin_number && !!guestdata.receiptno;
      if (isDue ? held.length === 1 && Math.abs(held[0] - sums.finalTotal) < CENT : !held.length) return [];
      if (state === 'running' && held.length === 1) return [];
      const due = isDue ? sums.finalTotal : 'nothing';
      return [
        `#${guestdata.display_order_no}: the portal holds ${held.join(', ') || 'nothing'}, not ${due}.`,
      ];
    });
  }
}
