import { TestBed } from '@angular/core/testing';
import { DatabaseService } from '../../core/database/database.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import type { MenuConfig } from '../../core/records/menu-records.ts';
import type { FrontData, LoginResult } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';
import { demo } from '../../testing/back-office.ts';
import { DEMO_PASSWORD, signIn } from '../../testing/sign-in.ts';
import { ManagerCheck } from '../../ui/manager/manager-check.ts';
import { AuthService } from './auth.service.ts';
import { LABEL_SOURCES } from './label-sources.ts';

const storage = new StorageService();
let auth: AuthService;
let databaseService: DatabaseService;

const answer = (path: string, reply: unknown) => demo('faults', { path, kind: 'reply', reply });
const breakDown = (path: string) => demo('faults', { path, kind: 'http' });
const lastRequest = async (path: string) =>
  (await demo<{ args: object }[]>(`requests?path=${path}`)).at(-1)?.args;
const storedMenu = () => databaseService.getConfiguration<MenuConfig>('APP_menuconfig');
const screenText = () => document.body.textContent;

beforeEach(async () => {
  await demo('reset', {});
  auth = TestBed.inject(AuthService);
  databaseService = TestBed.inject(DatabaseService);
});
afterEach(() => vi.restoreAllMocks());

describe('a login', () => {
  it.each(['waiter', 'counter'])('leaves everything that the first page of %s needs', async (name) => {
    await databaseService.truncateConfiguration();
    const login = await signIn(name);
    const terminal = storage.read('selectedTerminal')!;

    expect(auth.checkForSession()).toBe(true);
    expect(terminal.outletname).toBe('Brindlecove Kitchen');
    expect(storage.read('APP_user')?.[login.userunkid]).toBe(login.name);
    expect(storage.read('APP_currency')?.[storage.get('base_currency')].sign).toBe(login.cur_sign);
    expect(storage.read('APP_RatePlan')?.[0]).toEqual({ priceunkid: 0, pricename: 'Default' });
    expect(storage.read('APP_RatePlan')?.length).toBeGreaterThan(1);
    expect(storage.read('appSetting')?.isactive).toBe('1');
    expect(await storedMenu()).toMatchObject({ menuunkid: terminal.menuunkid });
    expect(await databaseService.getConfiguration('APP_ratematrix')).not.toEqual({});
    await expect.poll(() => storage.read('notificationDetails')).toBeDefined();
    // All at once, when their code has been loaded.
    await expect.poll(() => storage.read('ordersummary')).toBeDefined();
    for (const map of Object.keys(LABEL_SOURCES) as (keyof typeof LABEL_SOURCES)[]) {
      expect(Object.entries(storage.read(map)!).filter(([, caption]) => !caption)).toEqual([]);
    }
  });

  it('of the next user replaces the last one’s, but remembers the choice of both', async () => {
    const waiter = await signIn('waiter');
    expect(storage.read('userSetting')?.waiterunkid).not.toBe('');
    storage.add('ratePlan', { ...storage.read('ratePlan')!, dineinrateplan: '5' });
    const manager = await signIn('manager', { outlet: 'Garden Bar' });

    expect(storage.read('userSetting')?.userunkid).toBe(manager.userunkid);
    expect(storage.read('ratePlan')?.dineinrateplan).toBe('');
    expect(Object.keys(storage.read('lastConfig')!).sort()).toEqual(
      [waiter.userunkid, manager.userunkid].sort(),
    );
  });

  it.each([
    ['refused', () => answer('frontservice/getFrontData', { status: 'error' })],
    ['not delivered', () => breakDown('frontservice/getFrontData')],
  ])('keeps outlet and menu when the next front data are %s', async (_, fail) => {
    const login = await signIn('manager');
    const before = [storage.read('selectedTerminal'), storage.read('takeAwayMode'), await storedMenu()];
    const choice = {
      outletunkid: login.outlet![1].outletunkid,
      terminalunkid: login.terminal![0].terminalunkid,
      redirect: 'ordersummary',
    };
    await fail();
    await expect(auth.enterOutlet(login, choice)).rejects.toThrow();
    await expect(auth.enterOutlet(login, { ...choice, terminalunkid: '0' })).rejects.toThrow();
    expect([storage.read('selectedTerminal'), storage.read('takeAwayMode'), await storedMenu()]).toEqual(
      before,
    );
  });

  it('doesn’t take a refusal for the language pack', async () => {
    await answer('languageservice/getlanglabels1', 'no session');
    await expect(signIn()).rejects.toMatchObject({ status: 'error' });
    expect(storage.read('langdata')).toBeUndefined();
  });
});

describe('storing', () => {
  it('a login result fills in the defaults', () => {
    storage.addAll({ swipeToken: 'of the last user', wrongPinAttempt: '2', islogin: true });
    auth.saveDetailsInStorage({
      showitemname: 'ALTERNATE',
      enableSwipeCard: '0',
      DisDateFormat: 'Y-M-d',
      DisTimeFormat: 'h:i:s A',
      login_with: { module: 'INVENTORY' },
    } as LoginResult);

    expect(storage.read('userSetting')?.showitemname).toBe(false);
    expect(storage.getRaw('swipeToken')).toBeNull();
    expect(storage.getRaw('js-date-time-format')).toBe('yyyy-MMM-dd hh:mm:ss aa');
    expect(storage.read('loginSrc')).toEqual({ loginSrc: '', module: 'INVENTORY' });
    const keys = [
      'wrongPinAttempt',
      'islogin',
      'StopPing',
      'outletWisePeripheralEnable',
      'al_dateformat_index',
    ] as const;
    expect(keys.map((key) => storage.read(key))).toEqual(['0', false, 0, 0, 19]);
  });

  it.each([
    ['abc', '4'],
    [0, '4'],
    ['0', '0'],
    ['7', '7'],
  ])('a sync duration of %o gives %s', (syncDuration, stored) => {
    auth.saveDetailsInStorage({ syncDuration } as LoginResult);
    expect(storage.getRaw('syncDuration')).toBe(stored);
  });

  it('a language pack with gaps builds every map', async () => {
    auth.loadLanguage({ common: { lbl14: 'Weiter' }, dinein: { lbl7: 'Zahlen' } } as LanguagePack);
    await expect.poll(() => storage.read('ordersummary')?.['lbl_settle']).toBe('Zahlen');
    expect(storage.read('settlement')?.['lbl_settle']).toBe('Settle');
    expect(storage.read('navigation')?.['lbl_itemlookup']).toBe('');
    expect(storage.read('dayclose')).toMatchObject({
      lbl_nextworkingdate: 'Weiter ',
      lbl_loginfrom: 'Login From',
    });
  });

  it('front data without a menu leaves nothing of the outlet before', async () => {
    await signIn('waiter');
    const { waiterunkid } = storage.read('userSetting')!;
    const currency = ['8', '9'].map((currencyunkid) => ({ currencyunkid, isbasecurrency: 1 }));
    await auth.saveFrontdata({ status: 'success', menuconfig: [], customcol: null, currency } as FrontData);

    expect([storage.read('isMenuActive'), await storedMenu()]).toEqual([false, {}]);
    expect([storage.read('APP_floor'), storage.read('APP_productsmodifier')]).toEqual([undefined, undefined]);
    expect(storage.read('base_currency')).toBe('9');
    expect(storage.read('userSetting')?.waiterunkid).toBe(waiterunkid);
    expect(
      storage.read('customColumn')?.map((tab) => tab.custom_column.filter((c) => c.selected).length),
    ).toEqual([7, 7, 7, 7, 7, 7]);
  });

  it('inventory items splits them, and keeps them when the next don’t come', async () => {
    const path = 'inv_item/getInventoryData';
    const items = [{ item_type: 'RAW' }, { item_type: 'INTERMEDIATE' }];
    await signIn();
    await answer(path, { statusCode: 200, data: { items } });
    expect(await auth.loadInventoryConfiguration()).toBe(true);
    await answer(path, { statusCode: 500 });
    expect(await auth.loadInventoryConfiguration()).toBe(false);
    await breakDown(path);
    expect(await auth.loadInventoryConfiguration()).toBe(false);

    const keys = ['INV_Products', 'INV_Intermediate_Products', 'INV_Units'];
    expect(await Promise.all(keys.map((key) => databaseService.getInventory(key)))).toEqual([
      items,
      [items[1]],
      [],
    ]);
  });

  it('drops rate plans that arrive after the logout', async () => {
    await signIn();
    const late = auth.storeRatePlans();
    storage.empty();
    await late;
    expect(storage.read('APP_RatePlan')).toBeUndefined();
  });
});

describe('requests', () => {
  beforeEach(() => signIn('waiter').then(() => undefined));

  it('let a manager approve, and say why somebody else can’t', async () => {
    const ask = (username: string, password = DEMO_PASSWORD) =>
      TestBed.inject(ManagerCheck).validateManager({ username, password, operation: 'VoidOrder' });
    const refusal = (message: string) => ({ status: 'error', message });

    expect((await ask('manager')).data.privileges).toContain('267');
    await expect(ask('manager', 'wrong')).rejects.toMatchObject(refusal('Invalid username or password!'));
    await expect(ask('waiter')).rejects.toMatchObject(
      refusal('Sorry, this user do not have privilege to perform this operation!'),
    );
    for (const [reply, message] of [
      ['no session', 'Session Expired'],
      [{ status: 'error', data: { message: 'FAILUREUSERPASS' } }, 'Invalid username or password!'],
      [{ status: 'error' }, ''],
    ] as const) {
      await answer('frontservice/checkuserpass', reply);
      await expect(ask('manager')).rejects.toMatchObject(refusal(message));
    }
  });

  it('bind a terminal to a device', async () => {
    const device = { deviceuuid: 'aa:bb', terminalunkid: '' };
    const terminal = { terminalname: 'Patio', devicename: 'Tablet', deviceuuid: 'aa:bb', deviceinfo: {} };
    expect(await auth.getDeviceTerminal(device)).toBeUndefined();
    const { data } = await auth.addTerminal(terminal);
    expect(await auth.getDeviceTerminal(device)).toEqual(data);
    expect((await auth.addTerminal(terminal)).status).toBe('Duplicate');
    await expect(auth.addTerminal({ ...terminal, terminalname: '' })).rejects.toMatchObject({
      status: 'error',
    });
    await answer('terminalapp/getdeviceterminal', { status: 'success', data });
    await expect(auth.getDeviceTerminal(device)).rejects.toBe(false);
  });

  it('for notices settle with nothing when they are refused', async () => {
    await answer('frontservice/getAnnouncementFromSaas', { status: 'success', data: { show_popup: 1 } });
    await answer('usernotification/get', { status: 'Success', data: [] });
    expect([await auth.checkAnnouncement(), await auth.userNotification()]).toEqual([undefined, undefined]);
  });

  it('record a drawer opening, unless the session has expired', async () => {
    await auth.saveauditlog('Change for a guest');
    expect(await lastRequest('frontservice/syncaudittrail')).toMatchObject([
      { description: 'Change for a guest', operation: 'No Sale' },
    ]);
    await answer('frontservice/syncaudittrail', 'no session');
    await expect(auth.saveauditlog('Again')).rejects.toMatchObject({
      status: 'error',
      message: 'Session Expired',
    });
  });
});

describe('the switch from the web back office', () => {
  function heardTopics(): string[] {
    const heard: string[] = [];
    for (const topic of ['user:switchToFront', 'user:loggedout'] as const) {
      TestBed.inject(EventBus).subscribe(topic, () => heard.push(`${topic} ${auth.checkForSession()}`));
    }
    return heard;
  }

  async function signInAndOut(name: string) {
    const { encUsn, encPass } = await signIn(name);
    storage.empty('logout');
    storage.addAll({ encUsn, encPass });
    storage.add('islogin', false);
    return storage.read('selectedTerminal')!;
  }

  it('restores the whole session on a device', async () => {
    const terminal = await signInAndOut('cashier');
    const heard = heardTopics();
    expect(await auth.processSwitchToFront()).toBe(true);

    expect(heard).toEqual(['user:switchToFront true']);
    expect(storage.read('selectedTerminal')).toEqual(terminal);
    expect(await storedMenu()).toMatchObject({ menuunkid: terminal.menuunkid });
    const shift = storage.read('shiftData')!;
    expect(shift.isNewShift).toBe(shift.shiftdetails?.length === 0);
    expect(storage.getRaw('logout-event')).toMatch(/^logout/);
    await expect.poll(() => storage.read('APP_RatePlan')).toBeDefined();
  });

  it('takes on the web what the web back office left', async () => {
    const login = await signIn('manager', { outlet: 'Garden Bar' });
    const { terminalunkid } = storage.read('selectedTerminal')!;
    Object.assign(globalThis, { PLATFORM: 'web' });
    storage.empty();
    storage.addAll({ encUsn: undefined, encPass: undefined });
    storage.addRaw('com_usn', login.encUsn!);
    storage.addRaw('com_pass', login.encPass!);
    storage.addRaw('userid', login.userunkid);
    storage.addRaw('company', login.companycode);

    await auth.processSwitchToFront();
    expect(storage.read('selectedTerminal')).toMatchObject({ outletname: 'Garden Bar', terminalunkid });
  });

  it('logs out without credentials', async () => {
    const heard = heardTopics();
    await expect(auth.processSwitchToFront()).rejects.toBeUndefined();
    expect(heard).toEqual(['user:loggedout false']);
    expect(await lastRequest('authentication/switch')).toBeUndefined();
  });

  it('opens no session and leaves no loader, whichever step fails', async () => {
    await signInAndOut('waiter');
    const heard = heardTopics();
    const failures = [
      () => answer('authentication/switch', { code: '200', status: 'success' }),
      () => answer('authentication/getprivilege', { status: 'success', data: [] }),
      () => breakDown('languageservice/getlanglabels1'),
      () => breakDown('frontservice/getTerminalandOutlets'),
      () => answer('frontservice/getFrontData', { status: 'error' }),
      () => answer('frontservice/getTerminalandOutlets', { outlet: [], terminal: [] }),
    ];
    for (const fail of failures) {
      await fail();
      await expect(auth.processSwitchToFront()).rejects.toBe(false);
      expect([heard, auth.checkForSession(), document.querySelector('.loader')]).toEqual([[], false, null]);
    }
    await expect.poll(screenText).toContain('Something went wrong! Please logout and login again');
  });
});

describe('the sign-on to the web back office', () => {
  const path = '/sl/ext/index.php/processlogin';

  it('names outlet and terminal only for a module', async () => {
    const replace = vi.fn<(url: string) => void>();
    vi.spyOn(window, 'open').mockReturnValue({ location: { replace } } as unknown as Window);
    await signIn();
    await auth.openWebR4('INVENTORY');
    expect(await lastRequest(path)).toMatchObject({
      appversion: 'R4',
      outlet_id: storage.read('selectedTerminal')?.outletunkid,
    });
    await auth.openWebVeltra('BACKOFFICE');
    expect(await lastRequest(path)).not.toHaveProperty('outlet_id');
    expect(replace.mock.calls.map(([url]) => url.includes('/web-back-office?'))).toEqual([true, true]);
  });

  it.each([
    [{ status: 'error', message: 'No <b>access</b>' }, 'No <b>access</b>'],
    [{ status: 'success', redirect_url: 'javascript:alert(1)' }, 'Something went wrong, Please try again'],
  ])('opens nothing on %o', async (reply, shown) => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    await answer(path, reply);
    await auth.openWebVeltra('BACKOFFICE');
    await expect.poll(screenText).toContain(shown);
    expect(open).not.toHaveBeenCalled();
  });
});
