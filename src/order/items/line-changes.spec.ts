import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { type ItemDiscountLine, VoidKind } from '../engine/order-record.ts';
import { answer, approveAsManager, dialogWith, OrderScreen, press } from './taking-order.fixture.ts';

/** Five tote bags at 12, untaxed, saved. */
async function savedFive(user = 'waiter'): Promise<OrderScreen> {
  const screen = await OrderScreen.open(user);
  await screen.tap('953', 5);
  screen.save();
  return screen;
}

async function giveReason(kind = 'Void'): Promise<void> {
  await answer('Void or wastage', kind);
  await answer('Select Reason', 'Dropped');
}

async function typeQuantity(
  screen: OrderScreen,
  quantity: string,
  then?: () => Promise<void>,
): Promise<void> {
  await Promise.all([
    screen.act('askquantity'),
    answer('Quantity', ...quantity.split(''), 'Enter').then(then),
  ]);
}

/** Quantity, total and void kind of each line. */
const state = ({ lines }: OrderScreen) => lines.map((line) => [line.quantity, line.totalprice, line.void]);

describe('changing lines', () => {
  it('asks once for a partial void, and keeps the voided part priced as it grows and shrinks', async () => {
    const screen = await savedFive();
    await typeQuantity(screen, '3', () => giveReason('Wastage'));
    expect(state(screen)).toEqual([
      [3, 36, 0],
      [2, 24, 3],
    ]);
    expect(screen.lines[1]).toMatchObject({
      addFlag: -1,
      updated: -1,
      voiduserunkid: new Common().getUserID(),
    });
    expect(screen.lines[1].foliodetailunkid).toBeUndefined();

    await screen.act('remove');
    expect(state(screen)).toEqual([
      [2, 24, 0],
      [3, 36, 3],
    ]);
    await screen.act('add');
    await screen.tap('953');
    expect(state(screen)).toEqual([
      [4, 48, 0],
      [1, 12, 3],
    ]);
    await typeQuantity(screen, '7');
    expect(state(screen)).toEqual([[7, 84, 0]]);
  });

  it.each([
    ['unsaved', 'Void'],
    ['saved', 'Void or wastage'],
  ])(
    'says of a dish on an %s order that its coupon is spent, before it is thrown away',
    async (state, title) => {
      const screen = await OrderScreen.open();
      await screen.tap('953');
      screen.lines[0].discount.push({ void: 0, loyalty: 'club', remark: 'A cola on us' } as ItemDiscountLine);
      if (state === 'saved') screen.save();
      const voided = screen.act('voiditem');
      const question = await dialogWith('A cola on us');
      expect(question.textContent).toMatch(new RegExp(`^${title}.*A cola on us has been used up`));
      await press(question, 'Cancel');
      expect(await voided).toBeUndefined();
      expect(screen.lines[0].void).toBe(0);
    },
  );

  it('takes back as many of the voided as are ordered again at once', async () => {
    const screen = await OrderScreen.open();
    await screen.addOpenItem('Cake', 5, 5);
    screen.save();
    await typeQuantity(screen, '1', giveReason);
    await screen.addOpenItem('Cake', 5, 3);
    expect(state(screen)).toEqual([
      [4, 20, 0],
      [1, 5, 1],
    ]);
    await screen.addOpenItem('Cake', 5, 3);
    expect(state(screen)).toEqual([[7, 35, 0]]);
  });

  it('keeps two plates off the scales apart, each with its own void', async () => {
    const screen = await OrderScreen.open();
    for (const quantity of ['0.5', '0.4']) {
      screen.dialogs.openItemWizard.mockResolvedValueOnce({ action: 'punched', data: { quantity } });
      await screen.tap('WEIGHT');
    }
    screen.save();
    await typeQuantity(screen, '0.3', giveReason);
    await Promise.all([
      screen.act('askquantity', screen.lines[1]),
      answer('Quantity', '0', '.', '5', 'Enter'),
    ]);
    expect(screen.lines.map((line) => [line.quantity, line.void])).toEqual([
      [0.3, 0],
      [0.5, 0],
      [0.2, 1],
    ]);
  });

  it('voids only what goes below the saved quantity', async () => {
    const screen = await savedFive();
    await typeQuantity(screen, '7');
    await typeQuantity(screen, '5');
    expect(state(screen)).toEqual([[5, 60, 0]]);
    await typeQuantity(screen, '7');
    await typeQuantity(screen, '3', giveReason);
    expect(state(screen)).toEqual([
      [3, 36, 0],
      [2, 24, 1],
    ]);
  });

  it('books only what was saved when a raised line is voided whole', async () => {
    const screen = await savedFive();
    await typeQuantity(screen, '7');
    await Promise.all([screen.act('voiditem'), giveReason()]);
    expect(state(screen)).toEqual([[5, 60, 1]]);
  });

  it('voids the whole line with the kind and reason of its voided part', async () => {
    const screen = await savedFive();
    await Promise.all([screen.act('remove'), giveReason('Wastage')]);
    const { reason } = screen.lines[1];
    expect(await screen.act('voiditem')).toMatchObject({ action: 'void', hasChanges: true });
    expect(screen.lines).toMatchObject([
      { quantity: 5, totalprice: 60, void: VoidKind.wastageItem, reason, updated: -1 },
    ]);
  });

  it('voids the whole line also after a partial void was saved, and ordering it again leaves that void alone', async () => {
    const screen = await savedFive();
    await Promise.all([screen.act('remove'), giveReason()]);
    screen.save();
    await Promise.all([screen.act('voiditem'), giveReason()]);
    await screen.tap('953', 2);
    await screen.act('add', screen.lines[2]);
    expect(state(screen)).toEqual([
      [4, 48, 1],
      [1, 12, 1],
      [3, 36, 0],
    ]);
  });

  it('asks for kind and reason again after an offline save', async () => {
    const screen = await savedFive();
    await Promise.all([screen.act('remove'), giveReason('Wastage')]);
    screen.save('offline');
    await Promise.all([screen.act('remove'), giveReason()]);
    expect(state(screen)).toEqual([
      [3, 36, 0],
      [1, 12, 3],
      [1, 12, 1],
    ]);
  });

  it('does not take a line that was saved offline and voided whole for the voided part of its like', async () => {
    const screen = await OrderScreen.open();
    await screen.addOpenItem('Cake', 5);
    await screen.addOpenItem('Pie', 5);
    screen.save('offline');
    await Promise.all([screen.act('voiditem'), giveReason()]);
    await screen.act('add', screen.lines[1]);
    expect(screen.lines).toMatchObject([{ void: VoidKind.voidItem }, { quantity: 2 }]);
  });

  it('takes a manager for a user without the right, and changes nothing when anyone gives up', async () => {
    const screen = await savedFive('cashier');
    const before = structuredClone(screen.lines);
    const cancels = [
      () => answer('Manager approval', 'Cancel'),
      () => approveAsManager().then(() => answer('Void or wastage', 'Cancel')),
      () =>
        approveAsManager()
          .then(() => answer('Void or wastage', 'Void'))
          .then(() => answer('Select Reason', 'Close')),
    ];
    for (const cancel of cancels)
      expect((await Promise.all([screen.act('remove'), cancel()]))[0]).toBeUndefined();
    expect(screen.lines).toEqual(before);

    await Promise.all([screen.act('voiditem'), approveAsManager().then(() => giveReason())]);
    expect(screen.lines[0].void).toBe(VoidKind.voidItem);
    expect(screen.lines[0].voiduserunkid).toMatch(/\d/);
    expect(screen.lines[0].voiduserunkid).not.toBe(new Common().getUserID());
  });

  it('adds none to a dish that was frozen since, as the menu adds none', async () => {
    const screen = await OrderScreen.open('waiter');
    await screen.tap('953');
    const { productunkid: unkid } = screen.lines[0];
    const frozen = { product_type: 'ITEM' as const, unkid, freeze_reason: 'Recalled' };
    new Common().storage.add('APP_freezeitem', [frozen]);
    await Promise.all([screen.act('add'), answer('Recalled', 'OK')]);
    expect(screen.lines[0].quantity).toBe(1);
  });

  it('gives more of a dish at the price of that moment, and what was voided since the last save at its own', async () => {
    const screen = await OrderScreen.open('waiter', OrderTypeCode.DineIn);
    const { storage } = new Common();
    const [[id, season]] = Object.entries(storage.read('APP_HappyHours')!);
    storage.add('APP_HappyHours', { [id]: { ...season, activedays: '0' } });
    vi.setSystemTime(new Date().setHours(18, 0));
    await screen.tap('903', 2);
    screen.lines[0].remark = 'No foam';
    screen.save();
    vi.setSystemTime(new Date().setHours(19, 30));
    await Promise.all([screen.act('remove'), giveReason()]);
    await typeQuantity(screen, '4');
    await screen.act('add');
    expect(screen.lines.map((line) => [line.quantity, line.price, line.remark])).toEqual([
      [2, 4.55, 'No foam'],
      [3, 6.5, 'No foam'],
    ]);
  });

  it('lowers an unsaved weight of 1 instead of voiding it, and voids it rather than going below 0', async () => {
    const screen = await OrderScreen.open('cashier');
    screen.dialogs.openItemWizard.mockResolvedValue({ action: 'punched', data: { quantity: '1' } });
    await screen.tap('WEIGHT');
    await typeQuantity(screen, '0.3');
    expect(screen.lines).toMatchObject([{ quantity: 0.3, void: 0 }]);
    await screen.act('remove');
    expect(screen.lines).toMatchObject([{ quantity: 0.3, void: 1, reason: '' }]);
  });

  it('voids a modifier freely until it is saved', async () => {
    const screen = await OrderScreen.open('waiter');
    await screen.tap('226');
    const voidPart = (index: number) => {
      const [product] = screen.lines;
      const item = product.modifier[index];
      return screen.items.validateVoiditem({
        index,
        item,
        originalItem: structuredClone(item),
        other_data: {},
        original_other_data: {},
        itemPrivileges: new Common().itemPrivileges(item, 'TAKEAWAY', 2),
        modalData: { product },
      });
    };
    await voidPart(0);
    screen.save();
    await Promise.all([voidPart(1), giveReason('Wastage')]);
    expect(screen.lines).toMatchObject([{ void: 0, modifier: [{ void: 1 }, { void: 3, updated: -1 }] }]);
  });

  it('shows the name of the line as text', async () => {
    const screen = await OrderScreen.open();
    await screen.addOpenItem('<img src=x>', 5);
    screen.save();
    await Promise.all([screen.act('voiditem'), answer('<img src=x>', 'Cancel')]);
  });

  it.each(['online', 'offline'] as const)(
    'holds the new lines of a course saved %s, and fires what it held',
    async (where) => {
      const screen = await OrderScreen.open();
      await screen.tap('205', 2);
      screen.save(where);
      await Promise.all([screen.tap('212'), screen.tap('101')]);
      const marks = () =>
        screen.lines.map((line) => [line.hold, line.holdcourse, line.difference, line.updated].join(' '));
      screen.items.doHoldCourse(screen.lines[0].courseunkid, 1);
      expect(marks()).toEqual(['0 0 0 1', '1 1 0 0', '0 0 0 0']);
      screen.items.doHoldCourse(screen.lines[0].courseunkid, 0, false);
      expect(marks()[1]).toBe('1 0 0 0');
      screen.items.doHoldCourse(screen.lines[0].courseunkid, 0);
      expect(marks()).toEqual(['0 0 0 1', '0 0 1 0', '0 0 0 0']);
    },
  );
});
