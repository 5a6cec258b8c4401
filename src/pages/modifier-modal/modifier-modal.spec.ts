import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import type { ModifierItemRecord } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import {
  answer,
  approveAsManager,
  buttonsOf,
  dialogWith,
  OrderScreen,
  press,
} from '../../order/items/taking-order.fixture.ts';
import { textsOf } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ModifierModalComponent } from './modifier-modal.component.ts';

const CHICKEN = 'Grilled chicken with sides';
const EVERY_DAY = '127';

const storage = () => TestBed.inject(StorageService);
const chosen = () => textsOf('.modifiers-chosen li .grow');

async function openScreen(user: string, orderType?: number): Promise<OrderScreen> {
  const screen = await OrderScreen.open(user, orderType);
  screen.dialogs.openModifiers.mockImplementation((params) =>
    TestBed.inject(ModalService).openLargeModal(ModifierModalComponent, params),
  );
  return screen;
}

/** Gives the modifier's product id. */
function editModifier(name: string, changes: Partial<ModifierItemRecord> = {}): string {
  const groups = structuredClone(storage().read('APP_modifiers')!);
  const items = Object.values(groups).flatMap((group) => group.products);
  const item = items.find(({ product_name }) => product_name === name)!;
  Object.assign(item, changes);
  storage().add('APP_modifiers', groups);
  return item.productunkid;
}

function makeSidesUnavailable(): void {
  storage().add('APP_freezeitem', [
    { product_type: 'ITEM', unkid: editModifier('Rice'), freeze_reason: '<img src=x>' },
  ]);
  const outletunkid = new Common().getOutletID();
  storage().add('APP_stockitem', [{ outletunkid, productunkid: editModifier('Fries'), product_stock: 0 }]);
  editModifier('Side salad', { inactive_days: EVERY_DAY });
}

async function orderChicken(screen: OrderScreen, ...modifiers: string[]): Promise<void> {
  const tap = screen.tap('FORCED');
  const dialog = await dialogWith(CHICKEN);
  for (const name of modifiers) {
    await press(dialog, name);
    await expect.poll(chosen).toContain(name);
  }
  await answer(CHICKEN, 'Save');
  await tap;
}

describe('the modifier dialog', () => {
  it('keeps frozen, sold-out and resting modifiers from a waiter', async () => {
    const screen = await openScreen('waiter');
    makeSidesUnavailable();
    void screen.tap('FORCED');
    const dialog = await dialogWith(CHICKEN);
    await press(dialog, 'Rice');
    await answer('<img src=x>', 'OK');
    await press(dialog, 'Fries');
    await answer('Out of stock', 'OK');
    expect(buttonsOf(dialog).has('Side salad')).toBe(false);
    expect(chosen()).toEqual([]);
  });

  it('lets a manager order them after a question, and jumps on to the second forced group', async () => {
    const screen = await openScreen('manager');
    makeSidesUnavailable();
    const rules = structuredClone(storage().read('APP_productsmodifier')!);
    const [sides, sauces] = Object.values(rules[screen.product('FORCED').productunkid]);
    sides.jump_next = sauces.isforcemodifier = sauces.minimum_modifier = '1';
    storage().add('APP_productsmodifier', rules);

    void screen.tap('FORCED');
    const dialog = await dialogWith(CHICKEN);
    await press(dialog, 'Rice');
    await answer('Frozen', 'Cancel');
    await press(dialog, 'Fries');
    await answer('Out of stock', 'Yes');
    await press(dialog, 'Side salad');
    await answer('not on offer', 'Yes');
    await expect
      .poll(() => textsOf('modifier-modal .chip[aria-pressed=true]'))
      .toEqual([expect.stringContaining('Sauce')]);
    [...buttonsOf(dialog)].find(([caption]) => caption.startsWith('Choose sides'))![1].click();
    await press(dialog, 'Save');
    await answer('at least 1 modifier items from Sauce', 'OK');
    await press(dialog, 'Peppercorn');
    await expect.poll(chosen).toEqual(['Fries', 'Side salad', 'Peppercorn']);
  });

  it('puts a word on the ingredient that is tapped with it, adds none of it, and leaves all others alone', async () => {
    const screen = await openScreen('waiter');
    await screen.tap('301');
    const [burger] = screen.lines;
    const choose = async (...captions: string[]) => {
      const { guestdata } = screen.order;
      const result = screen.dialogs.openModifiers({ parentItem: burger, guestdata, add: false });
      await press(await dialogWith('Classic burger'), ...captions);
      await answer('Classic burger', 'Save');
      await result;
      return burger.modifier.map((one) => [one.quantity, one.short_name, one.product_name].join(' '));
    };
    expect(await choose('Onion', 'Bacon')).toEqual(['1  Onion', '1  Bacon']);
    // As an order from elsewhere has them.
    for (const line of burger.modifier) delete line.short_name;
    const rules = structuredClone(storage().read('APP_productsmodifier')!);
    for (const rule of Object.values(rules[burger.productunkid])) rule.maximum_modifier = '2';
    storage().add('APP_productsmodifier', rules);
    expect(await choose('Light', 'Onion')).toEqual(['1 Light Onion', '1  Bacon']);

    await choose('Remove Bacon');
    expect(await choose('Cheese')).toEqual(['1 Light Onion', '1  Cheese']);
  });

  it('says what an extra comes to that is charged by the weight of its dish', async () => {
    const screen = await openScreen('waiter');
    const rules = structuredClone(storage().read('APP_productsmodifier')!);
    rules[screen.product('WEIGHT').productunkid] = rules[screen.product('301').productunkid];
    storage().add('APP_productsmodifier', rules);
    screen.dialogs.openItemWizard.mockResolvedValueOnce({ action: 'punched', data: { quantity: '0.3' } });
    await screen.tap('WEIGHT');
    const { guestdata } = screen.order;
    const result = screen.dialogs.openModifiers({ parentItem: screen.lines[0], guestdata, add: false });
    await press(await dialogWith('Salad bar'), 'Avocado', 'Onion');
    await expect.poll(() => textsOf('.modifiers-chosen li')).toEqual(['1xAvocado0.60', '1xOnion']);
    await answer('Salad bar', 'Save');
    await result;
  });

  it('charges nothing in a no-charge order, unless a rate plan prices the modifier', async () => {
    const screen = await openScreen('manager', OrderTypeCode.NoCharge);
    const terminal = structuredClone(storage().read('selectedTerminal')!);
    terminal.outletconfig.nocharge!.isitempricezero = '1';
    storage().add('selectedTerminal', terminal);
    await orderChicken(screen, 'Truffle mash');

    // No plan prices the demo's modifiers, so this one becomes a dish that costs 4.95 on the terrace.
    editModifier('Truffle mash', { productunkid: screen.product('101').productunkid });
    const plans = storage().read('APP_RatePlan')!;
    const plan = String(plans.find(({ pricename }) => pricename === 'Terrace')!.priceunkid);
    storage().add('ratePlan', { ...storage().read('ratePlan')!, nochargerateplan: plan });
    await orderChicken(screen, 'Truffle mash');
    await expect.poll(() => screen.lines).toHaveLength(2);
    expect(screen.lines.map(({ modifier }) => modifier[0].totalmodprice)).toEqual([0, 5.5539]);
  });

  it("voids a modifier that was saved offline, in the approving manager's name", async () => {
    const screen = await openScreen('cashier');
    await orderChicken(screen, 'Rice', 'Truffle mash');
    screen.save('offline');
    const { guestdata } = screen.order;
    const result = screen.dialogs.openModifiers({ parentItem: screen.lines[0], guestdata, add: false });

    await press(await dialogWith(CHICKEN), 'Remove Truffle mash');
    await approveAsManager();
    await answer('(Truffle mash)', 'Wastage');
    await answer('Select Reason', 'Dropped');
    await answer('Voided', 'Save');
    const [rice, mash] = (await result).data;
    expect([rice.void, mash.void]).toEqual([0, 3]);
    expect(storage().read('APP_user')![mash.voiduserunkid!]).toBe('Maya Lindqvist');
  });
});
