import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { OrderItemModel } from '../../../order/engine/order-item-model.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { closeTill, foliosOf } from '../../../testing/till.ts';
import { allClosed, button, option } from '../../../testing/dialog-gestures.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { answer, Counter } from '../order-screen.fixture.ts';
import { NoChargeService } from './no-charge.service.ts';

const AS_GUEST = 'Save the account as the guest';

afterEach(closeTill);

async function withOneItem(): Promise<Counter> {
  const counter = await (await Counter.signIn()).open();
  await counter.add();
  return counter;
}

it('offers each extra charge once, and takes a discount remark of at most 44 characters', async () => {
  const counter = await withOneItem();
  await counter.press('Extra charge');
  await expect.element(option('Corkage')).toBeVisible();
  expect(option('Packing').elements()).toEqual([]);
  await option('Corkage').click();
  await allClosed();

  await counter.press('Discount');
  await option('Voucher 5 off').click();
  const remark = page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('textbox');
  await remark.fill('x'.repeat(45));
  await page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .getByRole('button', { name: 'Save' })
    .click();
  expect(counter.order.discountdata).toEqual([]);
  await remark.fill('x'.repeat(44));
  await answer('Remark', 'Save');
  expect(counter.order.discountdata).toMatchObject([{ remark: 'x'.repeat(44), value: 5 }]);
  expect(counter.order.extrachargedata.map((charge) => charge.chargename)).toEqual(['Packing', 'Corkage']);
});

describe('no charge', () => {
  async function convert(counter: Counter, pin: string): Promise<void> {
    await counter.press('No charge');
    await answer('Mark as no charge', 'Yes');
    await option(/Owner's table/).click();
    await expect.element(page.getByPlaceholder('Enter the PIN')).toHaveAttribute('type', 'password');
    await page.getByPlaceholder('Enter the PIN').fill(pin);
    await answer('Account PIN', 'Save');
  }

  it('changes nothing after a wrong PIN or a dismissed question, and settles the order after the answer', async () => {
    const counter = await withOneItem();
    const { order } = counter;
    const before = structuredClone(order);
    await convert(counter, '1111');
    await convert(counter, '1357');
    await expect.element(button('No')).toBeVisible();
    TestBed.inject(ModalService).dismissAllOpenModel();
    await allClosed();
    expect(order).toEqual(before);

    await convert(counter, '1357');
    await Promise.all([counter.saveEnded(), answer(AS_GUEST, 'No')]);
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled', guestdata: { ordertype: 'NOCHARGE' } }]);
    await expect.poll(() => counter.order.guestdata.ordertype).toBe('TAKEAWAY');
  });

  it('asks about dishes on hold, also where they cost nothing: nobody looks at the order again', async () => {
    const { till } = await Counter.signIn();
    const order = await till.take(1, 5);
    const [account] = till.storage.read('APP_NoChargeAccounts')!;
    order.guestdata.nochargeaccount = account.cfaccountunkid;
    new OrderItemModel(storedMaster).recalculateLine(
      Object.assign(order.orderdata[0], { price: 0, hold: 1 }),
    );

    const charging = TestBed.inject(NoChargeService).charge(order);
    await answer('The kitchen has not been told', 'Cancel');
    expect(await charging).toBe(false);
    expect(order.paymentdata).toEqual([]);
  });

  it("asks for the account's PIN when more is given, also where that costs nothing", async () => {
    const { till } = await Counter.signIn();
    const accounts = till.storage.read('APP_NoChargeAccounts')!;
    const free = (order: OrderRecord) => {
      for (const line of order.orderdata)
        new OrderItemModel(storedMaster).recalculateLine(Object.assign(line, { price: 0 }));
      return order;
    };
    const order = free(await till.take(1, 5));
    const { cfaccountunkid } = accounts.find(({ userpin }) => userpin)!;
    const saved = await till.save(till.pay(order, 'CASH', { cfaccountunkid }));
    const charge = () => TestBed.inject(NoChargeService).charge(saved);
    expect(await charge()).toBe(true);

    free(till.addLine(saved));
    const charging = charge();
    await answer('PIN', 'Cancel');
    expect(await charging).toBe(false);
  });

  it('owes less for a saved dish that is taken off, and nobody is asked what becomes of the money', async () => {
    const counter = await Counter.signIn();
    const { till } = counter;
    const order = till.addLine(await till.take(1, 5));
    const { cfaccountunkid } = till.storage
      .read('APP_NoChargeAccounts')!
      .find((row) => row.business_name === 'Staff meals')!;
    order.guestdata.nochargeaccount = cfaccountunkid;
    const onAccount = { cfaccountunkid, paymenttype: 'CITYLEDGER' };
    await counter.open(await till.save(till.pay(order, 'CASH', onAccount)));
    await button('Remove').last().click();
    await answer('Void', 'Void');
    await page.getByRole('option').first().click();
    await allClosed();

    const { finalTotal } = till.orderOp.calculateOrderAmount(structuredClone(counter.order));
    await Promise.all([counter.saveEnded(), counter.press('Save')]);
    expect(await foliosOf(order)).toMatchObject([{ paymentdata: [{ amount: finalTotal, void: 0 }] }]);
  });

  it('puts the balance on the last payment that is not void', async () => {
    const { till } = await Counter.signIn();
    const order = await till.take(1, 5);
    const account = till.storage
      .read('APP_NoChargeAccounts')!
      .find((row) => row.business_name === 'Staff meals')!;
    order.guestdata.nochargeaccount = account.cfaccountunkid;
    till.pay(till.pay(order, 'CASH', { amount: 1 }), 'CASH', { amount: 2, void: 1 });

    expect(await TestBed.inject(NoChargeService).charge(order)).toBe(true);
    const { finalTotal } = till.orderOp.calculateOrderAmount(order);
    expect(order.paymentdata.map(({ amount }) => amount)).toEqual([finalTotal, 2]);
  });
});
