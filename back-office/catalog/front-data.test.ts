/*
 * Checks the front data and the start of a shift through real calls from a test terminal. The
 * tests share that one terminal, so a sign-in carries over from one call to the next and each test
 * signs in as the user it needs. Test data is read and changed through the demo calls, and the
 * price test resets it at its end.
 */
import type { MenuConfig } from '../../src/core/records/menu-records.ts';
import type { FrontData, LoginResult, UsersOutlets } from '../../src/core/records/session-records.ts';
import { terminalForTests } from '../core/test-terminal.ts';

/**
 * 1001 doesn't divide evenly over the 200 generated pages, so the count below also covers the
 * uneven split.
 */
const terminal = terminalForTests('--products', '1001');

/**
 * The sign-in has to come first, as the choice of outlets depends on the user. The first outlet
 * and terminal offered are taken.
 */
async function enter(username: string) {
  await terminal.login(username);
  const choice = await terminal.call<UsersOutlets>('frontservice/getTerminalandOutlets');
  const place = {
    outletunkid: choice.outlet[0].outletunkid,
    terminalunkid: choice.terminal[0].terminalunkid,
  };
  return { choice, place, front: await terminal.call<FrontData>('frontservice/getFrontData', place) };
}

/**
 * Lists an item group as well as its members. An outlet without a menu gets an empty array, which
 * has no `menugroup` and so yields no products.
 */
function productsOf({ menuconfig }: FrontData) {
  return Object.values((menuconfig as MenuConfig).menugroup ?? {})
    .flatMap((group) => Object.values(group.menusubgroup))
    .flatMap((subgroup) => Object.values(subgroup.products))
    .flatMap((product) => [product, ...Object.values(product.products ?? {})]);
}

it.each(['counter', 'waiter', 'cashier'])(
  'leaves %s one outlet and one of its terminals',
  async (username) => {
    const { choice, place } = await enter(username);
    expect([choice.outlet.length, choice.terminal.length]).toEqual([1, 1]);
    expect(choice.outlet[0].mapped_terminals?.split(',')).toContain(place.terminalunkid);
  },
);

it('delivers a menu whose references all lead somewhere', async () => {
  const { front } = await enter('waiter');
  const products = productsOf(front);
  const skus = products.map((product) => product.SKU ?? '');
  expect(skus).toEqual(
    expect.arrayContaining(
      'WEIGHT OPENPRICE OPENNAME GROUP3 FORCED FROZEN LAST3 MORNING NODISCOUNT'.split(' '),
    ),
  );
  // A digit must follow the G, so GROUP3 isn't counted with the generated ones.
  expect(skus.filter((sku) => /^G\d/.test(sku))).toHaveLength(1001);
  // A missing SKU was turned into '', so two products without one would also fail here.
  expect(new Set(skus).size).toBe(products.length);
  expect(new Set(products.map((product) => product.menutranunkid)).size).toBe(products.length);

  // The empty id stands for a product without a tax group, which is allowed.
  const taxGroups = ['', ...(front.taxgroupdetail ?? []).map((group) => group.taxgroupunkid)];
  expect(products.filter((product) => !taxGroups.includes(product.taxgroupunkid ?? ''))).toEqual([]);
  // Compared as sets in both directions: no rule may name a group that isn't delivered, and no
  // delivered group may go unused.
  const usedModifierGroups = Object.values(front.productsmodifier ?? {}).flatMap(Object.keys);
  expect(new Set(usedModifierGroups)).toEqual(
    new Set(front.modifiers?.map((group) => group.modifiergroupunkid)),
  );
  for (const image of new Set(products.map((product) => product.image).filter(Boolean))) {
    expect((await fetch(terminal.url + image)).status, image).toBe(200);
  }
});

it('shows a changed price in the next front data, and the old one after a reset', async () => {
  // Signs in and fetches anew at each call, so it sees what the next terminal would see.
  const price = async () => productsOf((await enter('waiter')).front).find(({ SKU }) => SKU === '101')?.price;
  const before = await price();
  await terminal.demo('table/product', { where: { SKU: '101' }, set: { price: '99' } });
  expect(await price()).toBe('99');
  await terminal.demo('reset', {});
  expect(await price()).toBe(before);
});

it("refuses another outlet's front data", async () => {
  // The place is one that was offered to the storeman; the waiter then asks for it.
  const { place } = await enter('storeman');
  await terminal.login('waiter');
  expect(await terminal.call('frontservice/getFrontData', place)).toMatchObject({ status: 'error' });
});

it('starts one shift, with its opening balance in the base currency, for those who may', async () => {
  // The rates 2 and 5 make the conversion visible: 10 * 5 / 2 gives the 25 expected below, while
  // the reverse would give 4.
  const [{ currencyunkid }] = await terminal.demo('table/currency?exchangerate1=2&exchangerate2=5');
  const start = () =>
    terminal.call('shiftmanagement/startShift', {
      shiftdetail: { 0: { currencyunkid, currencyamount: '10' } },
    });
  await terminal.login('waiter');
  expect(await start()).toMatchObject({ status: 'error', statusCode: 403 });

  const { userunkid } = await terminal.login('cashier');
  const { startdbtime } = await start();
  expect(await start()).toMatchObject({ status: 'error' });
  // An empty `closed_time` selects the open shifts, and the one-element array demands that the
  // refused second start left none behind.
  expect(await terminal.demo(`table/shift?userunkid=${String(userunkid)}&closed_time=`)).toMatchObject([
    { movements: [{ baseamount: 25 }] },
  ]);
  const { data } = await terminal.post<{ data: LoginResult }>('authentication/getprivilege');
  expect(data.shiftdata).toMatchObject({ startdbtime });
});
