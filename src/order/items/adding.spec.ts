/*
 * Follows a tap on a menu tile through the item service to the lines of the order, which the tests
 * read back from `screen.lines`. Questions are answered in two ways: the wizard, item group and
 * modifier dialogs are mocks whose answers are queued beforehand, while messages and keypads are
 * found by their words and answered with a button. A tap that waits for such an answer must not be
 * awaited first, so it runs alongside `answer`. Settings are changed by storing an altered record
 * before the tap that depends on it.
 */
import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type OrderItemLine, ReceiptType } from '../engine/order-record.ts';
import type { ItemWizardResult } from './item-dialogs.ts';
import { MenuStore } from './menu-store.ts';
import { answer, approveAsManager, buttonsOf, dialogWith, OrderScreen } from './taking-order.fixture.ts';

const summary = (lines: OrderItemLine[]) =>
  lines.map((line) => `${line.itemorderid} ${line.quantity} ${line.product_name}`);

describe('adding items', () => {
  it('counts every rapid tap, in order, and never repeats a position id', async () => {
    const screen = await OrderScreen.open('waiter');
    const punched = vi.fn();
    TestBed.inject(EventBus).subscribe('item:punchedItem', punched);
    // These taps start without waiting for one another, so it is `addItem` that must line them up.
    // The three of 101 end in one line of 3, while 102 and 103 take the ids 1002 and 1003.
    await Promise.all(['101', '102', '101', '103', '101'].map((sku) => screen.tap(sku)));
    // Leaves two lines, the last with id 1003. An id made from the number of lines would now give
    // 1003 again; the soup must get 1004.
    screen.lines.splice(1, 1);
    await screen.tap('121');
    expect(summary(screen.lines)).toEqual([
      'ITMNO_1001 3 Garlic bread',
      'ITMNO_1003 1 Padrón peppers',
      'ITMNO_1004 1 Tomato soup',
    ]);
    // At a menu price of 4.5 three make 13.5, so the total of 15.147 holds more than price times
    // quantity.
    expect(screen.lines[0]).toMatchObject({
      totalprice: 15.147,
      waiterunkid: screen.order.guestdata.waiterunkid,
    });
    // Five rapid taps and the soup: a tap that only raises a quantity is announced too.
    expect(punched).toHaveBeenCalledTimes(6);
  });

  it('lets taps wait behind a question, and goes on after a dialog has failed', async () => {
    const screen = await OrderScreen.open();
    let finish!: (result: ItemWizardResult) => void;
    // The executor runs at once, so `finish` is set before the first tap. The other two answers go
    // to the OPENPRICE taps: one wizard fails, the other is closed early and so has no `data`.
    screen.dialogs.openItemWizard
      .mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
      .mockRejectedValueOnce(new Error('not loaded'))
      .mockResolvedValueOnce({ action: 'punched' });
    // `Promise.all` would reject at the second tap and hide how the others ended.
    const taps = Promise.allSettled(
      ['WEIGHT', 'OPENPRICE', 'OPENPRICE', '101'].map((sku) => screen.tap(sku)),
    );
    expect(screen.lines).toEqual([]);
    // Empty texts leave the item's own values, hence the price of 18 and the name below. The seat
    // arrives as text and becomes the number in `pax`.
    finish({ action: 'punched', data: { quantity: '0.35', price: '', product_name: '', seat: '2' } });
    // A failure belongs to its own tap: `addItem` passes it to that caller, but the queue goes on.
    // A wizard closed early is no failure, though it adds nothing.
    expect((await taps).map((tap) => tap.status)).toEqual([
      'fulfilled',
      'rejected',
      'fulfilled',
      'fulfilled',
    ]);
    // Garlic bread gets 1002, so the two taps without a line used up no id.
    expect(summary(screen.lines)).toEqual([
      'ITMNO_1001 0.35 Salad bar, by the kilo',
      'ITMNO_1002 1 Garlic bread',
    ]);
    expect(screen.lines[0]).toMatchObject({ price: 18, pax: 2 });
  });

  it('asks for a manager at the first dish of an order that was begun yesterday, once', async () => {
    const screen = await OrderScreen.open('waiter');
    const storage = TestBed.inject(StorageService);
    const terminal = structuredClone(storage.read('selectedTerminal')!);
    const general = { activatedayclose: '1', notifydayclose: '1', workingdate: '2024-05-01' };
    Object.assign((terminal.outletconfig.general ??= {}), general, { systemdate: '2024-05-01 09:00:00' });
    storage.add('selectedTerminal', terminal);
    await screen.tap('101');
    expect(screen.lines).toHaveLength(1);

    screen.newOrder(OrderTypeCode.TakeAway);
    // `guestunkid` counts in seconds here, so taking off 86,400 makes the order a day older.
    screen.order.guestdata.guestunkid = String(Number(screen.order.guestdata.guestunkid) - 24 * 60 * 60);
    // Kept unawaited, because the tap can't end before the gate is answered. Cancelling resolves
    // it without a line.
    const refused = screen.tap('101');
    await answer('Manager approval', 'Cancel');
    await refused;
    expect(screen.lines).toEqual([]);
    const approved = screen.tap('101');
    await approveAsManager();
    await approved;
    // Without lines the order counts as waiting for its first dish again. The next tap still asks
    // nothing, since `mayBegin` has kept this order's `guestunkid`.
    screen.lines.pop();
    await screen.tap('102');
    expect(screen.lines).toHaveLength(1);
  });

  it('refuses the thousandth', async () => {
    const screen = await OrderScreen.open();
    await screen.tap('101', 999);
    // A copy, since the lines are live records and would otherwise be compared with themselves.
    const before = structuredClone(screen.lines);
    await screen.tap('101');
    await answer('at most 999', 'OK');
    // The line's own add action meets the same limit, and undefined is its sign for a refusal.
    expect(await screen.act('add')).toBeUndefined();
    await answer('at most 999', 'OK');
    expect(screen.lines).toEqual(before);
  });

  // The number is how many taps pass before the question comes: LAST3 gives three and asks at the
  // fourth, the others ask at once.
  it.each([
    ['FROZEN', 'No catch today', 0],
    ['706', 'Plum tart Out of stock', 0],
    ['LAST3', 'Braised short rib Out of stock', 3],
  ])('%s takes a right and a yes', async (sku, words, free) => {
    const screen = await OrderScreen.open('manager');
    const ordered = () => screen.lines[0]?.quantity ?? 0;
    await screen.tap(sku, free);
    await Promise.all([screen.tap(sku), answer(words, 'Cancel')]);
    expect(ordered()).toBe(free);
    await Promise.all([screen.tap(sku), answer(words, 'Yes')]);
    expect(ordered()).toBe(free + 1);

    const storage = TestBed.inject(StorageService);
    // Takes away all rights in mid-order. The same tap then gets a message with OK alone, and the
    // quantity stays.
    storage.add('userSetting', { ...storage.read('userSetting')!, privilege: '{}' });
    await screen.tap(sku);
    expect([...buttonsOf(await dialogWith(words)).keys()]).toEqual(['OK']);
    expect(ordered()).toBe(free + 1);
  });

  it('shows a freeze reason as text, and ignores stock where it is not counted', async () => {
    const screen = await OrderScreen.open('waiter');
    const storage = TestBed.inject(StorageService);
    const unkid = screen.product('101').productunkid;
    storage.add('APP_freezeitem', [{ product_type: 'ITEM', unkid, freeze_reason: '<img src=x>' }]);
    await screen.tap('101');
    // The reason must be found letter for letter; taken as markup it would leave no such words in
    // the dialog.
    await answer('<img src=x>', 'OK');
    // With counting off, 706 goes on the order unasked, although it is out of stock in the test
    // above. It gets the first id, as the refused tap took none.
    storage.add('selectedTerminal', { ...storage.read('selectedTerminal')!, menuiteminventoryisactive: '0' });
    await screen.tap('706');
    expect(summary(screen.lines)).toEqual(['ITMNO_1001 1 Plum tart']);
  });

  it('asks about an item that is out of hours, and about its own sub-group rather than the one shown', async () => {
    const screen = await OrderScreen.open();
    await Promise.all([screen.tap('MORNING'), answer('Active Time of this Item is Over', 'Yes')]);
    await Promise.all([screen.tap('611'), answer('active time of subgroup is over', 'Cancel')]);
    expect(summary(screen.lines)).toEqual(['ITMNO_1001 1 Full breakfast']);
  });

  it('orders the member that was picked from an item group', async () => {
    const screen = await OrderScreen.open();
    // The empty rejection stands for a dismissed dialog, so the first of the two taps adds nothing
    // and the second orders the third member.
    screen.dialogs.openItemGroup
      .mockRejectedValueOnce('')
      .mockImplementationOnce(({ data }) => Promise.resolve(data[2]));
    await screen.tap('GROUP3', 2);
    expect(screen.lines).toMatchObject([{ product_name: 'Margherita, large', price: 13, quantity: 1 }]);
    const [{ data }] = screen.dialogs.openItemGroup.mock.calls[0];
    expect(data.map((member) => Number(member.display_price))).toEqual([8, 10, 13]);
  });

  it('takes forced modifiers from their dialog, at a typed price where that is open', async () => {
    const screen = await OrderScreen.open();
    const { items } = screen;
    // Closing the dialog of forced modifiers gives up the dish: two taps leave a quantity of 1.
    screen.dialogs.openModifiers
      .mockResolvedValueOnce({ action: 'close', data: [] })
      .mockImplementationOnce(({ parentItem }) => {
        const group = items.getModifierGroup(parentItem).find((entry) => entry.isforcemodifier === '1')!;
        const mash = items.getModifierItem(group.id, parentItem).at(-1)!;
        // A prepared line isn't appended to its parent, so it reaches the dish only through this
        // answer.
        return Promise.resolve({
          action: 'save',
          data: [items.getPreparedModifierItem(group.id, mash, parentItem)],
        });
      });
    await screen.tap('FORCED', 2);
    expect(screen.lines).toMatchObject([
      { quantity: 1, modifier: [{ product_name: 'Truffle mash', totalmodprice: 2.805 }] },
    ]);

    const toppings = items
      .getModifierGroup(screen.product('301'))
      .find((group) => group.value === 'Toppings')!;
    const request = items.getModifierItem(toppings.id, {}).at(-1)!;
    const [price] = await Promise.all([items.getModifierPrice(request), answer('Enter Price', '4', 'Enter')]);
    expect(price).toBe('4');
    // With `applyrateonsale` off the price of 3 is ignored, and no keypad opens.
    expect(await items.getModifierPrice({ ...request, price: 3, applyrateonsale: '0' })).toBe(0);
  });

  it('gives a set menu its parts, also when its tile was never shown', async () => {
    const screen = await OrderScreen.open();
    await screen.tap('226', 2);
    expect(screen.lines).toHaveLength(1);
    // Still two parts after two taps. Their ids are counted apart from those of the lines, which
    // start at 1001 as well.
    expect(screen.lines[0].modifier).toMatchObject([
      { moditemorderid: 'ITMNO_1001', product_name: 'Soup of the day', price: 0 },
      { moditemorderid: 'ITMNO_1002', product_name: 'Bread basket' },
    ]);
  });

  it('asks about a set menu with a frozen part', async () => {
    const screen = await OrderScreen.open();
    await screen.tap('226');
    // Freezing goes by product id, which is read here from the part that the first tap put on the
    // line.
    const { productunkid: unkid } = screen.lines[0].modifier[0];
    const frozen = [{ product_type: 'ITEM' as const, unkid, freeze_reason: 'Spilt' }];
    TestBed.inject(StorageService).add('APP_freezeitem', frozen);
    await Promise.all([screen.tap('226'), answer('Soup of the day (Spilt)', 'Cancel')]);
    expect(summary(screen.lines)).toEqual(['ITMNO_1001 1 Lunch set']);
    await Promise.all([screen.tap('226'), answer('Soup of the day (Spilt)', 'Yes')]);
    expect(summary(screen.lines)).toEqual(['ITMNO_1001 2 Lunch set']);
  });

  it("gives a dish the course of its menu section only when it hasn't one of its own", async () => {
    const screen = await OrderScreen.open('waiter', OrderTypeCode.DineIn);
    const storage = TestBed.inject(StorageService);
    // Only dine-in orders heed this setting. By seat, the wizard opens for every dish but doesn't
    // ask for the course itself.
    storage.add('receiptType', { ...storage.read('receiptType')!, DineinReceipt: ReceiptType.bySeat });
    // Hands back the course that was offered, so an undefined one leaves the dish its own. A new
    // seat each time keeps the two soups on separate lines.
    screen.dialogs.openItemWizard.mockImplementation(({ subGroupCourse: courseunkid }) =>
      Promise.resolve({ action: 'punched', data: { courseunkid, seat: screen.lines.length + 1 } }),
    );
    const soup = screen.product('121');
    const own = soup.courseunkid;
    TestBed.inject(MenuStore).subGroupOf(soup)!.courseunkid = 'mains';
    await screen.tap('121');
    soup.courseunkid = '';
    await screen.tap('121');
    expect(screen.lines.map((line) => line.courseunkid)).toEqual([own, 'mains']);
  });

  it('charges nothing in a no-charge order where the outlet says so, and leaves the menu its price', async () => {
    const screen = await OrderScreen.open('manager', OrderTypeCode.NoCharge);
    const storage = TestBed.inject(StorageService);
    const terminal = structuredClone(storage.read('selectedTerminal')!);
    // The type of the order isn't enough: `pricesNothing` needs this switch too, and no rate plan
    // in force.
    terminal.outletconfig.nocharge!.isitempricezero = '1';
    storage.add('selectedTerminal', terminal);
    await screen.tap('101');
    expect(screen.lines).toMatchObject([{ price: 0, totalprice: 0, taxgroupunkid: null, tax: [] }]);
    // The zero price must go on a copy; on the menu's record it would follow the product into
    // later orders.
    expect(screen.product('101').price).toBe('4.5000');

    const groups = structuredClone(storage.read('APP_modifiers')!);
    // Makes the parts chargeable first, so that the zeros below come from the no-charge order and
    // not from parts that cost nothing anyway.
    for (const part of Object.values(groups).flatMap((group) => group.products))
      Object.assign(part, { price: '2.0000', applyrateonsale: '1' });
    storage.add('APP_modifiers', groups);
    await screen.tap('226');
    expect(screen.lines[1].modifier.map((part) => part.totalmodprice)).toEqual([0, 0]);
  });

  it('publishes a reward instead of adding it', async () => {
    const screen = await OrderScreen.open();
    const prepared = vi.fn<(line: OrderItemLine) => void>();
    TestBed.inject(EventBus).subscribe('item:loyaltyItemAdded', prepared);
    await screen.items.addItem({ ...screen.product('101'), isLoyalty: true, quantity: 2 });
    await screen.tap('101');
    // The reward was prepared first but gets 1002, after the tapped dish. It keeps its quantity of
    // 2 and isn't merged with the line of the same product.
    screen.items.processLoyaltyItem(prepared.mock.calls[0][0]);
    expect(summary(screen.lines)).toEqual(['ITMNO_1001 1 Garlic bread', 'ITMNO_1002 2 Garlic bread']);
  });
});
