import fc from 'fast-check';
import type { InventoryItem, InventoryUnit } from '../../src/core/records/master-data.ts';
import { NOW, taxRate, testMaster } from '../../src/order/engine/testing/master.fixture.ts';
import { seedOf } from '../../src/order/engine/testing/random-order.fixture.ts';
import {
  createDefaultPo,
  newPurchaseLine,
  type Author,
} from '../../src/services/inventory/engine/defaults.ts';
import {
  createDefaultGRN,
  toFolio,
  toPriced,
  type PricedFolio,
  type PurchaseFolio,
} from '../../src/services/inventory/engine/folio.ts';
import { ItemCatalog } from '../../src/services/inventory/engine/item-catalog.ts';
import {
  calculateInvOrderTotal,
  getTranDetail,
  rememberTaxes,
} from '../../src/services/inventory/engine/pricing.ts';
import { processPoToGRN, receivePO } from '../../src/services/inventory/engine/receiving.ts';
import type { PricedDocument, PurchaseOrderRecord } from '../../src/services/inventory/engine/records.ts';
import { terminalForTests } from '../core/test-terminal.ts';
import type { Fields } from '../core/values.ts';

const terminal = terminalForTests('--history', '0');
const masterAt = (rate: number) =>
  testMaster({
    one: [taxRate('A', rate)],
    two: [taxRate('A', 2.5), taxRate('B', rate, { apply_after_tax: 'A' })],
  });

let by: Author;
let catalog: ItemCatalog;
let vendor: string;
const call = (path: string, args: object) =>
  terminal.call(path, args, { outletunkid: by.origin.outletunkid });
const data = async <Data>(path: string, args: object) => (await call(path, args))['data'] as Data;
const readOrder = (id: unknown) => data<PurchaseOrderRecord>('inv_purchaseorder/getpodetail', { id });
const saveFolio = (folio: PricedFolio) => {
  Object.assign(folio.order_detail, { vendor_invoice_no: 'A1' });
  return call('folio/save', [toFolio(folio, catalog, 2, by)]);
};

beforeEach(async () => {
  await terminal.login('storeman');
  const [{ outletunkid }] = await terminal.demo<{ outletunkid: string }[]>('table/outlet?outlettype=STORE');
  by = { origin: { outletunkid, terminalunkid: '', userunkid: '' }, now: NOW };
  const { items, units } = await data<{ items: InventoryItem[]; units: InventoryUnit[] }>(
    'inv_item/getInventoryData',
    {},
  );
  catalog = new ItemCatalog(items, units);
  [{ supplier: vendor }] = await terminal.demo<{ supplier: string }[]>('table/document?type=8');
});

const decimal = (most: number, steps = 100) => fc.nat(most * steps).map((count) => count / steps);
const [flag, updated] = [fc.nat(1), fc.constant(0)];
const own = {
  discount: fc.record({ discounttype: flag, discountValue: decimal(100), discountAmount: updated, updated }),
  adjustment: fc.record({ adjustmenttype: flag, adjustmentAmount: decimal(20), updated }),
};
const drawnLine = fc.record({
  ...own,
  pick: fc.nat(999),
  rate: decimal(90, 1e4),
  qty: decimal(50, 1e3),
  taxgroupunkid: fc.constantFrom('', 'one', 'two'),
});
const drawn = fc.record({
  header: fc.record(own),
  items: fc.array(drawnLine, { minLength: 1, maxLength: 6 }),
  charges: fc.array(drawnLine, { maxLength: 2 }),
});

function lineOf({ pick, ...fields }: typeof drawnLine extends fc.Arbitrary<infer Line> ? Line : never) {
  const { name, itemmasterunkid: linkmappingunkid } = catalog.active[pick % catalog.active.length];
  const { unitunkid } = catalog.unitsOf(linkmappingunkid).at(-(pick % 2))!;
  const line = newPurchaseLine({ name, linkmappingunkid, unitunkid, ...structuredClone(fields) }, NOW);
  getTranDetail(line, masterAt(5), catalog);
  return line;
}

const folios = (type: 'GRN' | 'GR') => ({
  begin: (): PricedDocument => createDefaultGRN(by, type),
  save: async (folio: PricedDocument) => (await saveFolio(folio as PricedFolio))['foliounkid'],
  read: async (foliounkid: unknown) =>
    toPriced((await data<PurchaseFolio[]>('folio/get', { foliounkid }))[0], type === 'GR'),
});
const orders = {
  begin: (): PricedDocument => createDefaultPo(by),
  save: async (order: PricedDocument) =>
    (await call('inv_purchaseorder/savepo', order))['purchaseorderunkid'],
  read: readOrder,
};

it.each([
  ['order', orders, 0],
  ['receipt', folios('GRN'), 1],
  ['return', folios('GR'), -1],
] as const)('any %s keeps its amounts and its stock when it is recalled and saved', (_, kind, sign) =>
  fc.assert(
    fc.asyncProperty(drawn, async ({ header, items, charges }) => {
      const written = {
        ...kind.begin(),
        item_detail: items.map(lineOf),
        charge_detail: charges.map(lineOf),
      };
      Object.assign(written.order_detail, structuredClone(header), { vendor });
      const id = await kind.save(written);
      const stock = written.item_detail.flatMap((line) =>
        sign
          ? (expect.closeTo(
              sign * catalog.toBase(line.linkmappingunkid, line.qty, line.unitunkid),
              3,
            ) as unknown)
          : [],
      );
      // The second time every line is computed again, after the taxes have gone up.
      for (const computes of [false, true]) {
        const recalled = await kind.read(id);
        for (const line of [...recalled.item_detail, ...recalled.charge_detail]) {
          rememberTaxes(line);
          if (computes) getTranDetail(line, masterAt(19), catalog, true);
        }
        expect(await kind.save(recalled)).toBe(id);
        expect(calculateInvOrderTotal(await kind.read(id), 2)).toEqual(calculateInvOrderTotal(written, 2));
        const moves = await terminal.demo<Fields[]>(`table/stock_move?document=${String(id)}`);
        expect(moves.map((move) => move['quantity'])).toEqual(stock);
      }
    }),
    { numRuns: 25, seed: seedOf(process.env['SEED']) },
  ),
);

it('books no more of an order than was ordered, and offers again what is voided', async () => {
  const [{ id }] = await terminal.demo('table/document?number=PO-0006');
  const order = await readOrder(id);
  const receive = (qty: number, mark_po_complete = false) => {
    const receiving = receivePO(order);
    Object.assign(receiving.lines[0], { qty, includeInGRN: true });
    const receipt = processPoToGRN(receiving, masterAt(5), catalog, by);
    Object.assign(receipt.order_detail, { mark_po_complete });
    return saveFolio(receipt);
  };
  const received = async () => (await readOrder(id)).item_detail[0].received_qty;
  const status = async () => (await readOrder(id)).order_detail.status;
  const { foliounkid } = await receive(40, true);
  expect(await status()).toBe('COMPLETED');
  expect([(await receive(9))['status'], await received()]).toEqual(['error', 40]);
  // A later save of the receipt completes nothing.
  const recalled = await folios('GRN').read(foliounkid);
  recalled.order_detail.mark_po_complete = false;
  await saveFolio(recalled);
  expect(await status()).toBe('COMPLETED');
  const [{ reasonunkid: voidreasonunkid }] = await data<Fields[]>('reason/getreasonlist', { id: 6 });
  await call('folio/void', { foliounkid, voidreasonunkid });
  expect(await status()).toBe('APPROVED');
  expect([(await receive(9))['status'], await received()]).toEqual(['success', 9]);
});
