import { stockOnHand } from '../e2e/inventory-steps.ts';
import type { BackOffice } from '../e2e/back-office.ts';
import type { Book, Round } from './books.ts';
import { isLive, liveLines } from './ledger.ts';
import { Tally } from './tally.ts';

/** All documents are about this. */
export const ITEM = 'Table wine, bottle';
const STORE = 'Central Store';
/** Of each dish, at the beginning. */
const PORTIONS = 1000;
/** In the store, and counted there at least: there is always enough to transfer. */
export const BOTTLES = 10_000;

interface Line {
  name: string;
  quantity: number | string;
  physicalstock: number | string | null;
  bookstock: number | string | null;
}

interface Document {
  number: string;
  outlet: string;
  status: string;
  isvoid: number;
  body: { items?: Line[]; item_detail?: Line[] };
}

/** What is in the store follows from its documents, and how many portions are left from the orders. */
export class Stock implements Book {
  private readonly tally = new Tally();
  private atStart = 0;
  private quantities = 0;

  /** No two documents have the same. */
  newQuantity(): number {
    return 1 + this.quantities++;
  }

  /** As `Tally.note`. */
  note(what: string): () => void {
    return this.tally.note(what);
  }

  async open(office: BackOffice): Promise<void> {
    const [{ itemmasterunkid: item }] = await office.demo<{ itemmasterunkid: string }[]>(
      `table/item?name=${ITEM}`,
    );
    await office.demo('table/stock_move', { where: { item }, set: { quantity: BOTTLES } });
    const documents = await documentsOf(office);
    for (const what of documents.flatMap(({ done }) => done)) this.tally.note(what)();
    const inStore = await stockOnHand(office, ITEM);
    this.atStart = documents.reduce((sum, { change }) => sum - change, inStore);
    const products = await office.demo<{ productunkid: string }[]>('table/product');
    const [{ outletunkid }] = await office.demo<{ outletunkid: string }[]>('table/outlet');
    // Nobody is asked whether the store may run low.
    await office.demo('table/stock_limit', undefined, 'DELETE');
    const save = products.map(({ productunkid }) => ({
      id: productunkid,
      productunkid,
      outletunkid,
      product_stock: PORTIONS,
    }));
    await office.demo('table/menu_stock', undefined, 'DELETE');
    await office.demo('table/menu_stock', { save });
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    const documents = await documentsOf(office);
    const faults = this.tally.compare(documents.flatMap(({ done }) => done));
    const inStore = documents.reduce((sum, { change }) => sum + change, this.atStart);
    const shown = await stockOnHand(office, ITEM);
    if (shown !== inStore)
      faults.push(`${shown} of ${ITEM} are in the store, and ${inStore} by its documents.`);

    const sold = new Map<string, number>();
    for (const line of folios.filter(isLive).flatMap(liveLines))
      sold.set(line.product_name, (sold.get(line.product_name) ?? 0) + line.quantity / (line.devideBy || 1));
    const names = new Map(
      (await office.demo<{ productunkid: string; product_name: string }[]>('table/product')).map((one) => [
        one.productunkid,
        one.product_name,
      ]),
    );
    const rows = await office.demo<{ productunkid: string; product_stock: number }[]>('table/menu_stock');
    for (const { productunkid, product_stock } of rows) {
      const [name, left] = [names.get(productunkid)!, PORTIONS - product_stock];
      if (Math.abs(left - (sold.get(name) ?? 0)) > 0.01)
        faults.push(`${sold.get(name) ?? 0} of ${name} are on orders, and ${left} are gone from the stock.`);
    }
    return faults;
  }
}

const quantityOf = (value: number | string | null | undefined) => Number(value ?? 0);

/** What the store's documents say of the item: in words, and by how much its stock has changed. */
async function documentsOf(office: BackOffice): Promise<{ done: string[]; change: number }[]> {
  const [{ outletunkid }] = await office.demo<{ outletunkid: string }[]>(`table/outlet?outlet_name=${STORE}`);
  const documents = await office.demo<Document[]>(`table/document?outlet=${outletunkid}`);
  return documents
    .filter(({ isvoid }) => !isvoid)
    .flatMap(({ number, status, body }) => {
      const kind = number.split('-')[0];
      const lines = (body.items ?? body.item_detail ?? []).filter(({ name }) => name === ITEM);
      return lines.map(({ quantity, physicalstock, bookstock }) => {
        const isCounted = kind === 'PS';
        const done = [`${kind} ${quantityOf(isCounted ? physicalstock : quantity)}`];
        if (status === 'PROCESSED') done.push(`${done[0]} processed`);
        const difference = status === 'PROCESSED' ? quantityOf(physicalstock) - quantityOf(bookstock) : 0;
        const changes: Partial<Record<string, number>> = {
          GRN: quantityOf(quantity),
          ST: -quantityOf(quantity),
          PS: difference,
        };
        return { done, change: changes[kind] ?? 0 };
      });
    });
}
