/*
 * Runs a till against a demo back office whose fiscal printer can be removed, slowed or made to
 * lose messages, and checks that each paid order ends up in the printer's table of sales as it
 * should. Tests open a house, sell, and set a fault before the request it is meant to hit. They
 * then play the user, who answers the notice or reads the message. The table `tax_sale` is what
 * counts in the end, while `unheardOrders` in the till's storage shows what is still to be told.
 * Most expectations poll, since vouchers, late answers and notices arrive after the save has
 * returned.
 */
import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import type { PeripheralDevice } from '../../../core/records/master-data.ts';
import { demo } from '../../../testing/back-office.ts';
import { closeTill, fault, type House, HOUSES, type StoredFolio, Till } from '../../../testing/till.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { isLive } from '../../engine/line-facts.ts';
import { type OrderRecord, VoidKind } from '../../engine/order-record.ts';
import { missingAnswer } from '../../engine/outside/tax-office.ts';
import { Random } from '../../engine/testing/random-order.fixture.ts';
import { answer } from '../../items/taking-order.fixture.ts';
import { OutsideBooks } from '../outside-books.ts';
import { voidOrders } from '../voiding.fixture.ts';
import { askedAfter, notices, sayWhetherItCameOut, tapAnswer, wordsOf } from './tax-printer.fixture.ts';
import { TaxPrinter } from './tax-printer.ts';

/**
 * A row of the printer's own table. `receiptno` ties it to an order, and several rows may bear the
 * same one after corrections.
 */
interface Sale {
  receiptno: string;
  amount: number;
  voided: boolean;
}

const STANDING = 'Have it voided there';
let till: Till;

/**
 * Has to run before anything is sold: it switches the fiscal printing on in the company settings
 * and maps the demo's printer to this terminal. The spread keeps the other settings as the house
 * has them.
 */
async function openHouse(house: House = 'device'): Promise<void> {
  till = await Till.openIn(house);
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, FiscalQREnabled: 1 });
  till.storage.add('APP_terminalMapping', [await demo<PeripheralDevice>('fiscal', {})]);
}

// Notices hang in the document, outside the till, so they would be found by the next test's
// `askedAfter`. The printer is removed as well, and `openHouse` sets up a new one.
afterEach(async () => {
  for (const notice of notices()) notice.remove();
  await demo('fiscal', undefined, 'DELETE');
  await closeTill();
});

const standing = async () => (await demo<Sale[]>('table/tax_sale')).filter(({ voided }) => !voided);
/**
 * Sorted by number, so that an expectation doesn't depend on the order in which the printer got
 * the vouchers.
 */
const sales = async () => (await standing()).map(({ amount }) => amount).sort((a, b) => a - b);
const sell = async (quantity: number) => till.save(till.pay(await till.take(quantity), 'CARD'));
/**
 * Takes the order as it is stored now. The object that a test got from `sell` lacks whatever was
 * stored with the order later, such as a late answer.
 */
const reread = async (order: OrderRecord) => (await till.orderOp.getOrderUnConditionally(order.guestdata))[0];
const catchUp = () => TestBed.inject(OutsideBooks).settle();
/**
 * All the notices' texts in one string, which is empty when none is up.
 */
const shown = () => notices().map(wordsOf).join();

it.each(['Yes', 'No'] as const)(
  'a sale without an answer is told once, if the user says "%s" rightly, and the next guest waits for neither',
  async (said) => {
    await openHouse();
    // With "lose-reply" the printer books the sale and the till doesn't hear of it; with
    // "lose-request" the sale doesn't reach the printer. So "Yes" and "No" are the true answers.
    await fault('fiscal', said === 'Yes' ? 'lose-reply' : 'lose-request');
    const order = await sell(1);
    const next = await sell(2);
    // The second sale is booked in both cases. The first adds to it where just the reply was lost,
    // hence 2 for "Yes" and 1 for "No".
    const known = said === 'Yes' ? 2 : 1;
    expect(await sales()).toHaveLength(known);
    await catchUp();
    // Settling twice must not send the unanswered sale again, as the user hasn't said yet whether
    // it came out.
    await catchUp();
    expect(await sales()).toHaveLength(known);
    await sayWhetherItCameOut(said);
    // After "No" the first sale goes out again, which makes 1 into 2. After "Yes" it stays at the
    // 2 that were there.
    await expect.poll(sales).toHaveLength(2);
    await catchUp();
    expect(await sales()).toHaveLength(2);
    await voidOrders(till, [await reread(next)]);
    await expect.poll(sales).toHaveLength(1);
    await voidOrders(till, [await reread(order)]);
    // Its code got lost with the answer.
    if (said === 'Yes') await answer(STANDING, 'OK');
    else await expect.poll(sales).toEqual([]);
  },
);

it('from a printer that is off, no more than two sales leave a question, and the others follow once it answers', async () => {
  await openHouse();
  await demo('fiscal', undefined, 'DELETE');
  const orders = [await sell(1), await sell(2), await sell(3), await sell(4)];
  const [first, second, third, fourth] = orders.map(({ guestdata }) => `#${guestdata.display_order_no}`);
  // The first order is asked after, with its amount, and the third and fourth are listed at the
  // end as waiting. `[^]*` also matches line breaks.
  await expect.poll(shown).toMatch(new RegExp(`${first}, [^]*: ${third}, ${fourth}$`));
  await demo('fiscal', {});
  await catchUp();
  // The printer is back, yet nothing has been sent to it: the line still counts as off, and
  // settling alone doesn't change that.
  expect(await demo('table/fiscal_journal')).toEqual([]);
  await sayWhetherItCameOut('No');
  // The answer lets the line try again. The first sale goes out anew, and once the printer has
  // answered, the third and fourth follow, which makes three. The second still waits for its own
  // question.
  await expect.poll(sales).toHaveLength(3);
  await expect.poll(askedAfter).toContain(second);
  expect(shown()).not.toContain(third);
  await sayWhetherItCameOut('No');
  await expect.poll(sales).toHaveLength(4);
  await expect.poll(shown).toBe('');
});

it('a printer that is off is tried with one sale now and then', async () => {
  await openHouse();
  // Set before the sales, because the timer takes its length at the moment the line goes off.
  TestBed.inject(TaxPrinter).timing.rest = 500;
  await demo('fiscal', undefined, 'DELETE');
  for (const quantity of [1, 2]) await sell(quantity);
  await demo('fiscal', {});
  await sell(3);
  // The third sale is the one that gets through after the rest. The first two have left without an
  // answer, so they stay questions and aren't sent again.
  await expect.poll(sales).toHaveLength(1);
});

it('a bill that is paid before it has reached the printer is sold once', async () => {
  await openHouse();
  const unpaid = await till.save(await till.take());
  await till.save(till.pay(unpaid, 'CARD'));
  // Both the unpaid bill and the paid one reach the printer, hence two entries in the journal, but
  // just the paid one is a sale.
  await expect.poll(() => demo('table/fiscal_journal')).toHaveLength(2);
  expect(await sales()).toHaveLength(1);
});

it('a bill that others go on with, while it waits for its turn after an outage, is sold once', async () => {
  await openHouse();
  const bills = [
    await reread(await till.save(await till.take(2))),
    await reread(await till.save(await till.take())),
  ];
  till.setOnline(false);
  // Pays copies, so that `bills` keep the state from before the outage.
  for (const bill of bills) await till.save(till.pay(structuredClone(bill), 'CARD'));
  await fault('fiscal', 'hold');
  await till.synchronise();
  // The fault leaves the list once a request has met it. From here the first bill's voucher is
  // being held, and the second bill waits behind it.
  await expect.poll(() => demo('faults')).toEqual([]);
  const longer = till.addLine(await reread(bills[1]));
  // Stores the longer bill straight through the back office's interface, as another till would,
  // without this till's own saving.
  await TestBed.inject(OrderApiService).syncOrder({ [longer.guestdata.guestunkid]: longer });
  await demo('faults', undefined, 'DELETE');
  await expect.poll(() => till.storage.read('unheardOrders')).toEqual([]);
  // The first bill's sale. The second is dropped from what this till has to tell, since the order
  // has gone on elsewhere meanwhile.
  expect(await sales()).toHaveLength(1);
  // The other till takes the rest.
  till.storage.add('toldSales', []);
  await till.save(till.pay(await reread(bills[1]), 'CARD'));
  expect(await sales()).toHaveLength(2);
});

it('other tills learn at once of a sale, though one of them has left an answer missing, and the order is open', async () => {
  await openHouse();
  const order = await till.save(await till.take());
  const { foliounkid } = order.guestdata;
  // Puts another till's placeholder for a missing answer on the stored order, and the next step
  // marks the order as open in a tab. `keepAnswer` delays an answer for an order in use just where
  // the placeholder is this till's own, so here the real one has to be stored at once.
  await demo('table/folio', { where: { foliounkid }, set: { guestdata: { FISCAL: missingAnswer(5) } } });
  till.storage.add('lockedOrders', [`${foliounkid} tab`]);
  await till.save(till.pay(await reread(order), 'CARD'));
  expect(await sales()).toHaveLength(1);
  expect((await reread(order)).guestdata.FISCAL).toContain('ControlCode');
});

it('an answer that comes late takes the question back, and has the code for the void', async () => {
  await openHouse();
  // With 100 ms the save gives up while the answer is held, and the question comes up. It is set
  // back to 15 seconds below, or the void might run out of time too.
  TestBed.inject(TaxPrinter).timing.patience = 100;
  await fault('fiscal', 'hold');
  const order = await sell(1);
  await expect.poll(askedAfter).toContain(order.guestdata.display_order_no);
  // Lets the held answer go. It is still awaited, since nobody has said "No", so it replaces the
  // placeholder and brings the code that the void needs.
  await demo('faults', undefined, 'DELETE');
  await expect.poll(askedAfter).toBeUndefined();
  TestBed.inject(TaxPrinter).timing.patience = 15_000;
  await voidOrders(till, [await reread(order)]);
  await expect.poll(sales).toEqual([]);
});

it('names a sale that stands twice, since its answer came after the user had seen nothing, until that is read', async () => {
  await openHouse();
  TestBed.inject(TaxPrinter).timing.patience = 100;
  await fault('fiscal', 'hold');
  await sell(1);
  TestBed.inject(TaxPrinter).timing.patience = 15_000;
  await sayWhetherItCameOut('No');
  // The held voucher was booked already, and "No" has sent a second one. When the first answer
  // arrives it is no longer awaited, so `send` marks the sale as standing, and the order stays
  // unheard until the message is read.
  await expect.poll(sales).toHaveLength(2);
  await expect.poll(() => till.storage.read('unheardOrders')).toEqual([]);
  await demo('faults', undefined, 'DELETE');
  await expect.poll(() => till.storage.read('unheardOrders')).toHaveLength(1);
  await answer(STANDING, 'OK');
  await expect.poll(() => till.storage.read('unheardOrders')).toEqual([]);
});

/**
 * The delay of 1500 ms is longer than the patience of 700 in the test below, so that answer comes
 * late rather than not at all.
 */
const FAULTS: [string, object?][] = [
  ['lose-request'],
  ['lose-reply'],
  ['delay', { ms: 1500 }],
  ['http', { status: 500 }],
];

/**
 * Changes the order it is given. Payments stay in the list, marked as void, and those that are
 * void already are left as they are.
 */
const withoutPayments = (order: OrderRecord): OrderRecord => {
  for (const payment of order.paymentdata.filter(isLive))
    Object.assign(payment, { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });
  return order;
};

/** What may be done to a paid order. */
const CORRECTIONS: ((order: OrderRecord) => Promise<unknown>)[] = [
  (order) => till.save(till.pay(till.addLine(order), 'CARD')),
  (order) => till.save(till.pay(withoutPayments(order), 'CARD')),
  (order) => till.save(till.addLine(withoutPayments(order))),
  (order) => voidOrders(till, [order]),
];

/** The user reads each message at once. Gives the numbers of the orders of which a sale can't be voided from here. */
function readMessages(): Set<string> {
  const named = new Set<string>();
  const read = () => {
    for (const message of document.querySelectorAll('alert-modal')) {
      const [ok, other] = message.querySelectorAll('ion-button');
      // A second button makes it a question, which isn't for this reader to answer.
      if (other) continue;
      // The match ends in a digit, so punctuation behind the number is left out.
      const number = /voided there: #(\S*\d)/.exec(message.textContent)?.[1];
      if (number) named.add(number);
      ok?.click();
    }
  };
  const reading = setInterval(read, 50);
  onTestFinished(() => clearInterval(reading));
  return named;
}

/** He answers what he is asked as he finds it in the printer. */
async function lookAtPrinter(): Promise<void> {
  const asked = askedAfter();
  if (!asked) return;
  // From "#D1-1, -25.18" come the number "D1-1" and the sum "-25.18". A minus means that the
  // voucher for a void is asked after.
  const [, number, sum] = /#(\S+), (\S+)/.exec(asked)!;
  const folios = await demo<StoredFolio[]>('table/folio');
  const order = folios.find(({ guestdata }) => guestdata.display_order_no === number)!;
  const isHeld = (await standing()).some(
    ({ receiptno, amount }) => receiptno === order.guestdata.receiptno && amount === Math.abs(Number(sum)),
  );
  // Compares `isHeld` with whether the sum is positive. For 25.18 a sale that is held gives "Yes".
  // For -25.18 a sale that is still held means the void hasn't come out, so "No", and one that is
  // gone gives "Yes". The question may have changed during the requests above, which `tapAnswer`
  // checks.
  tapAnswer(asked, isHeld === Number(sum) > 0 ? 'Yes' : 'No');
}

it.each((Object.keys(HOUSES) as House[]).map((house, index) => [house, index + 1] as const))(
  'all sales are told once where the %s numbers the orders, whatever becomes of the vouchers',
  async (house, seed) => {
    await openHouse(house);
    TestBed.inject(TaxPrinter).timing.patience = 700;
    const random = new Random(seed);
    const orders: OrderRecord[] = [];
    const named = readMessages();
    for (let step = 0; step < 12; step++) {
      await demo('faults', undefined, 'DELETE');
      if (random.oneIn(2)) await fault('fiscal', ...random.of(FAULTS));
      if (random.oneIn(2)) await lookAtPrinter();
      // Gives 0, false or an order read afresh. Without one, or with a voided one, the step makes
      // a new sale.
      const earlier = orders.length && random.oneIn(2) && (await reread(random.of(orders)));
      if (!earlier || earlier.guestdata.isvoid) {
        orders.push(await sell(random.int(1, 9)));
        continue;
      }
      const correct = random.of(CORRECTIONS);
      // A late answer may have been stored with the order meanwhile, which has to be opened again then.
      await correct(earlier).catch(async () => correct(await reread(earlier)));
    }
    await demo('faults', undefined, 'DELETE');
    TestBed.inject(TaxPrinter).timing.patience = 15_000;
    // Each round answers one question at most and then lets the till go on, so it is polled until
    // nothing is left untold.
    const settled = async () => {
      await lookAtPrinter();
      await catchUp();
      return till.storage.read('unheardOrders');
    };
    await expect.poll(settled, { timeout: 30_000 }).toEqual([]);

    const held = await standing();
    for (const order of await demo<StoredFolio[]>('table/folio')) {
      const { receiptno, display_order_no } = order.guestdata;
      // Skips folios that this run didn't make.
      if (!orders.some(({ guestdata }) => guestdata.foliounkid === order.foliounkid)) continue;
      const amounts = held.filter((sale) => sale.receiptno === receiptno).map(({ amount }) => amount);
      const total = till.orderOp.calculateOrderAmount(await reread(order)).finalTotal;
      // A settled order owes one sale of its present total; any other owes none, as its earlier
      // sales should have been voided.
      const due = order.state === 'settled' ? [total] : [];
      const isNamed = named.has(display_order_no);
      // A named order may hold more than is due. If 25.18 couldn't be voided and 50.36 replaced
      // it, both stand, and just 50.36 must be among them. For the others the list has to match
      // exactly.
      expect(amounts, display_order_no).toEqual(isNamed ? expect.arrayContaining(due) : due);
    }
  },
  60_000,
);
