import { TestBed } from '@angular/core/testing';
import { text } from '../core/texts/text.ts';
import { type OrderRecord, VoidKind } from '../order/engine/order-record.ts';
import { answer, dialogWith } from '../order/items/taking-order.fixture.ts';
import { SettlementDialog } from '../order/ports.ts';
import { selected } from '../order/roads/voiding.fixture.ts';
import { OrderActions } from '../services/order-actions/order-actions.service.ts';
import { RegroupActions } from '../services/regroup/regroup-actions.service.ts';
import { PaymentGatewayService } from '../services/settlement/payment-gateway.service.ts';
import { PaymentJournal } from '../services/settlement/payment-journal.ts';
import { demo } from '../testing/back-office.ts';
import { allClosed, outcome, shown } from '../testing/dialog-gestures.ts';
import { closeTill, fault, foliosOf, Till } from '../testing/till.ts';
import { AlertService } from '../ui/alert/alert.service.ts';
import { ModalService } from '../ui/modal/modal.service.ts';
import { Counter } from './order-screen/order-screen.fixture.ts';
import { BulkSettling } from './shared/bulk-settling.service.ts';

/** The guest has the gateway's page before him, and the waiter has stopped waiting. */
async function leaveCardAtGateway(till: Till): Promise<OrderRecord> {
  const pending = till.pay(await till.take(), 'GATE', { void: VoidKind.failOnlinePayment });
  const order = await till.save(pending);
  const [card] = order.paymentdata;
  const gateway = TestBed.inject(PaymentGatewayService);
  const { data } = await gateway.getPGTranId(gateway.preparePGRequestBody(order, card, card.amount, 'sale'));
  const journal = TestBed.inject(PaymentJournal);
  journal.note(order, [card], { ...card, settleOrderWithPrint: true });
  journal.noteTransaction(card, (data as { transactionID: string }).transactionID);
  journal.clear();
  return order;
}

const actions = () => TestBed.inject(RegroupActions);
const keysOf = ({ guestdata }: OrderRecord) => ({ ...guestdata, foliounkid: guestdata.foliounkid! });

type Road = (order: OrderRecord, other: OrderRecord) => unknown;

/** After each of them, there is less to pay than the card may still bring. Who builds such a road adds it here. */
const ROADS: [string, Road][] = [
  ['a void', (order) => TestBed.inject(OrderActions).voidOrders([selected(order)])],
  ['a split', (order) => actions().splitOrder(keysOf(order))],
  ['a merge', (order, other) => actions().mergeOrders([order, other].map(keysOf))],
  [
    'a transfer of dishes',
    (order) => {
      void actions().transferOrders([order]);
      return answer(text('order.lbl_select_transfer_type'), text('order.lbl_transfer_quantity'));
    },
  ],
  ['another payment', (order) => TestBed.inject(SettlementDialog).open(order)],
  [
    'a payment of several orders',
    (...orders) => TestBed.inject(BulkSettling).settle(orders.map((order) => ({ ...keysOf(order), due: 5 }))),
  ],
];

afterEach(closeTill);

it.each(ROADS)(
  '%s asks about a card that may still be paid, and about none that was declined',
  async (_, road) => {
    const till = await Till.open();
    const journal = TestBed.inject(PaymentJournal);
    const other = await till.save(await till.take());
    const question = text('payment.lbl_card_awaited');
    const start = (order: OrderRecord) => void outcome(Promise.resolve(road(order, other)));
    /** To its own next dialog. */
    const goesOn = async () => {
      await expect.poll(() => journal.awaitedCards, { timeout: 10_000 }).toEqual([]);
      await shown('ion-modal.show-modal');
      TestBed.inject(ModalService).dismissAllOpenModel();
      await allClosed();
    };

    const order = await leaveCardAtGateway(till);
    start(order);
    await answer(question, 'Cancel');
    expect(journal.awaitedCards).toHaveLength(1);
    start(order);
    await answer(question, text('report.lbl_check_again'));
    await answer(question, text('front_common.lbl_continue'));
    await goesOn();

    const declined = await leaveCardAtGateway(till);
    await demo('gateway', { do: 'fail' });
    start(declined);
    await goesOn();
  },
);

it('voids nothing that a card has paid while the user was asked, and prints its receipt', async () => {
  const till = await Till.open();
  const order = await leaveCardAtGateway(till);
  const voiding = TestBed.inject(OrderActions).voidOrders([selected(order)]);
  await dialogWith(text('payment.lbl_card_awaited'));
  await demo('gateway', { do: 'pay-silently' });
  await answer(text('payment.lbl_card_awaited'), text('front_common.lbl_continue'));
  await answer(text('payment.lbl_is_recorded'), 'OK');
  expect(await voiding).toBe(false);
  expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
  await expect.poll(() => till.printed).toContain('settleOrder');
});

it('prints the receipt of a card that pays after all, when what was to be done without it has been cancelled', async () => {
  const till = await Till.open();
  const order = await leaveCardAtGateway(till);
  const voiding = TestBed.inject(OrderActions).voidOrders([selected(order)]);
  await answer(text('payment.lbl_card_awaited'), text('front_common.lbl_continue'));
  await answer('Void or wastage', 'Cancel');
  expect(await voiding).toBe(false);
  await demo('gateway', { do: 'pay-silently' });
  void TestBed.inject(PaymentJournal).tellInterrupted();
  await answer(text('payment.lbl_is_recorded'), 'OK');
  await expect.poll(() => till.printed).toContain('settleOrder');
});

it('prints the receipt of a paid card later, when its order cannot be read at once', async () => {
  const till = await Till.open();
  const { guestdata } = await leaveCardAtGateway(till);
  await demo('gateway', { do: 'pay-silently' });
  await fault('order/get', 'http');
  TestBed.inject(SettlementDialog).showGatewayResult({ status: 'SUCCESS', folioUnkId: guestdata.foliounkid });
  await dialogWith(text('payment.lbl_payment_processed'));
  const journal = TestBed.inject(PaymentJournal);
  await expect.poll(() => till.storage.read('payment-under-way')).toHaveLength(1);
  expect(journal.awaitedCards).toEqual([]);
  void journal.tellInterrupted();
  await answer(text('payment.lbl_is_recorded'), 'OK');
  await expect.poll(() => till.printed).toContain('settleOrder');
});

it('says nothing new while the line is dead, and asks nothing once the order has been paid otherwise', async () => {
  const till = await Till.open();
  const order = await leaveCardAtGateway(till);
  const journal = TestBed.inject(PaymentJournal);
  const tell = vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage');
  await fault('order/get', 'http');
  await journal.tellInterrupted();
  await journal.tellInterrupted();
  expect(tell).not.toHaveBeenCalled();

  const paid = await till.save(till.pay(order));
  void outcome(TestBed.inject(OrderActions).voidOrders([selected(paid)]));
  await shown('ion-modal.show-modal');
  expect(document.body.textContent).not.toContain(text('payment.lbl_card_awaited'));
});

it('waits for a card, though another has paid its part of the order', async () => {
  const { guestdata } = await leaveCardAtGateway(await Till.open());
  const journal = TestBed.inject(PaymentJournal);
  const verdict = { status: 'SUCCESS', folioUnkId: guestdata.foliounkid };
  journal.noteVerdict({ ...verdict, cmnpgtransactionid: 'another' });
  expect(journal.awaitedCards).toHaveLength(1);
  journal.noteVerdict(verdict);
  expect(journal.awaitedCards).toEqual([]);
});

it('names the order whose card is declined after its user has moved on', async () => {
  const { guestdata } = await leaveCardAtGateway(await Till.open());
  const verdict = { status: 'FAIL', folioUnkId: guestdata.foliounkid };
  TestBed.inject(SettlementDialog).showGatewayResult(verdict);
  const { textContent } = await dialogWith(text('payment.lbl_payment_failed'));
  expect(textContent).toContain(guestdata.display_order_no);
});

it('a late card takes its order off the screen, unless somebody has gone on with it', async () => {
  const counter = await Counter.signIn();
  const payLate = async () => {
    await demo('gateway', { do: 'pay-silently' });
    await TestBed.inject(PaymentJournal).tellInterrupted();
    await answer(text('payment.lbl_is_recorded'), 'OK');
  };
  await counter.open(await leaveCardAtGateway(counter.till));
  await payLate();
  await expect.poll(() => counter.order.orderdata).toEqual([]);

  const order = await leaveCardAtGateway(counter.till);
  await counter.open(order);
  await counter.add();
  await payLate();
  const saved = counter.saveEnded();
  await counter.press('Save');
  await saved;
  expect(await foliosOf(order)).toMatchObject([{ state: 'running', orderdata: [{}, {}] }]);
});
