import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { DiscountCalculator } from '../engine/discount-calculator.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { Regrouper } from '../engine/regroup/regrouper.ts';
import {
  answer,
  approveAsManager,
  buttonsOf,
  dialogWith,
  OrderScreen,
  press,
  typeInto,
} from '../items/taking-order.fixture.ts';
import { storedMaster } from '../stored-master.ts';
import { DiscountService } from './discount.service.ts';

const discounts = () => TestBed.inject(DiscountService);
const pick = (name: string) => answer('Staff 30%', name);
const totals = (lines: OrderItemLine[]) => lines.map((line) => line.totalprice);

/** Runs the application of a discount beside what the user does in its dialogs; gives its refusal, if any. */
async function give(
  target: OrderItemLine | OrderItemLine[] | OrderRecord,
  ...steps: (() => Promise<unknown>)[]
): Promise<unknown> {
  const applied: Promise<unknown> = Array.isArray(target)
    ? discounts().applyBulkItemDiscount(target, 'TAKEAWAY')
    : 'guestdata' in target
      ? discounts().applyOrderDiscount(target)
      : discounts().applyItemDiscount(target, 'TAKEAWAY');
  const refusal = applied.then(
    () => undefined,
    (reason: unknown) => reason ?? 'refused',
  );
  for (const step of steps) await step();
  return refusal;
}

async function remark(words: string): Promise<void> {
  await typeInto(await dialogWith('Remark'), 'disRemark', words);
  await answer('Remark', 'Save');
}

describe('item discounts', () => {
  it('spreads an amount over the lines by their worth, and refuses more than they are worth', async () => {
    const screen = await OrderScreen.open();
    const lines = [await screen.addOpenItem('A', 20), await screen.addOpenItem('B', 20, 2)];
    await give(lines, () => pick('Shared 6 off'));
    expect(totals(lines)).toEqual([18, 36]);

    const cheap = [await screen.addOpenItem('C', 2), await screen.addOpenItem('D', 3)];
    expect(
      await give(
        cheap,
        () => pick('Shared 6 off'),
        () => answer('more than the total', 'OK'),
      ),
    ).toBe('refused');
    expect(totals(cheap)).toEqual([2, 3]);
  });

  it('names the lines that are left out, as text, and discounts the rest', async () => {
    const screen = await OrderScreen.open();
    await screen.addOpenItem('<img src=x>', 10);
    await screen.tap('205');
    await give(
      screen.lines,
      () => pick('Food 15%'),
      () => answer('not for their category.<img src=x>', 'Apply'),
    );
    expect(screen.lines.map((line) => line.discount.length)).toEqual([0, 1]);
  });

  it('applies to the lines without the discount, or overwrites it on those with it', async () => {
    const screen = await OrderScreen.open();
    await give([await screen.addOpenItem('A', 100)], () => pick('Staff 30%'));
    screen.save();
    await screen.addOpenItem('B', 200);
    const entries = () =>
      screen.lines.map((line) => line.discount.map((entry) => `${entry.void} ${entry.updated}`));
    const summary = (button: string) =>
      give(
        screen.lines,
        () => pick('Staff 30%'),
        () => answer('Discount summary', button),
      );

    expect(await summary('Cancel')).toBe('refused');
    await summary('Overwrite');
    expect(entries()).toEqual([['1 -1', '0 1'], []]);
    await summary('Apply');
    expect(entries()).toEqual([['1 -1', '0 1'], ['0 1']]);
    expect(totals(screen.lines)).toEqual([70, 140]);
  });

  it('replaces an unsaved open discount by a newly typed one', async () => {
    const screen = await OrderScreen.open();
    const line = await screen.addOpenItem('A', 100);
    const open = (...keys: string[]) => [
      () => pick('Item open percent'),
      () => answer('Discount value', ...keys, 'Enter'),
    ];
    await give(line, ...open('5'));
    await give(line, ...open('2', '0'), async () => {
      expect([...buttonsOf(await dialogWith('Discount summary')).keys()]).toEqual(['Cancel', 'Overwrite']);
      await answer('Discount summary', 'Overwrite');
    });
    expect(line).toMatchObject({ totalprice: 80, discount: [{ discountvalue: 20 }] });
  });

  it('insists on a remark, reaches the modifiers, and gives their taxes back when voided', async () => {
    const screen = await OrderScreen.open();
    await screen.tap('301', 3);
    const [burger] = screen.lines;
    const toppings = screen.items.getModifierGroup(burger)[0].id;
    const bacon = screen.items.getModifierItem(toppings, burger)[1];
    burger.modifier.push(screen.items.getPreparedModifierItem(toppings, bacon, burger));
    const amounts = () => [burger.totalprice, burger.modifier[0].totalmodprice];
    const before = amounts();

    const cancelled = await give(
      burger,
      () => pick('On the house'),
      () => answer('Remark', 'Cancel'),
    );
    expect(cancelled).toBe('refused');
    await give(
      burger,
      () => pick('On the house'),
      async () => press(await dialogWith('Remark'), 'Save'),
      () => answer('needs a remark', 'OK'),
      () => remark('Birthday'),
    );
    expect(amounts()).toEqual([0, 0]);
    expect(burger.modifier[0].discount).toMatchObject([{ remark: 'Birthday', discountamount: 6 }]);

    const yes = answer('Void this discount?', 'Void').then(() => answer('Charge them again?', 'Yes'));
    await Promise.all([discounts().voidItemDiscount(burger, burger.discount[0]), yes]);
    expect(amounts()).toEqual(before);
    expect(burger.modifier[0].discount).toEqual([]);
  });

  it("takes off a topping's share of a split dish, and gives the same back", async () => {
    const screen = await OrderScreen.open();
    await screen.tap('301');
    const [whole] = screen.lines;
    const toppings = screen.items.getModifierGroup(whole)[0].id;
    const bacon = screen.items.getModifierItem(toppings, whole)[1];
    whole.modifier.push(screen.items.getPreparedModifierItem(toppings, bacon, whole));
    const orders = Object.values(new Regrouper(storedMaster).splitOrderEqually(screen.order, 2));
    const burger = orders.flatMap(({ orderdata }) => orderdata).find(({ devideBy }) => devideBy === 2)!;
    const [topping] = burger.modifier;
    const before = topping.totalmodprice;

    await Promise.all([discounts().applyItemDiscount(topping, 'TAKEAWAY', burger), pick('Staff 30%')]);
    expect(topping.discount).toMatchObject([{ discountamount: 0.3 }]);
    await Promise.all([
      discounts().voidItemDiscount(topping, topping.discount[0], burger),
      answer('Void this discount?', 'Void'),
    ]);
    expect(topping.totalmodprice).toBe(before);
  });

  it('takes a manager for a user without the right, and notes who allowed it', async () => {
    const screen = await OrderScreen.open('cashier');
    const line = await screen.addOpenItem('A', 100);
    const refused = await give(
      line,
      () => pick('Item 10%'),
      () => answer('Item 10%: 1 A', 'Cancel'),
    );
    expect(refused).toBe('refused');
    await give(
      line,
      async () => {
        await expect.element(page.getByRole('option').first()).toBeVisible();
        const own = new DiscountCalculator(storedMaster).getItemDiscount(OrderTypeCode.TakeAway);
        const offered = page.getByRole('option').elements();
        expect(offered.map((row) => row.textContent.trim())).toEqual(own.map((row) => row.discount_name));
        await pick('Item 10%');
      },
      approveAsManager,
    );
    expect(line.totalprice).toBe(90);
    expect(line.discount[0].userunkid).not.toBe(new Common().getUserID());
  });

  it('refuses a line that is not discountable', async () => {
    const screen = await OrderScreen.open();
    await screen.tap('NODISCOUNT');
    const refusal = await give(screen.lines[0], () => answer('can be discounted', 'OK'));
    expect(refusal).toBe('refused');
  });

  it('voids a shared discount on all lines at once: a new entry goes, a saved one stays marked', async () => {
    const screen = await OrderScreen.open();
    await give([await screen.addOpenItem('A', 100)], () => pick('Staff 30%'));
    screen.save();
    await give([await screen.addOpenItem('B', 200)], () => pick('Staff 30%'));
    const voided = discounts().voidBulkItemDiscount(screen.lines);
    const picker = await dialogWith('Staff 30%');
    expect(picker.querySelectorAll('[role=option]')).toHaveLength(1);
    await answer('Staff 30%', 'Staff 30%', 'Void');
    await answer('Void this discount?', 'Void');
    expect(await voided).toBe(true);
    expect(screen.lines).toMatchObject([
      { totalprice: 100, discount: [{ void: 1, updated: -1 }] },
      { totalprice: 200, discount: [] },
    ]);
  });
});

describe('order discounts', () => {
  it('gives 5 % of 50, refuses 60, and voids only on a yes', async () => {
    const screen = await OrderScreen.open();
    const { order } = screen;
    await screen.addOpenItem('A', 50);
    const choose = (name: string) => () => answer('Select Discount', name);

    const tooMuch = await give(
      order,
      choose('Open amount'),
      () => answer('Discount value', '6', '0', 'Enter'),
      () => answer('more than the total', 'OK'),
    );
    expect(tooMuch).toBe('refused');
    await give(order, choose('Bill 5% after tax'));
    expect(order.discountdata).toMatchObject([{ discountamount: 2.5 }]);

    const takeOff = (button: string) =>
      Promise.allSettled([
        discounts().voidOrderDiscount(order.discountdata, order.discountdata[0]),
        answer('Welcome back has been used up', button),
      ]);
    Object.assign(order.discountdata[0], { loyalty: 'club', remark: 'Welcome back' });
    expect((await takeOff('Cancel'))[0].status).toBe('rejected');
    expect(order.discountdata).toHaveLength(1);
    await takeOff('Void');
    expect(order.discountdata).toEqual([]);
  });
});
