import { TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';
import { backOfficeUrl, demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { DateTimeUtil } from '../dates/date-time-util.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';
import { ApiService } from './api.service.ts';
import { isUnanswered } from './refusal.ts';
import { tunnel } from './request-body.ts';

const PATH = 'frontservice/getTerminalandOutlets';
const CHECK = 'servicecontroller/checkupdate';
const FORCED = { available: true, force: true, version: '999.0.0' };
const SLOW = 'This may take a while.';
const FAILED = 'Application was not able to connect with the server.';

describe('ApiService', () => {
  let API: ApiService;
  let storage: StorageService;
  let fetched: MockInstance<typeof fetch>;
  let toasts: string[];
  let events: string[];

  /** What has left the browser, without the test's own control requests. */
  const sent = () =>
    fetched.mock.calls
      .map(([url, init]) => ({
        url: url as string,
        acid: new Headers(init?.headers).get('acid'),
        body: JSON.parse((init?.body as string | undefined) ?? '{}') as Record<string, unknown>,
      }))
      .filter(({ url }) => !url.includes('/demo/'));
  const received = (path: string) => demo<{ args: object }[]>(`requests?path=${path}`);

  beforeEach(async () => {
    await demo('reset', {});
    await signIn();
    await demo('requests', undefined, 'DELETE');
    API = TestBed.inject(ApiService);
    storage = TestBed.inject(StorageService);
    fetched = vi.spyOn(globalThis, 'fetch');
    [toasts, events] = [[], []];
    vi.spyOn(TestBed.inject(AlertService), 'showNotification').mockImplementation((text) =>
      toasts.push(text),
    );
    for (const topic of ['user:sessionLogout', 'app:update-info'] as const) {
      TestBed.inject(EventBus).subscribe(topic, () => events.push(topic));
    }
  });

  afterEach(async () => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
    await demo('reset', {});
  });

  it.each([
    ['HTTP 500', { kind: 'http' }, 500, [undefined], []],
    ['a time-out', { kind: 'delay', ms: 60_000 }, 0, [undefined, 1, 2], [SLOW, FAILED]],
    ['a lost answer', { kind: 'lose-reply' }, 0, [undefined, 1, 2], [SLOW, FAILED]],
  ])('fails on %s after the right attempts', async (_, fault, status, counts, expectedToasts) => {
    if (fault.kind === 'delay') API.timeouts.call = 200;
    await demo('faults', { path: PATH, times: 9, ...fault });
    await expect(API.doPost({ url: PATH })).rejects.toMatchObject({ status });
    expect(sent().map(({ body }) => body['apiCallCount'])).toEqual(counts);
    // An attempt that timed out on a busy machine may not have got as far as the server.
    if (fault.kind !== 'delay') expect(await received(PATH)).toHaveLength(counts.length);
    expect(toasts).toEqual(expectedToasts);
  });

  it('tells of many failing calls as of one', async () => {
    await demo('faults', { path: PATH, kind: 'lose-request', times: 99 });
    const call = () => API.doPost({ url: PATH }).catch(() => undefined);
    await Promise.all([call(), call()]);
    await call();
    expect(toasts).toEqual([SLOW, FAILED]);
  });

  it('repeats what it first sent, whatever became of the record since', async () => {
    await demo('faults', { path: PATH, kind: 'lose-request' });
    const order = { lines: 1 };
    const reply = API.doPost({ url: PATH, order });
    order.lines = 2;
    await expect(reply).resolves.toHaveProperty('outlet');
    expect(sent().map(({ body }) => body['order'])).toEqual([{ lines: 1 }, { lines: 1 }]);
  });

  it.each<[string, () => Promise<unknown>]>([
    ['an order', () => API.doSyncOrder(tunnel('/order/save', {}))],
    ['a guest', () => API.doPost(tunnel('customerlookup/add', {}))],
    ['a redeemed coupon', () => API.doLoyaltyReq({ operation: 'redeem_coupon' })],
    ['a room charge', () => API.doPmsReq({ operation: 'chargepost' })],
    ['an account payment', () => API.docommonPmsReq({ operation: 'accountpayment' })],
  ])('sends %s once, and does not wait for ever', async (_, send) => {
    API.timeouts.call = 300;
    for (const kind of ['lose-request', 'lose-reply', 'delay']) {
      await demo('faults', { path: '*', kind, ms: 60_000 });
      await expect(send()).rejects.toSatisfy(isUnanswered);
    }
    expect(sent()).toHaveLength(3);
    expect(toasts).toEqual([]);
  });

  it.each([
    [new Response('<html>', { status: 504 }), true],
    [new Response('<html>Welcome to our guest network</html>'), true],
    [new Response('{}', { status: 500 }), false],
    [new Response('{}', { status: 404 }), false],
  ])('%#: whether the back office may have done the work behind an unusable reply', async (reply, maybe) => {
    fetched.mockResolvedValueOnce(reply);
    const failure: unknown = await API.doPost({ url: PATH }).catch((error: unknown) => error);
    expect(isUnanswered(failure)).toBe(maybe);
  });

  it('puts the working date into what a hotel is told', async () => {
    await API.doPmsReq({ workingdate: '1999-01-01' });
    expect(sent()[0].body['workingdate']).toBe(DateTimeUtil.obj2strDate(DateTimeUtil.getWorkingDateTime()));
  });

  it('delivers a query value whole', async () => {
    await API.doGet({ url: PATH, data: { name: 'a&b', note: '50% #1?=+', unset: undefined } });
    expect((await received(PATH))[0].args).toEqual({ name: 'a&b', note: '50% #1?=+' });
    expect(sent()[0].url).toContain(`servicecontroller/doGet?p=${PATH}&name=a%26b&`);
  });

  it('says who is asking, except at the switch of users', () => {
    const own = { userunkid: '77', appversion: '9' };
    const { companyid } = storage.read('companySetting')!;
    const { appdeviceunkid } = storage.read('appSetting')!;
    const identity = { app_name: 'veltra', companyunkid: companyid, dataversion: 'v53' };
    expect(API.appendData(own)).toMatchObject({ ...identity, ...own, appdeviceunkid, platform: 'electron' });
    expect(API.appendData({ companyunkid: '' })).toMatchObject({ companyunkid: companyid });
    expect(API.appendData(own, 'authentication/switch')).toEqual({ ...own, app_name: 'veltra' });
    Object.assign(globalThis, { PLATFORM: 'web' });
    expect(API.appendData(own)).toMatchObject({ appdeviceunkid: 'Browser', appversion: 'Browser' });
  });

  it('sends nothing while an update is forced, until a check reopens the gate', async () => {
    Object.assign(globalThis, { PLATFORM: 'android' });
    await demo('faults', { path: PATH, kind: 'http', status: 426, reply: { update_info: FORCED } });
    await expect(API.doPost({ url: PATH })).rejects.toMatchObject({ status: 426 });

    expect(await API.doLogin({})).toEqual({ status: 'error', statusCode: 400 });
    expect(await API.doPing()).toEqual({ status: 'error', statusCode: 400 });
    expect(sent()).toHaveLength(1);
    await API.checkAppUpdate();
    expect(sent()).toHaveLength(2);
    expect(events).toEqual(['app:update-info', 'app:update-info', 'app:update-info']);
    expect(AppUpdateInfo.hasForceUpdate()).toBe(false);

    await demo('table/company', { set: { update: FORCED } });
    for (const moment of ['at the login', 'at a restart']) {
      expect(await API.checkAppUpdate(), moment).toMatchObject(FORCED);
      expect(AppUpdateInfo.hasForceUpdate()).toBe(true);
    }
  });

  it('asks past the gate whether an update is still forced, also before the login', async () => {
    Object.assign(globalThis, { PLATFORM: 'android' });
    storage.remove('acid');
    storage.add('noInternetAccess', true);
    await demo('table/company', { set: { update: FORCED } });
    AppUpdateInfo.isUpdateAvailable(FORCED);
    expect(await API.isUpdateForced()).toBe(true);
    await demo('faults', { path: CHECK, kind: 'lose-request' });
    expect(await API.isUpdateForced()).toBe(true);

    await demo('table/company', { set: { update: { ...FORCED, version: '0.0.1' } } });
    expect(await API.isUpdateForced()).toBe(false);
    AppUpdateInfo.isUpdateAvailable(FORCED);
    await demo('faults', { path: CHECK, kind: 'reply', reply: 'no session' });
    expect(await API.isUpdateForced()).toBe(false);
  });

  it('does not look for updates offline', async () => {
    storage.add('noInternetAccess', true);
    expect(await API.checkAppUpdate()).toEqual({ available: false, force: false });
    expect(sent()).toEqual([]);
  });

  it.each([
    [{ error: 'invalid_token' }, 'reply', 200, 1],
    [{ error: 'invalid_token' }, 'http', 400, 1],
    [{ error: 'invalid_token' }, 'http', 500, 0],
    ['no session', 'reply', 200, 1],
  ])('%j as %s %i ends the session %i times', async (reply, kind, status, times) => {
    await demo('faults', { path: PATH, kind, status, reply });
    await Promise.allSettled([API.doPost({ url: PATH })]);
    expect(events).toHaveLength(times);
  });

  it('has no session to end before the login', async () => {
    storage.remove('acid');
    await demo('faults', { path: PATH, kind: 'reply', reply: 'no session' });
    await API.doPost({ url: PATH });
    expect(events).toEqual([]);
  });

  it.each([
    ['ends', () => Response.json({ error: 'invalid_token' })],
    ['takes over', () => Response.json({}, { headers: { acid: 'renewed for the earlier user' } })],
  ])("a late answer to the earlier user never %s the next user's session", async (_, reply) => {
    fetched.mockResolvedValueOnce(reply());
    const late = API.doPost({ url: PATH });
    storage.addRaw('acid', 'next');
    await late;
    expect([storage.getRaw('acid'), events]).toEqual(['next', []]);
  });

  it('neither shows the token to another host nor lets it end the session', async () => {
    vi.stubGlobal('announcementHostName', backOfficeUrl.replace('localhost', '127.0.0.1'));
    await demo('faults', { path: '/zq_alert.php', kind: 'reply', reply: { error: 'invalid_token' } });
    expect(await API.checkAlert()).toEqual({ error: 'invalid_token' });
    expect(sent()[0].acid).toBeNull();
    expect(events).toEqual([]);
  });

  it.each([
    ['/api/x', true],
    ['HOST/x', true],
    ['http://localhost:1/x', false],
    ['HOST@other.test/x', false],
    ['//other.test/x', false],
    ['https:other.test/x', false],
    ['/\\other.test/x', false],
  ])('%s gets and may renew the token: %s', async (url, trusted) => {
    storage.addRaw('acid', 'old');
    fetched.mockResolvedValueOnce(Response.json({}, { headers: { acid: 'new' } }));
    await API.executeHit(url.replace('HOST', backOfficeUrl), {});
    expect(sent()[0].acid).toBe(trusted ? 'Bearer old' : null);
    expect(storage.getRaw('acid')).toBe(trusted ? 'new' : 'old');
  });

  it("passes on an expired login and an empty reply, and doesn't take a foreign page for a reply", async () => {
    await demo('faults', { path: PATH, kind: 'reply', reply: 'no session' });
    expect(await API.doPost(tunnel(PATH, {}))).toBe('no session');
    for (const body of ['', 'null']) {
      fetched.mockResolvedValueOnce(new Response(body));
      expect(await API.doPost(tunnel(PATH, {}))).toBeNull();
    }
    fetched.mockResolvedValueOnce(new Response('<h1>Hotel wireless</h1>'));
    await expect(API.doPost(tunnel(PATH, {}))).rejects.toMatchObject({ status: 200 });
  });

  it('reads combo lists', async () => {
    const terminals = await API.getCombo2('terminal', {}, false);
    expect(terminals).not.toEqual([]);
    expect(await API.getCombo('terminal')).toEqual([{ id: '', name: '--Select--' }, ...terminals]);

    const answer = (reply: unknown) => demo('faults', { path: 'combolist/terminal', kind: 'reply', reply });
    await answer({ status: 'Success', data: terminals });
    expect(await API.getCombo('terminal')).toEqual([]);
    await answer('no session');
    await expect(API.getCombo('terminal')).rejects.toBeUndefined();
  });
});
