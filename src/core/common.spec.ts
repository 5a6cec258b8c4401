/*
 * Exercises `Common` against records that each test puts into storage first. `Common` reads
 * storage at each call, so one instance serves all tests, and a test may change a record halfway
 * and expect a new answer. The groups cover rights, settings, identifiers with small texts, and
 * messages to guests; those that depend on time set the clock themselves.
 */
import type { OrderRecord } from '../order/engine/order-record.ts';
import { Common } from './common.ts';
import type { Currency } from './records/master-data.ts';
import type { OutletRow, PrivilegeLists, TerminalConfig, UserSettings } from './records/session-records.ts';
import { StorageService } from './records/storage.service.ts';

const storage = new StorageService();
const common = new Common();

/**
 * The privilege lists are stored as JSON text within the user's record, so they are serialised
 * here too.
 */
function user(lists: Partial<PrivilegeLists>, sysdefined = '0'): void {
  storage.add('userSetting', { sysdefined, privilege: JSON.stringify(lists) } as UserSettings);
}

/**
 * Outlet 7 and terminal 3 are the current ones unless a test overrides them; the outlet, stock and
 * printer rows further down rely on these ids.
 */
function terminal(fields: Partial<TerminalConfig>): void {
  storage.add('selectedTerminal', { outletunkid: '7', terminalunkid: '3', ...fields } as TerminalConfig);
}

/**
 * Lists the granted rights in the key order of the object, so the expected texts have to name them
 * in that same order.
 */
const granted = (rights: Record<string, boolean>) =>
  Object.keys(rights)
    .filter((name) => rights[name])
    .join(' ');

// A clock set by one test would otherwise still stand in the next.
afterEach(() => vi.useRealTimers());

describe('rights', () => {
  it('are those of whoever is signed in now', () => {
    expect([common.hasPrivilege('76'), common.getUserID()]).toEqual([false, null]);
    user({ privileges: ['76'], report: ['5'] });
    expect([common.hasPrivilege('76'), common.hasPrivilege('5')]).toEqual([true, false]);
    expect([common.getReportPrivileges('76'), common.getReportPrivileges('5')]).toEqual([false, true]);
    // "176" contains "76", so this fails if codes are ever matched as parts of a text instead of
    // whole.
    user({ privileges: ['176'] });
    expect(common.hasPrivilege('76')).toBe(false);
  });

  it('are all held by a system-defined user, except those of the order lists', () => {
    // The list of codes is empty and yet a report right is granted, because the system-defined
    // flag answers instead. The order rights still follow the stored list, here with code 346
    // alone.
    user({ order: ['346'] }, '1');
    expect(common.getPrivileges()).toEqual([]);
    expect(common.getReportPrivileges('1')).toBe(true);
    expect(common.orderPrivilege()).toMatchObject({
      canSettleOrder: true,
      canHideSettleOrder: false,
      canHideVoideOrder: true,
    });
  });

  // The columns are the line's own fields, the order type, the layout, the codes held, and the
  // rights expected. The first three rows keep line and codes and vary only the layout, which
  // shows what the layout alone takes away.
  it.each([
    [{}, 'DINEIN', 0, '87 89 96 97', 'canHold canHoldCourse canChangeCourse canChangeSeat'],
    [{}, 'DINEIN', 1, '87 89 96 97', 'canHold canChangeSeat'],
    [{}, 'DINEIN', 3, '89 96 97', 'canChangeCourse'],
    [{ addFlag: 1 }, 'TAKEAWAY', 0, '87 89 96 97 91', 'canAddModifier'],
    [{ hold: 1, holdcourse: 1 }, 'DINEIN', 0, '87 88 78', 'canFire'],
    [{ hold: 1 }, 'DINEIN', 0, '88', ''],
    [{ hold: '0', holdcourse: '1' }, 'DINEIN', 3, '88 78 90', 'canFireCourse'],
    [{ devideBy: 2, isopenitem: '1', discountable: '1' }, 'DINEIN', 2, '91', 'canChangeName canDiscount'],
    [{}, 'DELIVERY', 2, '98 92 84 93', 'canChangeRemark canVoid canEditQty canExempt'],
  ])('on the line %o of a %s order in layout %i with %s', (line, type, layout, codes, expected) => {
    user({ privileges: codes.split(' ') });
    // An untouched line: neither held nor divided, and not discountable. Each row of the table
    // overrides only what it is about.
    const fresh = { addFlag: 0, hold: 0, holdcourse: 0, devideBy: 1, discountable: '0' };
    expect(granted(common.itemPrivileges({ ...fresh, ...line }, type, layout))).toBe(expected);
  });
});

describe('settings', () => {
  it('give amounts their digits, rates and signs', () => {
    // Nothing is stored yet, so amounts get the four default digits and currency 9, being unknown,
    // leaves the amount as it is.
    expect([common.toFixDecimal('2'), common.exchangeAmount(12.5, '9')]).toEqual(['2.0000', '12.5000']);
    const currency = {
      sign: '€',
      signplacement: '2',
      digitsafterdecimal: '1',
      exchangerate1: '2',
      exchangerate2: '5',
    } as Currency;
    storage.add('currencySetting', { sign: '$', placement: '1', decimalpoint: '0' });
    // Currency 9 differs from 8 only in its empty sign placement, which puts the sign in front
    // instead of behind.
    storage.add('APP_currency', { 8: currency, 9: { ...currency, signplacement: '' } });
    expect(common.getDegitAfterDecimalForReport()).toBe('0');
    // 10 at the rates 2 and 5 becomes 10 × 2 / 5 = 4. It has four digits although the setting asks
    // for none, because exchanged amounts don't follow that setting.
    expect(common.exchangeAmount(10, '8')).toBe('4.0000');
    expect([common.getAmtWithCurrencySign(3, '8'), common.getAmtWithCurrencySign(3, 9)]).toEqual([
      '3.0 €',
      '€ 3.0',
    ]);
    // The id serves as the index, so currency 8 is found at position 8.
    expect(common.baseCurrencyData()[8]).toEqual(currency);
  });

  // A second hotel interface in the list rules out the first, while LOYALTY, which isn't one, does
  // no harm.
  it.each([
    ['VIEWPOINT,LOYALTY', true],
    ['VIEWPOINT,GUESTLINE', false],
    ['', false],
  ])('%s makes VIEWPOINT the hotel interface: %s', (kinds, active) => {
    storage.add('APP_interface', kinds);
    expect(common.isPMSActive('VIEWPOINT')).toBe(active);
  });

  it('filter the outlets', () => {
    terminal({});
    // Yields outlet 7 as OUTLET, 8 as STORE and 9 as BOTH; 7 is also the current outlet.
    storage.add(
      'APP_outlet',
      ['OUTLET', 'STORE', 'BOTH'].map(
        (outlettype, at) => ({ outletunkid: `${7 + at}`, outlettype }) as OutletRow,
      ),
    );
    const ids = (type: string, includeCurrent: boolean) =>
      common
        .getOutletList(type, true, includeCurrent)
        .map((row) => row.outletunkid)
        .join();
    // The last case keeps outlet 7 although the current one is to be left out: "ALL" filters
    // nothing at all.
    expect([ids('OUTLET', true), ids('OUTLET', false), ids('STORE', true), ids('ALL', false)]).toEqual([
      '7,9',
      '9',
      '8,9',
      '7,8,9',
    ]);
  });

  it('tell frozen items from frozen groups, and know this outlet’s stock', () => {
    terminal({ menuiteminventoryisactive: '1' });
    storage.add('APP_stockitem', [
      { outletunkid: '7', productunkid: '5', product_stock: 0 },
      { outletunkid: '8', productunkid: '5', product_stock: 9 },
    ]);
    // The frozen group has the same id as the product, so only `product_type` tells them apart.
    storage.add('APP_freezeitem', [{ product_type: 'ITEMGROUP', unkid: '5', freeze_reason: 'Oven down' }]);
    const item = { productunkid: '5' };
    expect(common.checkIsItemFreeze(item)).toEqual({ freezeStatus: false, freezeReason: null });
    // A stock of 0 has to be written like any other number, and the 9 of outlet 8 must not be
    // taken for it.
    expect(item).toHaveProperty('menu_stock', 0);
    const group = { isitemgroup: '1', itemgroupunkid: '5' };
    expect(common.checkIsItemFreeze(group)).toEqual({ freezeStatus: true, freezeReason: 'Oven down' });
    expect(group).not.toHaveProperty('menu_stock');
    storage.add('APP_freezeitem', []);
    // A count that the record already carries is replaced by the stored one, even when that is 0.
    const stale = { productunkid: '5', menu_stock: 3 };
    common.checkIsItemFreeze(stale);
    expect(stale.menu_stock).toBe(0);
  });

  it('say when this terminal prints', () => {
    terminal({});
    // Covers a switch that is on, one that is off as "0", and ones that are missing. The takeaway
    // switch must not show up in the answer for dine-in.
    const commonsetting = JSON.stringify([
      { printonsave_dinein: true, printonvoid_dinein: '0', printonsettle_takeaway: true },
    ]);
    storage.add('APP_terminal', [{ terminalunkid: '3', terminal_name: 'Bar', commonsetting }]);
    expect(common.getCommonPrintingSetting('DINEIN')).toEqual({
      printOnSave: true,
      printGuestCheck: false,
      printOnSettle: false,
      printOnVoid: false,
    });
  });

  // On the web the device's own choice doesn't matter. Elsewhere the outlet and the device both
  // have to agree, so the two rows with just one of them give "0".
  it.each([
    ['web', '0', '0', '1'],
    ['electron', '1', '1', '1'],
    ['electron', '1', '0', '0'],
    ['android', '0', '1', '0'],
  ] as const)(
    'number centrally on %s (outlet %s, device %s): %s',
    (PLATFORM, centralizedorderno, chosen, expected) => {
      Object.assign(globalThis, { PLATFORM });
      terminal({ manageordno: '1', centralizedorderno });
      storage.add('manage-centralize-order', chosen);
      expect(Common.manageCentralizeOrder()).toBe(expected);
    },
  );
});

describe('identifiers and small texts', () => {
  it('gives three orders in one second three keys', () => {
    // The clock stands still, so the keys can differ only by counting on from the last one:
    // 2,000,000,000 seconds, then one more each time.
    vi.setSystemTime(2_000_000_000_000);
    expect([1, 2, 3].map(() => Common.getNewGuestUnkId())).toEqual([
      '2000000000',
      '2000000001',
      '2000000002',
    ]);
  });

  it('goes on from the last key of an earlier start, whatever the clock says', () => {
    vi.setSystemTime(2_000_000_000_000);
    // The stored key is 3600 ahead of the clock, as after setting it back by an hour. The next key
    // is that one plus 1, not the current second.
    new StorageService().add('last-order-key', 2_000_003_600);
    expect(Common.getNewGuestUnkId()).toBe('2000003601');
  });

  it('begins a change code with the working time to the millisecond', () => {
    vi.setSystemTime(new Date(2024, 2, 6, 9, 4, 3, 7));
    // The working date is two days behind the clock, so the code has to begin with 4 March at
    // 09:04:03.007, followed by three digits.
    terminal({
      outletconfig: { general: { activatedayclose: '1', workingtrandate: '1', workingdate: '2024-03-04' } },
    });
    expect(String(common.getHashCode())).toMatch(
      new RegExp(`^${new Date(2024, 2, 4, 9, 4, 3, 7).getTime()}\\d{3}$`),
    );
  });

  it('writes durations, digits and UUIDs', () => {
    // 3725 seconds are 1 hour, 2 minutes and 5 seconds. At 100 hours the first part simply grows
    // to three digits.
    expect([0, 59, 3725, 360_000].map((seconds) => Common.secondsToHms(seconds))).toEqual([
      '00:00',
      '00:59',
      '01:02:05',
      '100:00:00',
    ]);
    expect(Common.convertNumbersFromEnglish('No 109', 'Arabic')).toBe('No ١٠٩');
    expect(Common.create_UUID()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  });

  // Upper case passes, as do a quoted name and a numeric host in brackets. Two dots in a row and a
  // host without a dot don't.
  it.each([
    ['Ada.L@Example.co', true],
    ['"a b"@[10.0.0.1]', true],
    ['a..b@example.com', false],
    ['ada@example', false],
  ])('takes %s for an e-mail address: %s', (address, valid) => {
    expect(common.validateEmail(address)).toBe(valid);
  });
});

describe('guest messages', () => {
  const line = { devideBy: 1, quantity: 1, void: 0, modifier: [], tax: [] };
  // The order comes to 115: 100, plus a third of 30 for the divided line, plus the extra charge of
  // 5. The void line of 50 and the void payment of 50 must not count. The guest's name holds "$&"
  // and a placeholder, to show that inserted text is neither read as a replacement pattern nor
  // filled in again.
  const order = {
    guestdata: {
      fname: ' $& {orderno} ',
      display_order_no: 'K-7',
      receiptno: '',
      ordertype: 'DINEIN',
      userunkid: '4',
    },
    orderdata: [
      { ...line, totalprice: '100.00' },
      { ...line, totalprice: 50, void: 1 },
      { ...line, totalprice: 30, devideBy: 3 },
    ],
    extrachargedata: [{ void: 0, total: '5', foliodetailunkid: '9', updated: 0 }],
    paymentdata: [
      { amount: 50, void: 1 },
      { amount: '20', void: 0 },
    ],
  } as unknown as OrderRecord;
  const dispatched = {
    order: { details: { display_order_no: 'D-1', drivername: null } },
    customer: { customer_name: 'Ada' },
  };
  const day = { total: 9, dinein: 5, takeaway: 4, roomservice: 0, delivery: 0, void: 1 };

  // A placeholder that the event has no value for stays as it stands, like {payment} on placement.
  // {toString} must stay too, though every plain object inherits a member of that name. A known
  // but empty value, such as the missing driver, becomes an empty text.
  it.each([
    [
      'ONORDERPLACEMENT',
      order,
      '{order_amount} {payment} {ordertype} {username}',
      '115.00 {payment} dinein Sam',
    ],
    [
      'ONRECEIPTPRINTING',
      order,
      '{guestname}|{orderno}|{orderno}|{toString}',
      '$& {orderno}|K-7|K-7|{toString}',
    ],
    ['ONORDERSETTLEMENT', order, '{payment}', '20.00 €'],
    [
      'ONVOIDORDER',
      { orderno: 'K-7', reason: 'Left', orderdata: order },
      '{receiptno} {reason} {order_amount}',
      'K-7 Left 115.00',
    ],
    ['ONDAYCLOSE', day, '{date} {totalorders} {totaldelivery}', '2024-03-06 9 0'],
    ['ONDISPATCH', dispatched, '{guestname} {orderno} ({driver_name})', 'Ada D-1 ()'],
    ['OTHER', null, '{time} {companyname}', '09:04:03 {companyname}'],
  ])('%s', (event, data, template, expected) => {
    vi.setSystemTime(new Date(2024, 2, 6, 9, 4, 3));
    storage.addAll({
      APP_user: { 4: 'Sam' },
      APP_currency: { 1: { isbasecurrency: '1', sign: '€', signplacement: '' } as Currency },
      currencySetting: { sign: '€', placement: '2', decimalpoint: '2' },
      companySetting: { companyid: '1', companyname: 'Cove', timeFormat: 'H:i:s' },
    });
    expect(common.generateMessageBodyForNotification(data, event, template)).toBe(expected);
    // Composing a message must not mark the saved charge as changed; `Common.findOrderTotal` would
    // do that.
    expect(order.extrachargedata[0].updated).toBe(0);
  });
});
