import type { Book, Round } from './books.ts';
import { itemsIn } from './ledger.ts';

/** Every order has a number that no other has, whether the back office or a terminal gave it; so has every receipt. */
export class Numbers implements Book {
  compare({ folios }: Round): string[] {
    const numbers = folios.flatMap((folio) => {
      const { display_order_no, receiptno } = folio.guestdata;
      const whose = `${JSON.stringify(itemsIn(folio))} (${folio.state})`;
      const receipt = receiptno ? [{ number: `receipt ${receiptno}`, whose }] : [];
      return [{ number: `order ${display_order_no}`, whose }, ...receipt];
    });
    return [...Map.groupBy(numbers, ({ number }) => number)].flatMap(([number, holders]) =>
      holders.length === 1 && number !== 'order '
        ? []
        : [`"${number}" is the number of ${holders.map(({ whose }) => whose).join(' and ')}.`],
    );
  }
}
