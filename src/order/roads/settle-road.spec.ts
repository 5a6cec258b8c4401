import { dateText } from '../../core/dates/date-forms.ts';
import type { LedgerAccount } from '../../core/records/master-data.ts';
import { signIn } from '../../testing/sign-in.ts';
import { outcome } from '../../testing/dialog-gestures.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { answer, dialogWith, press, typeInto } from '../items/taking-order.fixture.ts';
import { closeTill, foliosOf, guestMessages, refuseOnce, requestsTo, Till } from '../../testing/till.ts';

let till: Till;
beforeEach(async () => {
  till = await Till.open();
});
afterEach(closeTill);

const settle = (data: OrderRecord) =>
  till.orderOp.settleOrder({ action: 'CHANGE', data }, data.guestdata.guestunkid);

function accountNamed(name: string): LedgerAccount {
  const accounts = [
    ...(till.storage.read('APP_NoChargeAccounts') ?? []),
    ...(till.storage.read('APP_cityleger') ?? []),
  ];
  return accounts.filter((account) => account.business_name === name)[0];
}

describe('settleOrder', () => {
  it('prints a posted order without saving it, and is false when nothing changed', async () => {
    const data = await till.save(await till.take());
    const key = data.guestdata.guestunkid;
    expect(await till.orderOp.settleOrder({ action: 'NOCHANGE' }, key)).toBe(false);
    expect(
      await till.orderOp.settleOrder({ action: 'POSTING-DONE', data, settleOrderWithPrint: true }, key),
    ).toBe(true);
    await expect.poll(() => till.printed).toEqual(['settleOrder']);
    expect(await requestsTo('order/save')).toHaveLength(1);
  });

  it.each([
    ['a refusal', () => refuseOnce('order/save', 'Day <b>closed</b>'), 'Day <b>closed</b>'],
    [
      'an old copy',
      (old: OrderRecord) => till.save(till.addLine(structuredClone(old))),
      'changed on another terminal',
    ],
  ])('tells the cashier of %s', async (_, spoil, words) => {
    const order = await till.save(await till.take());
    await spoil(order);
    expect(await outcome(settle(till.pay(order)))).toEqual({ rejected: false });
    expect((await dialogWith(words)).textContent).toContain('Error While saving Order');
  });
});

describe('bulk settlement', () => {
  it('settles each order with its own due amount and opens the drawer once', async () => {
    const orders = [await till.save(await till.take(1)), await till.save(await till.take(2))];
    const ids = orders.map((order) => order.guestdata.foliounkid).join();
    expect(await till.orderOp.preCheckingForMultiSettle(ids)).toBe(true);

    const bare = orders.map((order) => ({
      ...till.pay(order),
      orderdata: [],
      extrachargedata: [],
      roundoff: [],
    }));
    const byKey = Object.fromEntries(bare.map((order) => [order.guestdata.guestunkid, order]));
    await till.orderOp.settleMultipleOrders(byKey, ids, till.tender('CASH'));

    for (const order of orders) expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
    expect(await till.database.getAllOrders()).toEqual([]);
    expect(till.printed).toEqual(['drawer']);
    await expect
      .poll(async () => (await guestMessages()).filter((e) => e === 'ONORDERSETTLEMENT'))
      .toHaveLength(2);
  });

  it('is refused for a partly paid order', async () => {
    const { guestdata } = await till.save(till.pay(await till.take(), 'CARD', { amount: 5 }));
    await expect(till.orderOp.preCheckingForMultiSettle(guestdata.foliounkid ?? '')).rejects.toBe(false);
    await dialogWith('partly paid');
  });
});

describe('accounts', () => {
  it("counts the day's earlier meals against a daily limit, which only some may pass", async () => {
    const staff = accountNamed('Staff meals');
    const first = await till.take(2);
    expect(await till.orderOp.checkCreditLimit(staff, first)).toBe(true);
    const spent = Number(
      (await till.orderOp.getncAccountPaymentTotal(staff.cfaccountunkid, 'DAILY')).paymentTotal,
    );
    await till.save(till.pay(first, 'ACCT', { cfaccountunkid: staff.cfaccountunkid }));

    const second = await till.take();
    const asked = till.orderOp.checkCreditLimit(staff, second);
    await answer(`Available credit: ${(60 - spent - first.paymentdata[0].amount).toFixed(2)}`, 'Continue');
    expect(await asked).toBe(true);

    await signIn('cashier');
    const marked = { ...staff, business_name: '<img src=x>' };
    await expect(till.orderOp.checkCreditLimit(marked, second)).rejects.toBe(false);
    expect((await dialogWith('<img src=x>')).textContent).not.toContain('Continue');
  });

  it('needs the network for a daily limit only', async () => {
    till.setOnline(false);
    expect(await till.orderOp.canContinueNoCharge(accountNamed('Tastings').cfaccountunkid)).toBe(true);
    await expect(till.orderOp.canContinueNoCharge(accountNamed('Staff meals').cfaccountunkid)).rejects.toBe(
      false,
    );
    await dialogWith('You need internet connectivity');
  });

  it('adds a settled order to the balance of a city-ledger account', async () => {
    const { cfaccountunkid } = accountNamed('Rowing Club');
    const today = dateText(new Date());
    const before = await till.orderOp.getCashierDetails(today, today, cfaccountunkid);
    const { paymentdata } = await till.save(till.pay(await till.take(), 'ACCT', { cfaccountunkid }));
    expect(await till.orderOp.getCashierDetails(today, today, cfaccountunkid)).toBeCloseTo(
      before + paymentdata[0].amount,
    );
  });

  it.each([
    ['2468', 1],
    ['2469', 0],
  ])('answers the PIN %s with %i', async (pin, expected) => {
    const asked = till.orderOp.askCityLedgerPIN(accountNamed('Rowing Club'));
    await answer('PIN', ...pin, 'Enter');
    expect(await asked).toBe(expected);
  });

  it("asks for no PIN while it can't check the limit, and says why", async () => {
    till.setOnline(false);
    const asked = till.orderOp.askCityLedgerPIN(accountNamed('Rowing Club'));
    await answer('This account has a credit limit', 'OK');
    expect(await asked).toBe(-1);
  });
});

it('keeps the reference prompt open, with what was typed, until it is in order', async () => {
  const voucher = till.tender('GIFT');
  const asked = till.orderOp.askAdditionalInfo(voucher, voucher.paymenttype);
  const prompt = await dialogWith('Payment details');
  await typeInto(prompt, 'remark', 'Birthday');
  await press(prompt, 'Save');
  await typeInto(prompt, 'reference', 'A|7');
  await press(prompt, 'Save');
  await typeInto(prompt, 'reference', 'A-7');
  await press(prompt, 'Save');
  await asked;
  expect(voucher).toMatchObject({ referenceValue: 'A-7', remarkValue: 'Birthday' });
});
