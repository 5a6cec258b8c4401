import type { Type } from '@angular/core';
import { TestBed, type ComponentFixture } from '@angular/core/testing';
import fc from 'fast-check';
import { page } from 'vitest/browser';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { sameId, type Id, type Numeric } from '../../../core/records/values.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import * as defaults from '../../../services/inventory/engine/defaults.ts';
import { createDefaultGRN, toFolio } from '../../../services/inventory/engine/folio.ts';
import { createDefaultIndent, newIndentLine } from '../../../services/inventory/engine/indent.ts';
import type { ItemCatalog } from '../../../services/inventory/engine/item-catalog.ts';
import {
  calculateSubTotal,
  createDefaultML,
  newMarketLine,
} from '../../../services/inventory/engine/market-list.ts';
import { getTranDetail } from '../../../services/inventory/engine/pricing.ts';
import type { StockVoucher, Vendor, VoucherLine } from '../../../services/inventory/engine/records.ts';
import * as vouchers from '../../../services/inventory/engine/stock-vouchers.ts';
import { computeTransfer } from '../../../services/inventory/engine/transfer.ts';
import { GrnService } from '../../../services/inventory/grn.service.ts';
import { IndentService } from '../../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import { MarketListService } from '../../../services/inventory/market-list.service.ts';
import { PurchaseOrderService } from '../../../services/inventory/purchase-order.service.ts';
import { author, outletId, workingDay } from '../../../services/inventory/setup.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { loadPage, type PageName } from '../../../shell/pages.ts';
import { demo } from '../../../testing/back-office.ts';
import { button } from '../../../testing/dialog-gestures.ts';
import { signIn } from '../../../testing/sign-in.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import type { DocumentRegister } from './document-register.ts';
import type { FormDefinition } from './form-definition.ts';

interface Drawn {
  item: InventoryItem;
  unitunkid: Id;
  quantity: number;
  /** In that unit. */
  price: number;
}

let catalog: ItemCatalog;
let vendor: Vendor;
let otherStore: Id;

const get = <Service>(token: Type<Service>) => TestBed.inject(token);
const unitOf = ({ item, unitunkid }: Drawn) => vouchers.unitFields(catalog, item.itemmasterunkid, unitunkid)!;

function pricedLines(drawn: Drawn[]) {
  return drawn.map(({ item, unitunkid, quantity: qty, price: rate }, at) => {
    const { name, itemmasterunkid: linkmappingunkid, taxgroupunkid } = item;
    const discount = { ...defaults.noDiscount(), discountValue: at % 2 ? 7.5 : 0 };
    const fields = { name, linkmappingunkid, taxgroupunkid, unitunkid, qty, rate, discount };
    const line = defaults.newPurchaseLine(fields, author().now);
    getTranDetail(line, storedMaster, catalog);
    return line;
  });
}

async function saveFolio(drawn: Drawn[], type: 'GRN' | 'GR'): Promise<Id> {
  const folio = createDefaultGRN(author(), type);
  Object.assign(folio.order_detail, { vendor: vendor.id, vendor_name: vendor.name, vendor_invoice_no: 'A1' });
  folio.item_detail = pricedLines(drawn);
  const sent = toFolio(folio, catalog, storedMaster.digits, author());
  return (await get(GrnService).saveGrnDetail(sent)).foliounkid;
}

async function saveVoucher<Line extends VoucherLine>(
  drawn: Drawn[],
  blank: (by: defaults.Author) => StockVoucher<Line>,
  compute: (line: Line, digits: number) => void,
  own: object = {},
): Promise<Id> {
  const voucher = blank(author());
  const ids = drawn.map(({ item }) => item.itemmasterunkid);
  const levels = await get(InventoryApiService).getStockDetail(workingDay(), ids, outletId(), 1);
  const header = { filterdate: workingDay(), voucher_time: '12:00:00', ...own };
  Object.assign(voucher.voucher_detail, header);
  voucher.item_detail = drawn.map((one, at) => {
    const { item, quantity, price } = one;
    const bookstock = levels[at].stock_on_hand;
    const fields = { quantity, price, physicalstock: quantity, bookstock, quantitytype: 1 };
    const fresh = { ...vouchers.newVoucherLine(item, catalog, author()), ...unitOf(one), ...fields };
    const line = fresh as unknown as Line;
    compute(line, storedMaster.digits);
    return line;
  });
  return (await get(InventoryApiService).savePhysicalStock(voucher)).voucherId;
}

/** How each kind is written for the first time. */
const KINDS: Partial<Record<PageName, (drawn: Drawn[]) => Promise<Id>>> = {
  PurchaseOrderPage(drawn) {
    const order = defaults.createDefaultPo(author());
    order.order_detail.vendor = vendor.id;
    order.item_detail = pricedLines(drawn);
    return get(PurchaseOrderService).savePo(order);
  },
  GoodReceiptNotePage: (drawn) => saveFolio(drawn, 'GRN'),
  GoodsReturnPage: (drawn) => saveFolio(drawn, 'GR'),
  IndentPage(drawn) {
    const indent = createDefaultIndent(author());
    indent.indent_detail.to_outletunkid = otherStore;
    indent.item_detail = drawn.map((one) => ({
      ...newIndentLine(one.item, catalog, author().now),
      ...unitOf(one),
      quantity: one.quantity,
    }));
    return get(IndentService).saveIndentDetail(indent);
  },
  StockTransferPage: (drawn) =>
    saveVoucher(drawn, defaults.createDefaultStockT, computeTransfer, { to_outletunkid: otherStore }),
  PhysicalStockPage: (drawn) =>
    saveVoucher(drawn, defaults.createDefaultPhysicalStock, vouchers.computeCount),
  StockAdjustmentPage: (drawn) =>
    saveVoucher(drawn, defaults.createDefaultStockAdjustment, vouchers.computeAdjustment),
  ManufacturingPage: (drawn) =>
    saveVoucher(drawn, defaults.createDefaultManufacture, vouchers.computeProduction),
  MarketListPage(drawn) {
    const list = createDefaultML(author());
    list.item_detail = drawn.map((one) => {
      const line = { ...newMarketLine(one.item, catalog, author().now), ...unitOf(one) };
      Object.assign(line, { qty: one.quantity, rate: one.price });
      calculateSubTotal(line, storedMaster, catalog);
      return line;
    });
    return get(MarketListService).saveMarketList(list);
  },
};

// prettier-ignore
const WORTH = [
  'quantity', 'qty', 'auth_qty', 'physicalstock', 'price', 'rate', 'amount', 'subtotal', 'unitunkid', 'item', 'unit',
];

/** All that the back office makes of a document: its figures, its total, and what it does to the stock. */
async function worthOf(id: Id) {
  const [{ body, total }] = await demo<{ body: Record<string, unknown>; total: Numeric }[]>(
    `table/document?id=${id}`,
  );
  const moves = await demo<object[]>(`table/stock_move?document=${id}`);
  const parts = [
    ...Object.values(body),
    ...Object.values((body['order'] ?? {}) as Record<string, unknown>),
    moves,
  ];
  const rows = parts.filter(Array.isArray).flat() as Record<string, unknown>[];
  const figures = rows.map((row) => WORTH.map((field) => Number(row[field] ?? 0)));
  return { total: Number(total), figures };
}

let shown: ComponentFixture<object> | undefined;

async function open<Page>(name: PageName, params: object = {}): Promise<Page> {
  shown?.destroy();
  shown = TestBed.createComponent((await loadPage(name)) as Type<object>);
  (shown.nativeElement as HTMLElement).classList.add('ion-page');
  Object.assign(shown.componentInstance, params);
  shown.autoDetectChanges();
  return shown.componentInstance as Page;
}

const idle = () => expect.poll(() => document.querySelector('.loader, .screen-shield')).toBeNull();

async function recallAndSave(name: PageName, id: Id, change: (form: FormDefinition) => unknown) {
  const setRoot = vi.spyOn(get(NavigatorService), 'setRoot').mockResolvedValue();
  const { register } = await open<{ register: DocumentRegister<object> }>(name);
  const find = () => register.list.shown.find((row) => sameId(row.id, id));
  await expect.poll(find).toBeDefined();
  await register.select(find()!, true);
  await register.run(register.actions.find(({ label }) => label === 'Recall')!);
  const [formPage, params] = setRoot.mock.lastCall!;
  setRoot.mockClear();

  const view = await open<{ form?: FormDefinition; entry?: { form: FormDefinition } }>(formPage, params);
  await idle();
  await change((view.form ?? view.entry?.form)!);
  await idle();
  get(AlertService).popAlert();
  await button('Save').click();
  // A count that has gone to a day stays beside the stock of that morning.
  const before = button('Before they came or went');
  await expect.poll(() => before.query() ?? setRoot.mock.lastCall).toBeTruthy();
  if (before.query()) await before.click();
  await expect.poll(() => setRoot.mock.lastCall?.[0]).toBe(name);
  await idle();
}

const line = fc.record({
  item: fc.nat(),
  unit: fc.nat(),
  quantity: fc.integer({ min: 1, max: 90_000 }).map((count) => count / 100),
  price: fc.integer({ min: 1, max: 50_000 }).map((count) => count / 100),
});

it(
  'recalled and saved again, no document changes its prices, its total or the stock',
  { timeout: 300_000 },
  async () => {
    await page.viewport(1280, 800);
    await signIn('manager', { outlet: 'Central Store' });
    await demo('table/stock_limit', undefined, 'DELETE');
    catalog = await get(InventoryItemsService).getInventoryData();
    [vendor] = await get(InventoryApiService).getVendorList();
    [{ outletunkid: otherStore }] = await demo<{ outletunkid: Id }[]>('table/outlet?outlettype=BOTH');

    const sameDay = (form: FormDefinition) => {
      const date = form.fields.find((field) => field.type === 'date');
      return date?.set(date.value());
    };
    const holds = fc.asyncProperty(
      fc.uniqueArray(line, {
        minLength: 2,
        maxLength: 6,
        selector: ({ item }) => item % catalog.active.length,
      }),
      async (lines) => {
        // A document that is worth nothing asks before it is saved. Some prices are for a thousandth of the unit.
        fc.pre(lines.some(({ quantity, price }) => quantity * price > 20));
        const drawn = lines.map(({ item: at, unit, quantity, price }): Drawn => {
          const item = catalog.active[at % catalog.active.length];
          const units = catalog.unitsOf(item.itemmasterunkid).filter(({ isActive }) => isActive);
          const { unitunkid } = units[unit % units.length];
          const converted = catalog.convertPrice(item.itemmasterunkid, price, item.unitunkid, unitunkid);
          return { item, unitunkid, quantity, price: converted! };
        });
        for (const [name, write] of Object.entries(KINDS)) {
          const id = await write(drawn);
          const written = await worthOf(id);
          await recallAndSave(name as PageName, id, () => undefined);
          expect([name, await worthOf(id)]).toEqual([name, written]);
          await recallAndSave(name as PageName, id, sameDay);
          expect([name, await worthOf(id)]).toEqual([name, written]);
        }
      },
    );
    await fc.assert(holds, { numRuns: 2, seed: 1, endOnFailure: true });
  },
);
