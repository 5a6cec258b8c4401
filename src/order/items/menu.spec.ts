import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { DatabaseService } from '../../core/database/database.service.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import type { MenuConfig } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { signIn } from '../../testing/sign-in.ts';
import type { ItemService } from './item.service.ts';
import { OrderScreen } from './taking-order.fixture.ts';

function show(items: ItemService, group: string, subGroup?: string): string[] {
  items.refreshSubMenuGroupList(items.screen.menugroup.find((tab) => tab.value === group)!);
  if (subGroup)
    items.refreshSubMenugroupChange(items.screen.submenugroup.find((tab) => tab.value === subGroup)!);
  return items.screen.products.map((tile) => tile.product_name);
}

describe('the menu', () => {
  it('offers what is out of hours only to a user with the right, whoever came before', async () => {
    const { items } = await OrderScreen.open('manager');
    expect(show(items, 'Breakfast')).toContain('Full breakfast');
    expect(items.screen.submenugroup).toMatchObject([{ value: 'All day', clicked: 1 }, { value: 'Early' }]);

    await signIn('waiter');
    await items.callOnInit();
    expect(show(items, 'Breakfast')).not.toContain('Full breakfast');
    expect(items.screen.submenugroup.map((tab) => tab.value)).toEqual(['All day']);
    expect(items.searchProducts('porridge')).toEqual([]);
  });

  it('catches up with the clock between two orders, never during one', async () => {
    const screen = await OrderScreen.open('waiter');
    const { items } = screen;
    const shown = () => items.screen.products.map((product) => product.product_name);
    show(items, 'Breakfast');
    await screen.tap('603');
    vi.setSystemTime(new Date().setHours(8, 0));
    items.setOrder(screen.order);
    expect(shown()).not.toContain('Full breakfast');

    screen.newOrder(OrderTypeCode.TakeAway);
    expect(shown()).toContain('Full breakfast');
    expect(items.screen.submenugroup).toMatchObject([{ value: 'All day', clicked: 1 }, { value: 'Early' }]);
    expect(items.findBySku('611')).toBeDefined();
  });

  it('follows the order: hidden products, prices and ordered marks', async () => {
    const screen = await OrderScreen.open();
    const { items } = screen;
    expect(show(items, 'Starters', 'Soups')).not.toContain('French onion soup');
    expect(items.findBySku('123')).toBeUndefined();
    await screen.tap('121');
    expect(items.screen.products[0]).toMatchObject({ ordered: true, display_price: '6.0000' });

    screen.newOrder(OrderTypeCode.DineIn);
    const terrace = TestBed.inject(StorageService)
      .read('APP_floor')!
      .find((floor) => floor.floor_name.includes('errace'));
    screen.order.guestdata.tableunkid = terrace!.tablelist[0].tableunkid;
    items.setOrder(screen.order);
    expect(items.screen.products.map((tile) => tile.product_name)).toContain('French onion soup');
    expect(items.screen.products[0]).toMatchObject({ ordered: false, display_price: '6.6000' });
    screen.dialogs.openItemWizard.mockResolvedValue({ action: 'punched', data: {} });
    await screen.tap('121');
    expect(screen.lines[0].price).toBe(6.6);
  });

  it('marks an ordered product in a sub-group that is opened only later', async () => {
    const screen = await OrderScreen.open();
    const { items } = screen;
    await screen.tap('121');
    const database = TestBed.inject(DatabaseService);
    await database.saveConfiguration('APP_menuconfig', await database.getConfiguration('APP_menuconfig'));
    await items.callOnInit();
    expect(items.allProducts.filter((tile) => tile.ordered)).toMatchObject([{ SKU: '121' }]);
  });

  it('finds products by any part of either name or the SKU, with their state of this moment', async () => {
    const { items } = await OrderScreen.open();
    const names = (text: string) => items.searchProducts(text).map((product) => product.product_name);
    expect(names('DE TOMAT')).toEqual(['Tomato soup']);
    expect(names('padron')).toEqual(['Padrón peppers']);
    expect(names('margherita')).toEqual([
      'Margherita',
      'Margherita, small',
      'Margherita, medium',
      'Margherita, large',
    ]);
    expect(items.findBySku(' last3 ')).toMatchObject({ product_name: 'Braised short rib', menu_stock: 3 });
    expect(items.searchProducts('froz')).toMatchObject([{ isfreeze: 1, freeze_reason: 'No catch today' }]);
    TestBed.inject(StorageService).add('APP_freezeitem', []);
    expect(items.searchProducts('froz')).toMatchObject([{ isfreeze: 0 }]);
  });

  it('takes up a newly stored menu, also an empty one', async () => {
    const { items } = await OrderScreen.open();
    await TestBed.inject(DatabaseService).saveConfiguration('APP_menuconfig', {});
    expect(await items.callOnInit()).toMatchObject({
      screen: { menugroup: [], submenugroup: [], products: [] },
      allProducts: [],
      itemSubGroupMenuProducts: [],
    });
  });

  it('adds to 50 lines from 10,000 products within the tap, reading nothing big', async () => {
    const screen = await OrderScreen.open();
    const { items } = screen;
    const database = TestBed.inject(DatabaseService);
    const menu = (await database.getConfiguration<MenuConfig>('APP_menuconfig'))!;
    const { products } = Object.values(Object.values(menu.menugroup!)[0].menusubgroup)[1];
    const [pattern] = Object.values(products);
    for (let n = 0; n < 10_000; n++) {
      const id = String(1e6 + n);
      products[id] = {
        ...pattern,
        productunkid: id,
        menutranunkid: id,
        SKU: `G${n}`,
        product_name: `Dish ${n}`,
      };
    }
    await database.saveConfiguration('APP_menuconfig', menu);
    await items.callOnInit();
    for (let n = 0; n < 50; n++) await screen.tap(`G${n}`);

    const reads = vi.spyOn(database, 'getConfiguration');
    const timers = vi.spyOn(window, 'setTimeout');
    const parses = vi.spyOn(JSON, 'parse');
    onTestFinished(() => [timers, parses].forEach((spy) => spy.mockRestore()));
    const added = items.addItem(screen.product('G9999'));
    expect(screen.lines).toHaveLength(51);
    await added;
    expect(reads).not.toHaveBeenCalled();
    expect(timers).not.toHaveBeenCalled();
    expect(parses.mock.calls.join('').length).toBeLessThan(1000);
  });
});
