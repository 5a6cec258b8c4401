import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { demo } from '../../../testing/back-office.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { type OrderRecord, VoidKind } from '../../engine/order-record.ts';
import { answer, dialogWith, openDialogs } from '../../items/taking-order.fixture.ts';
import {
  closeTill,
  fault,
  foliosOf,
  letTimePass,
  refuseOnce,
  requestsTo,
  Till,
} from '../../../testing/till.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { voidOrders } from '../voiding.fixture.ts';
import { OutsideBooks } from '../outside-books.ts';
import { trailOf } from '../../engine/settlement/account-trail.ts';
import { CutOffSaves } from '../cut-off-saves.ts';
import { AccountCharges } from './account-charges.ts';
import { AccountPostings } from './account-postings.ts';

const ROOM_101 = 'F-7101|101|Nora Whitlock|2024-05-01|2024-05-03|Double|With breakfast|R-3301';

let till: Till;
beforeEach(async () => {
  till = await Till.open();
});
afterEach(closeTill);

const charges = () =>
  demo<{ kind: string; amount: number; voided: boolean; receiptno?: string }[]>('table/hotel_charge');
const post = (order: OrderRecord) => till.orderOp.postChargesToRoom(order, 'room-service');
const reread = (order: OrderRecord) => till.orderOp.getOrderOnlineData(order.guestdata.foliounkid ?? '');

async function roomOrder(hotel: 'ROOM' | 'LODGE', roominfo = ROOM_101): Promise<OrderRecord> {
  const order = await till.take(1, OrderTypeCode.RoomService);
  Object.assign(order.guestdata, { roominfo, linkpaymentmasterid: till.tender(hotel).paymenttypeunkid });
  return order;
}

function voidPayment(order: OrderRecord): OrderRecord {
  Object.assign(order.paymentdata[0], { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });
  return order;
}

/** The first save is refused after the hotel has been told; the user saves again. */
async function saveTwice(order: OrderRecord): Promise<OrderRecord> {
  await refuseOnce('order/save', 'Try again.');
  await expect(till.save(order)).rejects.toBeDefined();
  return till.save(order);
}

/** The first push is refused after the hotel has been told. */
async function synchroniseTwice(): Promise<void> {
  await refuseOnce('order/saveall', 'Try again.');
  await till.synchronise('error');
  await till.synchronise();
}

describe('posting to a room', () => {
  it('charges the room, settles the order and takes it off the device', async () => {
    const order = await till.save(await roomOrder('ROOM'));
    const { finalTotal } = till.orderOp.calculateOrderAmount(order);
    const posted = await post(order);

    expect(await charges()).toMatchObject([{ amount: finalTotal, receiptno: posted.guestdata.receiptno }]);
    expect(posted.paymentdata[0].description).toBe(
      '101|F-7101|Double|With breakfast|R-3301|Nora Whitlock|Brindlecove Hotel||',
    );
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
    expect(await till.database.getAllOrders()).toEqual([]);
    expect(order.paymentdata).toEqual([]);
  });

  it("takes an order that was begun before the day's close, and leaves dishes in the room", async () => {
    const order = await roomOrder('ROOM');
    Object.assign(order.guestdata, { time: '2020-02-29 23:00:00', linkmasterunkid: 'F-7101' });
    await post(order);
    expect((await foliosOf(order))[0].guestdata.time).not.toContain('2020');
    expect(await requestsTo('frontservice/updateRoomGuestStatus')).toEqual([
      { property: order.guestdata.linkpaymentmasterid, linkmasterunkid: 'F-7101', status: 'DIRTY' },
    ]);
  });

  it('charges what the way of paying costs, once the user has agreed to it', async () => {
    const types = till.storage.read('APP_paymenttype')!;
    const { extrachargeunkid } = Object.values(types).find((type) => Number(type.extrachargeunkid))!;
    const fee = { extrachargeunkid, extrachargetype: '0', extrachargepercent: '5' };
    const hotel = { ...till.tender('ROOM'), ...fee };
    till.storage.add('APP_paymenttype', { ...types, [hotel.paymenttypeunkid]: hotel });
    const order = await roomOrder('ROOM');
    const { finalTotal } = till.orderOp.calculateOrderAmount(order);
    const posting = post(order);
    await answer('Surcharge:(5.000%)', 'Apply');
    await posting;
    const [{ amount }] = await charges();
    expect(amount).toBeCloseTo(finalTotal * 1.05, 1);
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
  });

  it('warns when the answer is lost, and a second attempt charges nothing more', async () => {
    const order = await roomOrder('ROOM');
    await fault('pms:chargepost', 'lose-reply', { times: 99 });
    await fault('order/list', 'lose-request', { times: 99 });
    await expect(post(order)).rejects.toMatchObject({
      message: expect.stringMatching(/may have been charged/) as string,
    });
    await demo('faults', undefined, 'DELETE');
    const { display_order_no } = order.guestdata;
    expect((await post(order)).guestdata.display_order_no).toBe(display_order_no);
    expect(await charges()).toHaveLength(1);
    expect(await foliosOf(order)).toMatchObject([{ paymentdata: { length: 1 } }]);
  });

  it('refuses a partly paid order, an empty room, an unmapped category and a hotel that is off', async () => {
    await expect(post(till.pay(await roomOrder('ROOM'), 'CASH', { amount: 1 }))).rejects.toBe(false);
    await answer('Partial posting is not allowed', 'OK');
    await expect(post(await roomOrder('ROOM', 'F-1|999'))).rejects.toMatchObject({
      reply: { statusCode: 400 },
    });

    const unmapped = await roomOrder('LODGE');
    unmapped.orderdata[0].categoryunkid = '1';
    await expect(post(unmapped)).rejects.toBe(false);
    await dialogWith('Please Configure POS2PMS Categories mapping!');
    till.storage.add('companySetting', { ...till.storage.read('companySetting')!, pmsEnable: 'NO' });
    await expect(post(await roomOrder('ROOM'))).rejects.toBe(false);
    await dialogWith('No posting method');
    expect(await requestsTo('posting:chargepost')).toEqual([]);
    expect(await charges()).toEqual([]);
  });
});

describe('taking a room charge back', () => {
  it("sends no new charge for the hotel's own posting", async () => {
    expect(await voidOrders(till, [await post(await roomOrder('ROOM'))])).toEqual({ result: true });
    expect(await requestsTo('pms:chargepost')).toHaveLength(1);
    await dialogWith('must be taken back at the hotel');
  });

  it('tells once when only the payment is voided, and nobody can take the charge back from here', async () => {
    const order = await reread(await post(await roomOrder('ROOM')));
    const { display_order_no: number } = Object.assign(order.guestdata, { room_no: '201', fname: 'Lucas' });
    const saved = await till.save(till.pay(voidPayment(order)));
    await answer(`must be taken back at the hotel: ${number} (101, Nora Whitlock, `, 'OK');
    expect(await charges()).toMatchObject([{ voided: false }]);
    await till.save(till.addLine(saved, 2));
    expect(document.body.textContent).not.toContain('must be taken back');
  });

  it.each<[string, (order: OrderRecord) => Promise<unknown>]>([
    ['a payment', (order) => till.save(voidPayment(order))],
    ['an order', (order) => voidOrders(till, [order])],
  ])('says so again until somebody has read it, when %s was voided', async (_, correct) => {
    await correct(await reread(await post(await roomOrder('ROOM'))));
    const unread = await dialogWith('must be taken back at the hotel');
    TestBed.inject(ModalService).dismissAllOpenModel();
    await expect.poll(() => unread.isConnected).toBe(false);
    const later = TestBed.inject(OutsideBooks);
    const shownLater = async () => {
      await later.settle();
      return document.body.textContent;
    };
    await expect.poll(shownLater).toContain('must be taken back at the hotel');
    await answer('must be taken back at the hotel', 'OK');
    await later.settle();
    expect(document.body.textContent).not.toContain('must be taken back');
    expect(till.storage.read('unheardOrders')).toEqual([]);
  });

  it.each([
    ['1', undefined, true],
    ['0', '2020-02-29 20:00:00', true],
    ['0', undefined, false],
  ])(
    'leaves the charge of a day that another till has closed early (orders dated by it: %s, at %s): %s',
    async (workingtrandate, time, isLeft) => {
      const order = voidPayment(await reread(await post(await roomOrder('LODGE'))));
      order.guestdata.time = time ?? order.guestdata.time;
      const terminal = structuredClone(till.storage.read('selectedTerminal')!);
      Object.assign(terminal.outletconfig.general!, { workingtrandate });
      till.storage.add('selectedTerminal', terminal);
      const general = { workingtrandate };
      await demo('table/outlet', {
        where: { outlet_name: 'Brindlecove Kitchen' },
        set: { workingdate: '2099-01-01', outletconfiglist: { general } },
      });
      // Its save would be refused, but only after the hotel has been told.
      const saving = till.save(till.pay(order));
      if (isLeft) await expect(saving).rejects.toThrow('only the hotel can change');
      else await saving;
      expect(await charges()).toMatchObject([{ voided: !isLeft }]);
    },
  );

  it('names the room that an outside hotel still charges', async () => {
    const order = voidPayment(await reread(await post(await roomOrder('LODGE'))));
    Object.assign(order.guestdata, { room_no: '201', fname: 'Lucas' });
    const tell = vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage');
    await refuseOnce('posting:chargepost', 'The folio is closed.');
    await till.save(till.pay(order));
    await expect.poll(() => tell.mock.lastCall?.[1]).toMatch(/\(101, Nora Whitlock, .*The folio is closed/);
  });

  it('negates an outside charge as it was made, once, however the order is edited and saved', async () => {
    await saveTwice(till.addLine(voidPayment(await reread(await post(await roomOrder('LODGE')))), 2));
    const sent = await requestsTo<{ itemdetail: { rate: string }[] }>('posting:chargepost');
    expect(sent.map(({ itemdetail }) => itemdetail.map(({ rate }) => rate).join())).toEqual([
      '22.00',
      '-22.00',
    ]);
    expect(await charges()).toMatchObject([{ voided: true }]);
  });

  it('catches up with a charge that was voided offline, once, when the order goes up', async () => {
    const order = await reread(await post(await roomOrder('LODGE')));
    till.setOnline(false);
    await till.save(voidPayment(order));
    expect(await charges()).toMatchObject([{ voided: false }]);

    await synchroniseTwice();
    expect(await charges()).toMatchObject([{ voided: true }]);
    expect(await requestsTo('posting:chargepost')).toHaveLength(2);
    expect(await foliosOf(order)).toMatchObject([{ state: 'running' }]);
  });

  it('voids by the charge id where the hotel system has one', async () => {
    const lodge = { ...till.tender('LODGE'), jsondata: '{"pms_code":2}' };
    till.storage.add('APP_paymenttype', { [lodge.paymenttypeunkid]: lodge });
    await voidOrders(till, [await post(await roomOrder('LODGE'))]);
    expect(await requestsTo('posting:chargevoid')).toHaveLength(1);
    expect(await charges()).toMatchObject([{ voided: true }]);
  });

  it("shows the hotel's refusal and voids the order all the same", async () => {
    const order = await post(await roomOrder('LODGE'));
    await refuseOnce('posting:chargepost', 'The guest has checked out.');
    expect(await voidOrders(till, [order])).toEqual({ result: true });
    await dialogWith('The guest has checked out.');
  });
});

describe('payments on a hotel account', () => {
  const standing = async () => (await charges()).filter(({ voided }) => !voided).map(({ kind }) => kind);

  function keepAccountsAtHotel(): void {
    const jsondata = '{"pms_code":2,"Parameters_values":{"site":"pier|7"}}';
    const types = Object.values(till.storage.read('APP_paymenttype') ?? {});
    const lodge = { ...till.tender('LODGE'), jsondata };
    const all = [...types.filter(({ shortcode }) => shortcode !== 'LODGE'), lodge];
    till.storage.add('APP_paymenttype', Object.fromEntries(all.map((type) => [type.paymenttypeunkid, type])));
    till.storage.add('APP_interface', 'VIEWPOINT');
  }

  /** As it comes out of the settlement. */
  async function paidOnAccount(tender: string, order?: OrderRecord): Promise<OrderRecord> {
    keepAccountsAtHotel();
    const paid = till.pay(order ?? (await till.take()), tender);
    await TestBed.inject(AccountCharges).claim(paid);
    return paid;
  }

  it('charges and posts the payment, then reports the receipt', async () => {
    const saved = await till.save(await paidOnAccount('CASH'));
    expect(await requestsTo('posting:accountpayment')).toMatchObject([
      { auth: [{ name: 'site', value: 'pier|7' }] },
    ]);
    const { amount } = saved.paymentdata[0];
    await expect.poll(charges).toMatchObject([
      { amount, receiptno: saved.guestdata.receiptno },
      { kind: 'accountpayment', amount },
    ]);
  });

  it('keep their charge where the day of their order is closed', async () => {
    const order = voidPayment(await reread(await till.save(await paidOnAccount('ACCT'))));
    const before = await standing();
    order.guestdata.time = '2020-02-29 20:00:00';
    await expect(till.save(till.pay(order))).rejects.toThrow('only the hotel can change');
    expect(await standing()).toEqual(before);
  });

  it('takes the money without an account for outside guests, and says once that there is none', async () => {
    const notice = vi.spyOn(TestBed.inject(AlertService), 'showNotification');
    for (let sale = 0; sale < 2; sale++) await till.save(await paidOnAccount('CASH'));
    expect(await standing()).toHaveLength(4);
    const said = notice.mock.calls.filter(([words]) => words.includes('no account code'));
    expect(said).toHaveLength(1);
  });

  it('tells the receipt to the payment that counts, not to one that was voided before the save', async () => {
    const order = await paidOnAccount('ACCT');
    await TestBed.inject(AccountCharges).charge(order, order.paymentdata[0]);
    const { guestdata } = await till.save(await paidOnAccount('ACCT', voidPayment(order)));
    await expect.poll(charges).toMatchObject([{ voided: true }, { receiptno: guestdata.receiptno }]);
  });

  it.each([
    ['is saved again', (order: OrderRecord) => Promise.resolve(order), 'CASH'],
    ['is paid anew', (_: OrderRecord, again: () => Promise<OrderRecord>) => again(), 'CASH'],
    ['is paid anew in another way', (_: OrderRecord, again: () => Promise<OrderRecord>) => again(), 'ACCT'],
  ])('holds one charge for an order that was refused and %s', async (_, next, tender) => {
    const open = await till.save(await till.take());
    const first = await paidOnAccount('CASH', structuredClone(open));
    await refuseOnce('order/save', 'Try again.');
    await expect(till.save(first)).rejects.toBeDefined();
    expect(await standing()).toEqual([]);
    await till.save(await next(first, () => paidOnAccount(tender, structuredClone(open))));
    expect(await standing()).toEqual(
      tender === 'CASH' ? ['accountcharge', 'accountpayment'] : ['accountcharge'],
    );
  });

  it('is not charged again for a payment whose first charge got no answer before the page died', async () => {
    const open = await till.save(await till.take());
    const lost = await paidOnAccount('ACCT', structuredClone(open));
    await fault('posting:accountcharge', 'hold');
    void TestBed.inject(AccountCharges).charge(lost, lost.paymentdata[0]);
    await expect.poll(() => till.storage.read('reversed-payments')).toHaveLength(1);
    // The next page knows only what is on the disk.
    await till.save(await paidOnAccount('ACCT', structuredClone(open)));
    await answer('may have been carried out', 'OK');
    await demo('faults', undefined, 'DELETE');
    await expect.poll(standing).toEqual(['accountcharge']);
  });

  it('hears of a card once the gateway has said yes, and only then', async () => {
    keepAccountsAtHotel();
    const pending = till.pay(await till.take(), 'GATE', { void: VoidKind.failOnlinePayment });
    await TestBed.inject(AccountCharges).claim(pending);
    const saved = await till.save(pending);
    expect(await charges()).toEqual([]);
    const paymentdata = saved.paymentdata.map((line) => ({ ...line, void: VoidKind.normal }));
    const where = { foliounkid: saved.guestdata.foliounkid };
    await demo('table/folio', { where, set: { paymentdata } });
    const books = TestBed.inject(OutsideBooks);
    for (let verdict = 0; verdict < 2; verdict++) await books.afterPayment(await reread(saved));
    expect(await standing()).toEqual(['accountcharge', 'accountpayment']);
    await till.save(voidPayment(await reread(saved)));
    expect(await standing()).toEqual([]);
  });

  it('posts a payment that was saved offline once, and its id goes up with the order', async () => {
    const order = await paidOnAccount('CASH');
    till.setOnline(false);
    await till.save(order);
    await synchroniseTwice();
    expect(await requestsTo('posting:accountpayment')).toHaveLength(1);
    expect((await foliosOf(order))[0].paymentdata[0].description).toMatch(/\|accountpayment,\d+$/);
  });

  it('stores the id of money that was posted later, also when its first way to the back office was lost', async () => {
    await refuseOnce('posting:accountpayment', 'Not now.');
    const order = await till.save(await paidOnAccount('CASH'));
    await answer('Not now.', 'OK');
    await fault('order/save', 'lose-request');
    const books = TestBed.inject(OutsideBooks);
    for (let round = 0; round < 2; round++) await books.settle();
    expect(await requestsTo('posting:accountpayment')).toHaveLength(2);
    expect((await foliosOf(order))[0].paymentdata[0].description).toMatch(/\|accountpayment,\d+$/);
  });

  it.each([
    ['CASH', 2],
    ['ACCT', 1],
  ])('voids what a %s payment has booked, each once', async (tender, bookings) => {
    const saved = await till.save(await paidOnAccount(tender));
    await saveTwice(voidPayment(saved));
    expect((await charges()).map((charge) => charge.voided)).toEqual(Array(bookings).fill(true));
    expect(await requestsTo('posting:accountchargevoid')).toHaveLength(1);
  });

  it.each([
    ['accountcharge', () => paidOnAccount('ACCT')],
    ['accountpayment', () => paidOnAccount('CASH')],
    ['accountchargevoid', async () => voidPayment(await till.save(await paidOnAccount('ACCT')))],
    ['chargepost', async () => voidPayment(await reread(await post(await roomOrder('LODGE'))))],
  ])('never repeats an unanswered %s, and says that it may have been carried out', async (path, prepare) => {
    const order = await prepare();
    await fault(`posting:${path}`, 'lose-reply', { times: 99 });
    await refuseOnce('order/save', 'Try again.');
    await expect(till.save(order)).rejects.toBeDefined();
    await answer('may have been carried out', 'OK');
    await demo('faults', undefined, 'DELETE');
    await demo('requests', undefined, 'DELETE');
    await till.save(order);
    expect(await requestsTo(`posting:${path}`)).toEqual([]);
  });

  /** As the order screen does, whose last save may have arrived. */
  async function giveUp(order: OrderRecord): Promise<void> {
    await TestBed.inject(CutOffSaves).giveUp({ ...order, draft: 1 }, order.orderdata);
    await TestBed.inject(OutsideBooks).settle();
  }

  async function askMuchLater(): Promise<void> {
    letTimePass(3 * 60_000);
    await TestBed.inject(OutsideBooks).settle();
  }

  it.each([
    ['never saved', []],
    ['saved after all', ['accountcharge', 'accountpayment']],
    ['kept on the device', ['accountcharge', 'accountpayment']],
  ])('are taken back or stay when their order is given up that was %s', async (fate, left) => {
    const order = await paidOnAccount('CASH');
    await TestBed.inject(AccountPostings).post(order, order.paymentdata[0]);
    const onScreen = structuredClone(order);
    till.setOnline(!fate.includes('device'));
    if (!fate.includes('never')) await till.save(order);
    await refuseOnce('order/saveall', 'Try again.', { times: 99 });
    till.setOnline(true);
    await giveUp(onScreen);
    expect(await standing()).toHaveLength(2);
    await askMuchLater();
    expect(await standing()).toEqual(left);
  });

  it.each([
    ['accountpayment', 'must be taken back at the hotel', 2],
    ['accountchargevoid', 'The account is closed.', 0],
  ])(
    'are named after their order was given up, where the hotel fails at the %s',
    async (path, message, left) => {
      const order = await paidOnAccount('CASH');
      if (left) await fault(`posting:${path}`, 'lose-reply', { times: 99 });
      else await refuseOnce(`posting:${path}`, message);
      const posting = TestBed.inject(AccountPostings).post(order, order.paymentdata[0]);
      await posting.catch(() => undefined);
      await giveUp(voidPayment(order));
      await askMuchLater();
      await answer(message, 'OK');
      await TestBed.inject(OutsideBooks).settle();
      expect(openDialogs()).toEqual([]);
      expect(till.storage.read('unheardOrders')).toEqual([]);
      expect(await standing()).toHaveLength(left);
    },
  );

  it('are charged anew when the order that was given up is paid after all', async () => {
    const open = await till.save(await till.take());
    const lost = await paidOnAccount('CASH', structuredClone(open));
    await TestBed.inject(AccountPostings).post(lost, lost.paymentdata[0]);
    await giveUp(lost);
    await askMuchLater();
    await till.save(await paidOnAccount('CASH', structuredClone(open)));
    expect(await standing()).toEqual(['accountcharge', 'accountpayment']);
  });

  it('are taken back by and by, where the hotel refuses that after a refused save, and nobody saves again', async () => {
    const order = await paidOnAccount('CASH', await till.save(await till.take()));
    await refuseOnce('order/save', 'Try again.');
    await refuseOnce('posting:accountchargevoid', 'The account is closed.');
    await expect(till.save(order)).rejects.toBeDefined();
    await answer('The account is closed.', 'OK');
    expect(await standing()).toEqual(['accountcharge']);
    await askMuchLater();
    expect(await standing()).toEqual([]);
  });

  /** Those of a dead page. */
  function ageNotes(): void {
    const notes = till.storage.read('unheardOrders')!;
    till.storage.add(
      'unheardOrders',
      notes.map((note) => ({ ...note, at: note.at - 3 * 60_000 })),
    );
  }

  it.each([
    ['posting:accountcharge', 'named', ''],
    ['order/save', 'taken back', ''],
    ['order/save', 'taken back', ', and they had been charged before'],
  ])('are looked after when the page died over their "%s": they are %s%s', async (path, fate, before) => {
    const order = await paidOnAccount('CASH', await till.save(await till.take()));
    const charge = () => TestBed.inject(AccountCharges).charge(order, order.paymentdata[0]);
    if (before) await TestBed.inject(OutsideBooks).chargeFirst(order, charge);
    await fault(path, 'hold');
    const saving = till.save(order);
    await expect.poll(() => demo('faults')).toEqual([]);
    ageNotes();
    // The next page knows only what is on the disk.
    await TestBed.runInInjectionContext(() => new OutsideBooks()).settle();
    if (fate === 'named') await answer('must be taken back at the hotel', 'OK');
    expect(await standing()).toEqual([]);
    await demo('faults', undefined, 'DELETE');
    await saving;
  });

  it('stay charged when a dead page had charged them, and the next one has saved them under a new key', async () => {
    const order = await paidOnAccount('CASH');
    const { guestunkid, display_order_no } = order.guestdata;
    order.guestdata.display_order_no = 'New Order-1';
    const payOn = async (books: OutsideBooks) => {
      const paid = structuredClone(order);
      paid.paymentdata[0].hash_code += 1;
      await books.chargeFirst(paid, () => TestBed.inject(AccountCharges).charge(paid, paid.paymentdata[0]));
      return paid;
    };
    // The next page knows only what is on the disk.
    await payOn(TestBed.runInInjectionContext(() => new OutsideBooks()));
    const paid = await payOn(TestBed.inject(OutsideBooks));
    // As the first save of an order that was open for long.
    Object.assign(paid.guestdata, { guestunkid: String(Number(guestunkid) + 600), display_order_no });
    await till.save(paid);
    ageNotes();
    await TestBed.inject(OutsideBooks).settle();
    expect(await standing()).toEqual(['accountcharge', 'accountpayment']);
  });

  it('are told later, without a word, when the line goes before anything has left for the hotel', async () => {
    const order = await paidOnAccount('CASH');
    till.setOnline(false);
    await till.save(order);
    const tell = vi.spyOn(Failures.prototype, 'tell');
    await fault('integration_settings/getdata', 'lose-request', { times: 99 });
    await till.synchronise();
    await demo('faults', undefined, 'DELETE');
    await TestBed.inject(OutsideBooks).settle();
    expect(await standing()).toEqual(['accountcharge', 'accountpayment']);
    expect(tell).not.toHaveBeenCalled();
  });

  it('are told later, without a word, when their user has signed out meanwhile', async () => {
    const order = await paidOnAccount('CASH');
    await refuseOnce('integration_settings/getdata', 'Session Expired');
    till.storage.add('islogin', false);
    const tell = vi.spyOn(Failures.prototype, 'tell');
    await TestBed.inject(OutsideBooks).beforeStoring([order]);
    expect(tell).not.toHaveBeenCalled();
  });

  it('are not charged again while nobody knows of the first charge, and each void says so', async () => {
    const saved = await till.save(await paidOnAccount('ACCT'));
    await fault('posting:accountchargevoid', 'lose-request', { times: 99 });
    await refuseOnce('order/void', 'Not now.');
    expect(await voidOrders(till, [saved])).toEqual({ rejected: false });
    await answer('may have been carried out', 'OK');
    await answer('Not now.', 'OK');
    await demo('faults', undefined, 'DELETE');
    await TestBed.inject(OutsideBooks).settle();
    expect(await standing()).toEqual(['accountcharge']);
    expect(await voidOrders(till, [saved])).toEqual({ result: true });
    await answer(`${saved.guestdata.display_order_no}: The hotel did not answer`, 'OK');
    expect(await requestsTo('posting:accountchargevoid')).toHaveLength(1);
  });

  it('are charged once by and by, though a colleague changes the order before that is stored', async () => {
    await refuseOnce('posting:accountcharge', 'Closed for the night.');
    const saved = await till.save(await paidOnAccount('ACCT'));
    await answer('Closed for the night.', 'OK');
    await refuseOnce('order/save', 'Try again.');
    await TestBed.inject(OutsideBooks).settle();
    const order = till.addLine(await reread(saved));
    await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: order });
    await TestBed.inject(OutsideBooks).settle();
    expect(await charges()).toHaveLength(1);
  });

  it('are charged once more after a void that failed, though a colleague changes the order before that is stored', async () => {
    const saved = await till.save(await paidOnAccount('ACCT'));
    await refuseOnce('order/void', 'Not now.');
    expect(await voidOrders(till, [saved])).toEqual({ rejected: false });
    await answer('Not now.', 'OK');
    await refuseOnce('order/save', 'Try again.');
    for (let round = 0; round < 3; round++) await TestBed.inject(OutsideBooks).settle();
    expect(await standing()).toEqual(['accountcharge']);
  });

  it('are charged later while anybody has their order open, as its next save would be refused', async () => {
    await refuseOnce('posting:accountcharge', 'Closed for the night.');
    const { guestdata } = await till.save(await paidOnAccount('ACCT'));
    const books = TestBed.inject(OutsideBooks);
    till.storage.add('lockedOrders', [`${guestdata.foliounkid} tab`]);
    await books.settle();
    till.storage.add('lockedOrders', []);
    const reply = { status: 'Success', data: { islock: 'true' } };
    await fault('frontservice/checkisguestlock', 'reply', { reply });
    await books.settle();
    expect(await charges()).toEqual([]);
    await books.settle();
    expect(await charges()).toHaveLength(1);
  });

  it('are not taken back for ever where the hotel refuses it, which is said once more', async () => {
    const saved = await till.save(await paidOnAccount('ACCT'));
    await refuseOnce('posting:accountchargevoid', 'The account is closed.', { times: 99 });
    expect(await voidOrders(till, [saved])).toEqual({ result: true });
    await answer('The account is closed.', 'OK');
    const books = TestBed.inject(OutsideBooks);
    await books.settle();
    letTimePass(8 * 24 * 3_600_000);
    for (let round = 0; round < 3; round++) await books.settle();
    await answer('The account is closed.', 'OK');
    expect(await requestsTo('posting:accountchargevoid')).toHaveLength(3);
  });

  it('are named when the page died while the hotel took their charge back', async () => {
    const saved = await till.save(await paidOnAccount('ACCT'));
    await fault('posting:accountchargevoid', 'hold');
    const voiding = voidOrders(till, [saved]);
    const isSent = () =>
      till.storage.read('reversed-payments')?.some((entry) => entry.includes('chargevoid'));
    await expect.poll(isSent).toBe(true);
    // The next page knows only what is on the disk.
    const books = TestBed.runInInjectionContext(() => new OutsideBooks());
    await books.settle();
    await answer('may have been carried out', 'OK');
    await demo('faults', undefined, 'DELETE');
    await voiding;
  });

  it.each([
    ['the page', false],
    ['a later page', true],
  ])('are named when they are voided, and %s died while the hotel got their money', async (_, isSaved) => {
    const numbers = { manageordno: '1', centralizedorderno: '1' };
    till.storage.add('selectedTerminal', { ...till.storage.read('selectedTerminal')!, ...numbers });
    till.storage.add('manage-centralize-order', '1');
    let order = await paidOnAccount('CASH');
    if (isSaved) {
      await refuseOnce('posting:accountpayment', 'Not now.');
      order = await till.save(order);
      await answer('Not now.', 'OK');
    }
    await fault('posting:accountpayment', 'hold');
    const died = structuredClone(order);
    void TestBed.inject(AccountPostings).post(died, died.paymentdata[0]);
    await expect.poll(() => trailOf(died.paymentdata[0]).charge).toBeTruthy();
    // The next page knows only what is on the disk.
    const next = voidPayment(structuredClone(died));
    await expect.poll(() => till.storage.read('reversed-payments')).toHaveLength(2);
    const { guestdata } = await till.save(next);
    expect(guestdata.display_order_no).toMatch(/\d/);
    await answer(`must be taken back at the hotel: ${guestdata.display_order_no}`, 'OK');
    const [sent] = Object.values((await requestsTo<Record<string, OrderRecord>>('order/save')).at(-1)!);
    expect(sent.paymentdata).toMatchObject([{ void: 1, updated: -1 }]);
    await demo('faults', undefined, 'DELETE');
    await expect.poll(standing).toEqual(['accountcharge', 'accountpayment']);
  });

  it('are named with their order when the hotel refuses them, and saved all the same', async () => {
    await refuseOnce('posting:accountpayment', 'Account closed');
    const { guestdata } = await till.save(await paidOnAccount('CASH'));
    await dialogWith(`${guestdata.display_order_no}: 400 : Account closed`);
  });
});
