/*
 * Drives sales, changes and voids through a test till with a demo back office, and reads there
 * what the tax office has heard: command ids in the printer's journal, or e-invoice subjects in
 * the outbox. A road takes an order that was just taken and has it paid in its own way; the table
 * test runs each road, then changes and voids the order. The later tests cover refused or failed
 * messages, a change from portal to printer, a reprint and notes that have aged. Settings and
 * faults have to be in place before the save they are meant for. Telling may outlast the save,
 * hence the polling.
 */
import { TestBed } from '@angular/core/testing';
import { RequestError } from '../../../core/api/server-reply.ts';
import type { PeripheralDevice } from '../../../core/records/master-data.ts';
import { PrintService } from '../../../print/print.service.ts';
import { ContactlessOrderService } from '../../../services/online-orders/contactless-order.service.ts';
import type { QueueEntry } from '../../../services/online-orders/online-topics.ts';
import { OrderActions } from '../../../services/order-actions/order-actions.service.ts';
import { demo } from '../../../testing/back-office.ts';
import {
  closeTill,
  fault,
  foliosOf,
  letTimePass,
  refuseOnce,
  type StoredFolio,
  Till,
} from '../../../testing/till.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { type OrderRecord, VoidKind } from '../../engine/order-record.ts';
import { answer } from '../../items/taking-order.fixture.ts';
import { OrderPrinter } from '../../ports.ts';
import { CutOffSaves } from '../cut-off-saves.ts';
import { OutsideBooks } from '../outside-books.ts';
import { OwedReceipts } from '../owed-receipts.ts';
import { voidOrders } from '../voiding.fixture.ts';

/**
 * Gets an order that isn't paid yet. When it resolves, the tax office may still be waiting to
 * hear, so callers poll.
 */
type Road = (till: Till, order: OrderRecord) => Promise<unknown>;

/**
 * Merged into the company's settings, this has `TaxMemory` keep answers where there is a printer.
 * The printer itself comes from the terminal's mapping.
 */
const FISCAL_PRINTER = { FiscalQREnabled: 1 };
/** The terminal has two, and the other one prints. */
const SWITCHED_OFF = {
  devicetype: 'FISCALPRINTER',
  fiscalip: '127.0.0.99',
  fiscalport: '3041',
} as object as PeripheralDevice;
const PORTAL = { IsEinvoicePortal: 1 };

/** The receipts' orders, as they were handed to the printer. */
const receipts: OrderRecord[] = [];
const printer = { printingWrapper: (_: string, order: OrderRecord) => void receipts.push(order) };

const settle: Road = (till, data) =>
  till.orderOp.settleOrder(
    { action: 'CHANGE', data: till.pay(data), settleOrderWithPrint: true },
    data.guestdata.guestunkid,
  );

/**
 * Just the first order carries a tax number, so the same two settlements make two vouchers at the
 * printer but one invoice at the portal.
 */
const settleTwo: Road = async (till, order) => {
  // Both are stored unpaid first, as the settlement below names them by their folio ids.
  const orders = [await till.save(order), await till.save(await till.take())];
  // The empty `orderdata` marks a bulk settlement, which brings no more than payments:
  // `TaxOffice.look` then completes the order from the back office's copy.
  const bare = orders.map(({ guestdata, ...parts }) => {
    // `pay` gets a copy of the header, so that fields it sets there don't end up in the saved one.
    const { paymentdata } = till.pay({ guestdata: { ...guestdata }, ...parts });
    return [
      guestdata.guestunkid,
      { guestdata: { ...guestdata, generateReceiptNo: 1 }, orderdata: [], paymentdata },
    ];
  });
  const ids = orders.map(({ guestdata }) => guestdata.foliounkid).join();
  await till.orderOp.settleMultipleOrders(
    Object.fromEntries(bare) as Record<string, OrderRecord>,
    ids,
    till.tender('CASH'),
  );
};

const sellOffline: Road = async (till, order) => {
  till.setOnline(false);
  await till.save(till.pay(order));
  await till.synchronise();
};

/**
 * The fault has to be set before the save whose reply it swallows. Synchronising twice gives a
 * repeated sale the chance to show.
 */
const loseAnswer: Road = async (till, order) => {
  await fault('order/save', 'lose-reply');
  await till.save(till.pay(order));
  await till.synchronise();
  await till.synchronise();
};

/** The back office has it, and the order screen has died before it heard so. */
const giveUp: Road = async (till, order) => {
  // Goes straight to the API, past the till's own save, so the order is stored without the order
  // screen having taken part.
  await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: till.pay(order) });
  await TestBed.inject(CutOffSaves).giveUp({ ...order, draft: 1 });
};

/**
 * Sells the guest's own order from the queue, not the one the test took; that one lends it just
 * the tax number.
 */
const acceptFromPhone: Road = async (_, { guestdata }) => {
  await demo('play', { as: 'guest', do: 'enable' });
  const call = { as: 'guest', do: 'order', place: 'Take away', paid: true };
  const { data } = await demo<{ data: QueueEntry }>('play', call);
  data.orderInfo.guestdata.gstin_number = guestdata.gstin_number;
  expect(await TestBed.inject(ContactlessOrderService)._acceptOrder(data)).toBe(true);
};

afterEach(async () => {
  await demo('fiscal', undefined, 'DELETE');
  await closeTill();
});

/** What isn't paid yet may get a voucher, too, which is none for the tax office. */
const NON_FISCAL = 9;
/**
 * Keeps the journal's order: an unpaid bill's 9, a sale and its void read as [14, 16].
 */
const commands = async (): Promise<unknown[]> =>
  (await demo<{ command: { CommandId: number } }[]>('table/fiscal_journal'))
    .map(({ command }) => command.CommandId)
    .filter((id) => id !== NON_FISCAL);
const invoices = async (): Promise<unknown[]> =>
  (await demo<{ channel: string; subject: string }[]>('outbox'))
    .filter(({ channel }) => channel === 'E-INVOICE')
    .map(({ subject }) => subject);

// The number is how many sales the tax office should hear of. The settings are part of the title,
// since some roads run with both.
it.each<[string, object, Road, number]>([
  ['a settlement over a list', FISCAL_PRINTER, settle, 1],
  ['a settlement of two orders at once', FISCAL_PRINTER, settleTwo, 2],
  ['a sale without a network', FISCAL_PRINTER, sellOffline, 1],
  ['a sale whose answer got lost', FISCAL_PRINTER, loseAnswer, 1],
  ['a sale that was given up too late', FISCAL_PRINTER, giveUp, 1],
  ["a guest's order that he has paid", FISCAL_PRINTER, acceptFromPhone, 1],
  ['a settlement over a list', PORTAL, settle, 1],
  ['a settlement of two orders at once', PORTAL, settleTwo, 1],
  ['a sale without a network', PORTAL, sellOffline, 1],
])('the tax office hears once of %s (%j), and of its void', async (_, company, sell, sales) => {
  // The list is shared by all cases, so the receipts of the case before would be checked again.
  receipts.length = 0;
  // The stub replaces the whole `OrderPrinter`. A further method that these roads come to call
  // must be named here, or the call finds no function.
  const quiet = ['printKot', 'printCheckersKot', 'printLabels', 'openCashDrawer', 'warmUp'];
  const rest = Object.fromEntries(quiet.map((name) => [name, () => undefined]));
  const till = await Till.open('manager', [{ provide: OrderPrinter, useValue: { ...printer, ...rest } }]);
  const companySetting = { ...till.storage.read('companySetting')!, ...company };
  till.storage.add('companySetting', companySetting);
  // Compared by identity: a row must pass the constant itself, as an equal object would count as
  // the portal.
  const isPrinter = company === FISCAL_PRINTER;
  if (isPrinter) {
    const printers = [SWITCHED_OFF, await demo<PeripheralDevice>('fiscal', {})];
    till.storage.add('APP_terminalMapping', printers);
  }
  const heard = isPrinter ? commands : invoices;
  const [sale, itsVoid] = isPrinter ? [14, 16] : ['Invoice', 'Cancellation'];

  const order = await till.take();
  // Set before the sale, because `cancelInvoices` asks the portal for nothing unless one of the
  // headers has a tax number.
  order.guestdata.gstin_number = 'TAX-9';
  await sell(till, order);
  // With two sales this waits for [14, 14]. A sale told again later shows up below, where the
  // whole list is compared once more.
  await expect.poll(heard).toEqual(Array(sales).fill(sale));
  const answered = async () =>
    (await demo<StoredFolio[]>('table/folio?state=settled')).filter(({ guestdata }) => guestdata.FISCAL);
  await expect.poll(answered).toHaveLength(sales);
  for (const { guestdata } of receipts) expect(guestdata.FISCAL).toBeTruthy();

  // One order is voided even where two were sold, so [14, 14] becomes [14, 14, 16].
  const [sold] = await answered();
  // Any later change of the order is no sale.
  const [changed] = await till.orderOp.getOrderUnConditionally(sold.guestdata);
  changed.guestdata.remarks = 'Sent the lost hat after them';
  expect(await foliosOf(await till.save(changed))).toMatchObject([{ state: 'settled' }]);
  await voidOrders(till, [changed]);
  await expect.poll(heard).toEqual([...Array<unknown>(sales).fill(sale), itsVoid]);
  // Until the printer's answer is here, too, the void would be told again in the next test.
  const isUnanswered = () => till.storage.read('toldSales')?.some(([, told]) => told.isVoidSent);
  await expect.poll(isUnanswered).toBeFalsy();
});

it('the portal hears at the next save of what it missed, and of an invoice that is asked for late', async () => {
  const till = await Till.open();
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, ...PORTAL });
  const paid = await till.save(till.pay(await till.take()));
  // Reads the order afresh each time, so that each change builds on what the save before has
  // stored.
  const changed = async (more: object) => {
    const [order] = await till.orderOp.getOrderUnConditionally(paid.guestdata);
    Object.assign(order.guestdata, { updated: 1, ...more });
    await till.save(order);
  };
  // Meets the first change's request; the one after it gets through and makes up for the invoice.
  await fault('servicecontroller/sendportaldata', 'http', { status: 500 });
  await changed({ gstin_number: 'TAX-9' });
  const notices = () => JSON.stringify([...document.querySelectorAll('ion-toast')].map((one) => one.message));
  await expect.poll(notices).toContain(`#${paid.guestdata.display_order_no}`);
  expect(await invoices()).toEqual([]);
  await changed({ remarks: 'The invoice, please' });
  await changed({ remarks: 'Thank you' });
  // Two more saves, one invoice: the last change finds it already told.
  expect(await invoices()).toEqual(['Invoice']);
  await expect.poll(notices).not.toContain(`#${paid.guestdata.display_order_no}`);
});

it.each([
  ['cancelled', ['Invoice', 'Cancellation']],
  ['named to the user, where the back office refuses to cancel it', ['Invoice']],
])('the invoice of a bill is %s when that is paid anew at a till with a printer', async (_, heard) => {
  const till = await Till.open();
  // Both roads are switched on, but the first save still goes to the portal, as no printer is
  // mapped until later.
  const companySetting = { ...till.storage.read('companySetting')!, ...PORTAL, ...FISCAL_PRINTER };
  till.storage.add('companySetting', companySetting);
  const order = till.pay(await till.take());
  order.guestdata.gstin_number = 'TAX-9';
  const { guestdata } = await till.save(order);
  expect(await invoices()).toEqual(['Invoice']);

  // The other till has never heard of it.
  till.storage.add('toldSales', []);
  till.storage.add('APP_terminalMapping', [await demo<PeripheralDevice>('fiscal', {})]);
  // A single expected subject means that no cancellation follows the invoice.
  const isRefused = heard.length === 1;
  if (isRefused) await refuseOnce('servicecontroller/docancelirn', 'Too late.');
  const [bill] = await till.orderOp.getOrderUnConditionally(guestdata);
  // The old payment stays in the bill as a voided line, and the card payment comes on top of it.
  Object.assign(bill.paymentdata[0], { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });
  await till.save(till.pay(bill, 'CARD'));
  // Expected in both cases: a refused cancellation is noted as a standing invoice and doesn't keep
  // the printer from its voucher.
  await expect.poll(commands).toEqual([14]);
  expect(await invoices()).toEqual(heard);
  // The invoice counts as standing until this message has been read, so it has to be answered.
  if (isRefused) await answer('Have it voided there', 'OK');
});

it('a receipt that is printed again has the code that was missing on the first', async () => {
  const till = await Till.open();
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, ...PORTAL });
  const order = till.pay(await till.take());
  order.guestdata.gstin_number = 'TAX-9';
  await fault('servicecontroller/sendportaldata', 'http', { status: 500 });
  const { guestdata } = await till.save(order);
  expect(await invoices()).toEqual([]);
  const print = vi.spyOn(TestBed.inject(PrintService), 'printingWrapper').mockResolvedValue(undefined);
  await TestBed.inject(OrderActions).print(guestdata);
  expect(await invoices()).toEqual(['Invoice']);
  // The second argument is the order as handed to the printer, which by then must carry the
  // portal's answer.
  expect(print.mock.lastCall?.[1].guestdata.FISCAL).toBeTruthy();
});

it('a settlement that is heard of a day later is told, and prints nothing more', async () => {
  const till = await Till.open();
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, ...PORTAL });
  const order = till.pay(await till.take());
  order.guestdata.gstin_number = 'TAX-9';
  const owedReceipts = TestBed.inject(OwedReceipts);
  // The back office stores the settlement, yet the sender sees a request without an answer, so the
  // note of the owed receipt has to remain.
  const settled = owedReceipts.sendNoted({ orders: [order], receipt: 'wanted' }, async () => {
    await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: order });
    throw new RequestError(0, 'No answer');
  });
  await expect(settled).rejects.toThrow('No answer');
  // 25 hours, just past the day within which a receipt would still be printed.
  letTimePass(25 * 60 * 60_000);
  await owedReceipts.settle();
  expect([await invoices(), till.printed]).toEqual([['Invoice'], []]);
});

it('what the portal has refused for a week is not sent for ever', async () => {
  const till = await Till.open();
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, ...PORTAL });
  // Nine failures outlast the save and both later attempts, so that no request gets through by
  // chance.
  await fault('servicecontroller/sendportaldata', 'http', { status: 500, times: 9 });
  const order = till.pay(await till.take());
  order.guestdata.gstin_number = 'MISTYPED';
  await till.save(order);
  const notesAfter = async (days: number) => {
    letTimePass(days * 24 * 60 * 60_000);
    await TestBed.inject(OutsideBooks).settle();
    return till.storage.read('unheardOrders');
  };
  // After 3 days the order is still noted for another try; the next 8 days alone exceed the week,
  // and the note goes.
  expect(await notesAfter(3)).toHaveLength(1);
  expect(await notesAfter(8)).toEqual([]);
});
