import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { OrderPrinter, SettlementDialog } from '../../order/ports.ts';
import { OrderActions } from '../../services/order-actions/order-actions.service.ts';
import { storedUnsavedOrders } from '../../services/order-actions/unsaved-orders.ts';
import { PoleDisplayService } from '../../services/peripherals/pole-display.service.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, fault, foliosOf, refuseOnce, requestsTo } from '../../testing/till.ts';
import { WebCache } from '../../platform/web-cache.ts';
import { NewOrderService } from '../../shell/landing/new-order.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { WindowGuard } from '../../shell/window-guard.service.ts';
import { button, option, pause } from '../../testing/dialog-gestures.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { OrderPrints } from './actions/order-prints.service.ts';
import { answer, Counter } from './order-screen.fixture.ts';
import { LineActionsService } from './order-side/lines/line-actions.service.ts';

const SAVE = 'order/save';
const LEAVE = 'Close without saving?';

afterEach(closeTill);

it('begins no order for a user who may not take any', async () => {
  const counter = await Counter.signIn();
  const saved = await counter.savedOrder();
  const plus = page.getByRole('button', { name: 'New order' });
  await counter.open(saved);
  await expect.element(plus).toBeVisible();

  counter.setPrivileges('75 95 151 152');
  await counter.open(saved);
  expect(plus.elements()).toEqual([]);
  const begun = TestBed.inject(NewOrderService).create(OrderTypeCode.TakeAway);
  await answer("You don't have permission to take new order.", 'OK');
  expect(await begun).toBeUndefined();
});

it('keeps a saved order until the printer has been loaded, which then knows its ticket', async () => {
  const counter = await Counter.signIn();
  let loaded = () => undefined as void;
  const loading = new Promise<void>((resolve) => (loaded = resolve));
  vi.spyOn(TestBed.inject(OrderPrinter), 'warmUp').mockReturnValue(loading);
  TestBed.inject(OrderPrints).timing.loading = 60_000;
  await counter.open();
  await counter.add();
  const { order } = counter;
  const ended = counter.saveEnded();
  await counter.press('Save');
  await expect.poll(() => foliosOf(order)).toHaveLength(1);
  await pause(300);
  expect(counter.till.storage.read('unsavedDirtyOrders')).toHaveLength(1);
  expect(counter.till.printed).not.toContain('kot');

  loaded();
  await ended;
  await expect.poll(() => counter.till.printed).toContain('kot');
});

it('notes the tickets of a saved order whose printer loads for longer than anybody waits', async () => {
  const counter = await Counter.signIn();
  vi.spyOn(TestBed.inject(OrderPrinter), 'warmUp').mockReturnValue(new Promise(() => undefined));
  TestBed.inject(OrderPrints).timing.loading = 100;
  await counter.open();
  await counter.add();
  await counter.press('Save');
  const noted = () => counter.till.storage.read('printJournal')?.map(({ job }) => job?.type);
  await expect.poll(noted).toEqual(['kot', 'checkers', 'label']);
});

describe('closing', () => {
  it('needs the right for a changed order, also when others are open, but not for an untouched one', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.savedOrder();
    counter.setPrivileges('72 75 95');
    await counter.open();
    await counter.press('Close');
    await expect.poll(() => TestBed.inject(NavigatorService).active).toBe('PrivilegeAccessPage');

    await counter.open();
    await counter.turnTo(saved);
    await counter.add();
    await counter.press('Close');
    await answer(LEAVE, 'Yes');
    await answer('You can not cancel as you have made some changes in order.', 'OK');
    expect(counter.order.orderdata).toHaveLength(2);
    expect(await counter.lockCalls(saved)).toEqual([1]);
  });

  it.each(['Close', 'Save'])(
    'needs no right for a new order whose dishes were removed again, but the outlet is told at %s',
    async (deed) => {
      const counter = await Counter.signIn();
      counter.setPrivileges('72 75 95');
      await counter.open();
      await counter.add();
      await counter.add();
      const left = counter.order;
      const [item] = left.orderdata;
      for (let taps = 0; taps < 2; taps++)
        await TestBed.inject(LineActionsService).run(left, 0, { action: 'remove', item, index: 0 });
      expect(left.orderdata).toEqual([]);
      // The next guest's may follow on the same order.
      if (deed === 'Save') await counter.add('101');
      await counter.press(deed);
      if (deed === 'Close') await answer(LEAVE, 'Yes');
      await expect.poll(() => counter.order).not.toBe(left);
      await expect
        .poll(() => requestsTo('frontservice/frontaudittrail'))
        .toMatchObject([{ operation: 'Cancel Order', description: `2 ${item.product_name}` }]);
    },
  );

  it('asks for the reason where the outlet wants one, then frees the order and turns to the other', async () => {
    const counter = await Counter.signIn();
    const { storage } = counter.till;
    const terminal = storage.read('selectedTerminal')!;
    const outletconfig = { ...terminal.outletconfig, other: { askreasoncancelorder: 1 } };
    storage.add('selectedTerminal', { ...terminal, outletconfig });
    const saved = await counter.savedOrder();
    const first = (await counter.open()).order;
    await counter.turnTo(saved);
    await counter.add();

    await counter.press('Close');
    await answer(LEAVE, 'Yes');
    await option('Opened by mistake').click();
    await expect.poll(() => counter.order).toBe(first);
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 0]);
  });

  it("asks nothing when the payment gateway's dialog presses the button, but does the next time", async () => {
    const counter = await (await Counter.signIn()).open();
    await counter.add();
    document.querySelector('.cancelOrderPage')!.classList.add('ignoreConfirmBox');
    await counter.press('Close');
    await expect.poll(() => counter.order.orderdata).toEqual([]);

    await counter.add();
    await counter.press('Close');
    await answer(LEAVE, 'No');
    expect(counter.order.orderdata).toHaveLength(1);
  });
});

/** The settlement dialog gives the order back with this payment; without an amount, of all that is due. */
async function paidInSettlement(payment: Partial<PaymentLine> = {}): Promise<Counter> {
  const open = (order: OrderRecord) => {
    const data = counter.till.pay(structuredClone(order), 'CASH', payment);
    return Promise.resolve({ action: 'CHANGE', data, settleOrderWithPrint: true });
  };
  const counter: Counter = await Counter.signIn('manager', [
    { provide: SettlementDialog, useValue: { open } },
  ]);
  return counter.open(await counter.savedOrder());
}

describe('closing over a payment', () => {
  it('names one that waits for the save, as the settlement has said', async () => {
    const counter = await paidInSettlement({ amount: 1 });
    await counter.press('Settle');
    await expect.poll(() => document.querySelector('ion-toast')?.message).toContain('Now save the order');
    await counter.press('Close');
    await answer('Cash 1.00This payment may not be stored yet.', 'No');
  });

  it('sends whoever may not save a part of the bill to take the rest', async () => {
    const counter = await paidInSettlement({ amount: 1 });
    counter.setPrivileges('75 76');
    await counter.open(counter.order);
    await counter.press('Settle');
    await expect.poll(() => document.querySelector('ion-toast')?.message).toContain('Now take the rest');
    expect(button('Save').elements()).toEqual([]);
    await counter.press('Close');
    await answer('Cash 1.00Now take the rest', 'No');
  });

  it('says of one that was refused where to enter it', async () => {
    const counter = await paidInSettlement();
    await refuseOnce(SAVE, 'The day of this order is already closed.');
    await counter.press('Settle');
    await answer('already closed', 'OK');
    await counter.press('Close');
    await answer('Your payment was not recorded. Open the order again', 'No');
  });
});

it('saves no payment of more than the order costs, even if a hotel has been charged for it', async () => {
  const counter = await paidInSettlement({ amount: 999, description: 'Cash|||||accountcharge,5|{}' });
  await counter.press('Settle');
  await expect.poll(() => counter.order.paymentdata).toHaveLength(1);
  await counter.press('Save');
  await answer('The payments are more than the total now.', 'OK');
});

it('prints the receipt of a bill of which one dish less leaves nothing due', async () => {
  const counter = await Counter.signIn();
  const { till } = counter;
  const order = await till.take();
  const amount = till.orderOp.calculateOrderAmount(order).baldue;
  await counter.open(await till.save(till.pay(till.addLine(order), 'CASH', { amount })));
  Object.assign(counter.order.orderdata[0], { void: 1, updated: -1, reason: '1' });
  const saved = counter.saveEnded();
  await counter.press('Save');
  await saved;
  await expect.poll(() => till.printed).toContain('settleOrder');
});

describe('a saved order', () => {
  it('is freed after a reload, and after it was left without the network', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.savedOrder();
    await counter.open(saved);
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1]);
    const fresh = (await counter.open()).order;
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 0]);

    await counter.turnTo(saved);
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 0, 1]);
    const network = TestBed.inject(NetworkStatusService);
    network.onNetworkDisconnect();
    await counter.turnTo(fresh);
    network.onNetworkConnect();
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 0, 1, 0]);
  });

  it('that was voided elsewhere shows its unsaved changes once more, which anybody may give up', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.savedOrder();
    await counter.open(saved);
    await counter.add();
    counter.till.pay(counter.order);
    await expect.poll(() => storedUnsavedOrders()[0]?.modified.paymentdata).toHaveLength(1);
    const { foliounkid } = saved.guestdata;
    await demo('table/folio', { where: { foliounkid }, set: { guestdata: { isvoid: 1 } } });
    // Neither to recall an order nor to cancel one.
    counter.setPrivileges('72 95');
    await counter.open(await TestBed.inject(OrderActions).recall(saved.guestdata));
    await answer('changed on another terminal', 'OK');
    expect(counter.order.orderdata).toHaveLength(2);
    await counter.press('Close');
    await answer('Your payment was not recorded', 'Yes');
    await expect.poll(storedUnsavedOrders).toEqual([]);
  });

  it('stays unchanged when one more of a line is refused', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.till.save(await counter.till.take(3));
    await counter.open(saved);
    const before = JSON.stringify(counter.order);
    await button('One more').click();
    await answer('Out of stock', 'Cancel');
    await expect.poll(() => JSON.stringify(counter.order)).toBe(before);
  });

  it('is in the strip however many are running', async () => {
    const counter = await Counter.signIn();
    const saved = [];
    while (saved.length < 22) saved.push(await counter.savedOrder());
    await counter.open();
    const labels = () =>
      [...document.querySelectorAll('.strip .chip')].map((chip) => chip.textContent.trim());
    const numbers = saved.map(({ guestdata }) => guestdata.display_order_no);
    await expect.poll(labels).toEqual(expect.arrayContaining(numbers));
  });
});

describe('saving', () => {
  it('says why it failed, and the order comes back under the same number on a new screen', async () => {
    const counter = await (await Counter.signIn()).open();
    await counter.add();
    await refuseOnce(SAVE, 'The <b>kitchen</b> is closed');
    await counter.press('Save');
    await answer('The <b>kitchen</b> is closed', 'OK');
    await fault(SAVE, 'reply', { reply: { status: 'error' } });
    await counter.press('Save');
    await answer('The order was not saved.', 'OK');
    expect(counter.till.printed).toEqual([]);

    const attempt = structuredClone(counter.order);
    await counter.open();
    await Promise.all([counter.saveEnded(), counter.press('Save')]);
    const { display_order_no } = attempt.guestdata;
    expect(await foliosOf(attempt)).toMatchObject([
      { guestdata: { display_order_no }, orderdata: [{ quantity: 1 }] },
    ]);
    expect(counter.till.printed).toEqual(['kot', 'checker', 'labels', 'saveOrder']);
    expect(counter.till.storage.read('unsavedDirtyOrders')).toEqual([]);
  });

  it('takes a refused quick pay back; the next one pays the new total, on the working day', async () => {
    const counter = await (await Counter.signIn()).open();
    await counter.add();
    const { order } = counter;
    await refuseOnce(SAVE, 'The day of this order is already closed.');
    await page.getByRole('button', { name: /^Quick pay/ }).click();
    await answer('already closed', 'OK');
    expect(order.paymentdata).toEqual([]);
    order.guestdata.time = '2020-01-01 23:50:00';
    await counter.add();

    // A button that takes money ignores a tap right after a dialog has uncovered it.
    await new Promise((resolve) => setTimeout(resolve, 800));
    await Promise.all([counter.saveEnded(), page.getByRole('button', { name: /^Quick pay/ }).click()]);
    const [folio] = await foliosOf(order);
    expect(folio).toMatchObject({ state: 'settled', paymentdata: [{ void: 0 }] });
    expect(folio.guestdata.receiptno).toBeTruthy();
  });

  it.each(['Save', 'Print'])(
    'keeps a quick pay that may have arrived, and books it once at "%s", for any cashier',
    async (name) => {
      Object.assign(globalThis, { PLATFORM: 'web' });
      const counter = await Counter.signIn();
      counter.setPrivileges('72 260');
      await counter.open();
      await counter.add();
      expect(button('Save').elements()).toEqual([]);
      const { order } = counter;
      // The pings get through, or a second message would lie over this one.
      await fault('/torv', 'delay', { ms: 0, times: 99 });
      await fault('*', 'lose-reply', { times: 99 });
      await page.getByRole('button', { name: /^Quick pay/ }).click();
      await answer('did not answer', 'OK');
      await demo('faults', undefined, 'DELETE');
      await Promise.all([counter.saveEnded(), counter.press(name)]);
      expect(counter.order).not.toBe(order);
      expect(await foliosOf(order)).toMatchObject([{ state: 'settled', paymentdata: [{ void: 0 }] }]);
    },
  );

  it('books the cash that it gives back, and keeps what nobody may give back', async () => {
    const counter = await Counter.signIn();
    const { till } = counter;
    const order = till.pay(await till.take(), 'CASH', { amount: 30 });
    await counter.open(await till.save(till.addLine(order)));
    await button('Remove').last().click();
    await answer('Void', 'Void');
    await page.getByRole('option').first().click();
    const { baldue, finalTotal } = till.orderOp.calculateOrderAmount(structuredClone(counter.order));
    const back = (-baldue).toFixed(2);
    for (const deed of ['Print', 'Save']) {
      await counter.press(deed);
      await answer(`${back} back in cash: why?`, 'Close');
      await answer('More has been paid', 'No');
    }
    const reopen = async () =>
      counter.open(await till.orderOp.getOrderOnlineData((await foliosOf(order))[0].foliounkid));
    counter.setPrivileges('72 75 95');
    const approval = { action: true as const, data: [], userunkid: '7', privileges: '92' };
    vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation').mockResolvedValueOnce(approval);
    await counter.press('Save');
    await answer('do not have privilege', 'OK');
    await answer('More has been paid', 'No');
    await counter.press('Save');
    await answer(`${orderName(counter.order.guestdata)}, ${back}`, 'Close');
    await Promise.all([counter.saveEnded(), answer('Only a manager can void the payment', 'Yes')]);
    expect(await foliosOf(order)).toMatchObject([
      { guestdata: { receiptno: /./ }, paymentdata: [{ void: 0 }] },
    ]);

    counter.setPrivileges('72 75 95 173');
    await reopen();
    await refuseOnce(SAVE, 'Not now');
    for (const end of ['Not now', 'Give this back in cash']) {
      await counter.press('Save');
      await page.getByRole('option').first().click();
      await answer(end, 'OK');
    }
    expect(await foliosOf(order)).toMatchObject([
      {
        paymentdata: [
          { amount: 30, void: 1 },
          { amount: finalTotal, void: 0 },
        ],
      },
    ]);
  });

  it('asks a manager once for a paid dish that comes back, and not for its price as well', async () => {
    const counter = await Counter.signIn();
    const { till } = counter;
    const paid = await till.save(till.pay(till.addLine(await till.take())));
    counter.setPrivileges('72 75 95');
    await counter.open(paid);
    const approval = { action: true as const, data: [], userunkid: '7', privileges: '92' };
    const asked = vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation').mockResolvedValue(approval);
    await button('Remove').last().click();
    await answer('Void', 'Void');
    await page.getByRole('option').first().click();
    await counter.press('Save');
    await page.getByRole('option').first().click();
    await answer('Give this back in cash', 'OK');
    expect(asked).toHaveBeenCalledOnce();
  });

  it('sends who has taken everything off a saved order to the list, where it is voided as a whole', async () => {
    const counter = await Counter.signIn();
    await counter.open(await counter.savedOrder());
    await button('Remove').click();
    await answer('Void', 'Void');
    await page.getByRole('option').first().click();
    await counter.press('Save');
    await answer('void it in the order list', 'OK');
  });

  it("moves a new order on from the key of another terminal's order", async () => {
    const counter = await (await Counter.signIn()).open();
    const { till } = counter;
    const theirs = await till.take();
    till.storage.add('last-order-key', Number(theirs.guestdata.guestunkid) + 100);
    theirs.guestdata.guestunkid = String(Number(theirs.guestdata.guestunkid) + 101);
    till.setOnline(false);
    await till.save(theirs);
    await counter.add();
    await Promise.all([counter.saveEnded(), counter.press('Save')]);
    expect(await till.database.getAllOrders()).toHaveLength(2);
  });

  it("keeps one user's unsaved order from the next user, and for the first", async () => {
    const counter = await (await Counter.signIn()).open();
    const { storage } = counter.till;
    const user = storage.read('userSetting')!;
    await counter.add();
    await expect.poll(() => storage.read('unsavedDirtyOrders')).toHaveLength(1);

    storage.add('userSetting', { ...user, userunkid: 'somebody else' });
    expect((await counter.open()).order.orderdata).toEqual([]);
    storage.add('userSetting', user);
    expect((await counter.open()).order.orderdata).toHaveLength(1);
  });

  it('takes up a new order that was turned into another type, also from a list that has it as it was before', async () => {
    const counter = await (await Counter.signIn()).open();
    await counter.add();
    const { order, till } = counter;
    Object.assign(order.guestdata, { type: OrderTypeCode.NoCharge, ordertype: 'NOCHARGE' });
    const listed = structuredClone(order);
    await counter.add('133');
    await expect
      .poll(() => till.storage.read('unsavedDirtyOrders')?.at(0)?.modified.orderdata)
      .toHaveLength(2);
    expect((await counter.open(listed)).order.orderdata).toHaveLength(2);
  });

  it('prints a changed saved order and stays on it; an unchanged one is printed and left without a save', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.savedOrder();
    await counter.open(saved);
    await counter.add();
    await Promise.all([counter.saveEnded(), counter.press('Print')]);
    expect(counter.till.printed).toEqual(['printOrder', 'kot', 'checker', 'labels']);
    expect(counter.order.orderdata.map((line) => line.addFlag)).toEqual([1, 1]);
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 1]);

    const saves = (await requestsTo(SAVE)).length;
    await counter.press('Print');
    await counter.press('Save');
    await expect.poll(() => counter.lockCalls(saved)).toEqual([1, 1, 0]);
    expect(counter.till.printed.slice(4)).toEqual(['printOrder']);
    expect(await requestsTo(SAVE)).toHaveLength(saves);
  });

  it('saves nothing for whoever may not, neither by the shortcut nor to print, which then shows what is saved', async () => {
    const counter = await Counter.signIn();
    const saved = await counter.savedOrder();
    const saves = (await requestsTo(SAVE)).length;
    counter.setPrivileges('72 75');
    await counter.open(saved);
    await counter.add();
    TestBed.inject(EventBus).publish('electron:shortcutpress', 'saveorder');
    await pause(1000);
    await counter.press('Print');
    await expect.element(page.getByText('Only what has been saved is printed.')).toBeVisible();
    expect(counter.till.printed).toEqual(['printOrder']);
    expect(await requestsTo(SAVE)).toHaveLength(saves);
  });

  it('saves what the settlement dialog has been paid', async () => {
    const counter = await paidInSettlement();
    const { order } = counter;
    await Promise.all([counter.saveEnded(), counter.press('Settle')]);
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
    expect(counter.till.printed.at(-1)).toBe('settleOrder');
  });

  it('says how much was sold meanwhile of what the order holds', async () => {
    const counter = await (await Counter.signIn()).open();
    for (let taps = 0; taps < 3; taps++) await counter.add('LAST3');
    const [{ productunkid, product_name }] = counter.order.orderdata;
    await demo('table/menu_stock', { where: { productunkid }, set: { product_stock: 1 } });
    await Promise.all([counter.saveEnded(), counter.press('Save')]);
    await answer(`Missing: 2 ${product_name}`, 'OK');
  });

  it('saves once for two presses of the shortcut, and logs a single-mode user out after the tickets', async () => {
    const counter = await (await Counter.signIn('counter')).open();
    const events = TestBed.inject(EventBus);
    const loggedOut = new Promise((resolve) =>
      events.subscribe('user:loggedout', () => resolve(performance.now())),
    );
    await counter.add();
    events.publish('electron:shortcutpress', 'saveorder');
    events.publish('electron:shortcutpress', 'saveorder');
    await counter.saveEnded();
    const savedAt = performance.now();
    expect(await loggedOut).toBeGreaterThan(savedAt + 900);
    expect(await requestsTo(SAVE)).toHaveLength(1);
  });
});

/** A new build is there; the hand is off the screen after a tenth of a second. */
function offerBuild() {
  const reload = vi.spyOn(TestBed.inject(WebCache), 'reload').mockReturnValue();
  const guard = TestBed.inject(WindowGuard);
  guard.timing.quiet = 100;
  guard.reloadWhenFree();
  return reload;
}

it('puts a new build off while an order is being typed, until the screen is left', async () => {
  const counter = await (await Counter.signIn()).open();
  await counter.add();
  const reload = offerBuild();
  await pause(500);
  expect(reload).not.toHaveBeenCalled();

  await TestBed.inject(NavigatorService).setRoot('OrderSummaryPage');
  await expect.poll(() => reload).toHaveBeenCalledOnce();
  await counter.open();
  expect(counter.order.orderdata).toHaveLength(1);
});

it('lets a new build in between two orders, but not under a dialog', async () => {
  const counter = await (await Counter.signIn()).open();
  await counter.press('Save');
  await expect.element(button('OK')).toBeVisible();
  const reload = offerBuild();
  await pause(500);
  await Promise.all([answer('Add at least one item', 'OK'), counter.add()]);
  expect(reload).not.toHaveBeenCalled();
  await Promise.all([counter.saveEnded(), counter.press('Save')]);
  await expect.poll(() => reload, { timeout: 15_000 }).toHaveBeenCalledOnce();
});

it('tells the pole display what is added, what is removed, and when the order is done', async () => {
  const shown: string[] = [];
  const pole: Partial<PoleDisplayService> = {
    isDisplayConnected: true,
    updateStatus: vi.fn(),
    setPoleDisplay: vi.fn(),
    displayOnPole: (...rows) => shown.push(rows.join(' / ')),
    showWelcomeMsg: () => shown.push('welcome'),
    showDisplayText: () => shown.push('idle'),
    showThankYou: () => shown.push('thanks'),
  };
  const counter = await Counter.signIn('manager', [{ provide: PoleDisplayService, useValue: pole }]);
  await counter.open();
  await counter.add('NODISCOUNT');
  await button('Remove').click();
  await counter.add('NODISCOUNT');
  await Promise.all([counter.saveEnded(), counter.press('Save')]);
  const added = 'Gift card / Total: 25.5';
  expect(shown).toEqual(['welcome', added, '(Removed) Gift card / Total: 0.5', added, 'thanks']);
});
