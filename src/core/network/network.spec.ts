/*
 * Runs the network and numbering services against a demo back office whose faults can be set: lost
 * requests, delays and HTTP errors. The first group covers how pings, link events and late answers
 * decide whether the app counts as online, and what a reconnection sets off. The second follows
 * the questions about order numbers that those changes raise. Timings are shortened to make
 * something happen soon, or set to 60 seconds to keep a timer out of the test. They are read when
 * `start` runs, so they must be set before it.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { allClosed, pause } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ApiService } from '../api/api.service.ts';
import { tunnel } from '../api/request-body.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { OrderSyncService } from '../sync/order-sync.service.ts';
import { text, type TextKey } from '../texts/text.ts';
import { CentralizeOrderService } from './centralize-order.service.ts';
import { NetworkState, NetworkStatusService } from './network-status.service.ts';

const OFFLINE_QUESTION = 'front_common.lbl_lost_internet_connectivity';
const ONLINE_QUESTION = 'front_common.lbl_connected_to_internet';

let internet: NetworkStatusService;
let numbering: CentralizeOrderService;
let storage: StorageService;

/**
 * The default of 999 outlasts a test, so pings stay lost until `recover` deletes the faults.
 */
const losePings = (times = 999) => demo('faults', { path: '/torv', kind: 'lose-request', times });
const recover = () => demo('faults', undefined, 'DELETE');
const pings = () => demo<{ body: object }[]>('requests?path=/torv');
const question = () => document.querySelector('alert-modal h2')?.textContent;
const press = (key: TextKey) => page.getByRole('button', { name: text(key), exact: true }).click();
const choice = () => storage.read('manage-centralize-order');

beforeEach(async () => {
  await demo('reset', {});
  internet = TestBed.inject(NetworkStatusService);
  numbering = TestBed.inject(CentralizeOrderService);
  storage = TestBed.inject(StorageService);
});

afterEach(async () => {
  // This clears the timers and the subscription but doesn't cancel a ping under way, so a test
  // that leaves one running has to await it.
  internet.stop();
  vi.restoreAllMocks();
  TestBed.inject(ModalService).dismissAllOpenModel();
  await demo('reset', {});
});

describe('NetworkStatusService', () => {
  it('goes offline and comes back by the ping alone', async () => {
    Object.assign(internet.timing, { firstPing: 0, firstLook: 0, pingEvery: 50 });
    internet.start();
    await expect.poll(() => internet.pinged).toBe(true);
    // Nobody has signed in yet, and the ping says so in place of the ids.
    const nobody = { companyunkid: 'login-screen', userunkid: 'login-screen', appSetting: 'login-screen' };
    expect((await pings())[0].body).toEqual({ platform: 'electron', ...nobody });

    await losePings();
    // This needs both the "isoffline" mark and the failed ping, so it proves that the whole
    // disconnect has run.
    await expect.poll(() => internet.isInternetConnected()).toBe(false);
    await recover();
    await expect.poll(() => internet.online).toBe(true);
    expect(internet.getCurrentNetworkStatus()).toBe(NetworkState.Online);
  });

  it.each([
    [2, true],
    [3, false],
  ])('after %i lost attempts of one ping, online is %s', async (lost, online) => {
    await losePings(lost);
    await internet.pingServer();
    expect(internet.online).toBe(online);
    // One ping makes up to three attempts. With two lost the third gets through, and with three
    // lost the ping fails; three requests are logged either way.
    expect(await pings()).toHaveLength(3);
  });

  it.each([
    ['pings that are answered late', 1200, undefined],
    ['an order that is answered while no ping is', 60_000, 300],
  ])('does not take a slow line for a dead one: %s', async (_, ping, request) => {
    const API = TestBed.inject(ApiService);
    // Shorter than both ping delays below, 1200 and 60,000 ms, so no ping is answered within its
    // time.
    API.timeouts.ping = 1000;
    await demo('faults', { path: '/torv', kind: 'delay', ms: ping, times: 9 });
    await demo('faults', { path: 'order/get', kind: 'delay', ms: request });
    // Without a delay for the order, none is sent, and the late pings alone must prove the line.
    const answer = request && API.doPost(tunnel('order/get', {}));
    await internet.pingServer();
    expect(internet.online).toBe(true);
    await answer;
    // It is known now, and no further ping loads the line.
    const { length } = await pings();
    // Longer than one ping timeout, so a further attempt would have shown up by now.
    await pause(API.timeouts.ping + 100);
    expect(await pings()).toHaveLength(length);
  });

  it('believes a failed ping rather than the network card', async () => {
    await losePings();
    await internet.pingServer();
    Object.assign(internet.timing, { firstLook: 0, firstPing: 60_000 });
    internet.start();
    // Three attempts come from the failed ping above and three from the first look, which finds a
    // link where the app counts as offline and pings instead of believing it.
    await expect.poll(pings).toHaveLength(6);
    expect(internet.online).toBe(false);
  });

  it('does not take the answer to an earlier ping for a network that has gone since', async () => {
    Object.assign(internet.timing, { firstPing: 60_000, firstLook: 0 });
    internet.start();
    // The link must count as online first, because an "offline" event is acted on only in that
    // state.
    await expect.poll(() => internet.getCurrentNetworkStatus()).toBe(NetworkState.Online);
    await demo('faults', { path: '/torv', kind: 'delay', ms: 500 });
    const ping = internet.pingServer();
    // The fault is used up once the back office has taken the ping, so from here the ping is
    // surely on its way.
    await expect.poll(() => demo('faults'), { interval: 10 }).toEqual([]);
    await losePings();
    // The link change outdates the ping's good answer. The service then pings again, and those
    // attempts are lost.
    dispatchEvent(new Event('offline'));
    await ping;
    expect(internet.online).toBe(false);
  });

  it('nor the answer to an order that was on its way', async () => {
    Object.assign(internet.timing, { firstPing: 60_000, firstLook: 0 });
    internet.start();
    await expect.poll(() => internet.getCurrentNetworkStatus()).toBe(NetworkState.Online);
    // The order leaves before the network goes and is answered after it, so its answer says
    // nothing about the line as it is now.
    await demo('faults', { path: 'order/get', kind: 'delay', ms: 500 });
    const answer = TestBed.inject(ApiService).doPost(tunnel('order/get', {}));
    await expect.poll(() => demo('faults'), { interval: 10 }).toEqual([]);
    // Keeps the new ping unanswered while the order's answer arrives, so that only the order could
    // turn the state to online.
    await demo('faults', { path: '/torv', kind: 'delay', ms: 1500, times: 9 });
    dispatchEvent(new Event('offline'));
    const ping = internet.pingServer();
    await answer;
    await pause(50);
    expect(internet.online).toBe(false);
    // Its verdict would come in the middle of another test.
    await ping;
  });

  it('synchronises when a start that was offline finds the network before its first ping', async () => {
    await signIn();
    // Stands for the state left over from an earlier session: offline, though the link is up.
    internet.updateNoInternetAccess(true);
    const synchronised = vi.fn();
    TestBed.inject(EventBus).subscribe('app:callFromSyncService', synchronised);
    Object.assign(internet.timing, { firstPing: 50, firstLook: 0 });
    internet.start();
    // Had the first look simply set the state to online, the ping would have found no change and
    // nothing would have been sent up.
    await expect.poll(() => synchronised.mock.calls.length, { timeout: 10_000 }).toBe(1);
  });

  it('pings with StopPing only to find its way back', async () => {
    storage.add('StopPing', 1);
    Object.assign(internet.timing, { firstPing: 60_000, firstLook: 60_000, pingEvery: 10 });
    internet.start();
    // Time for several intervals of 10 ms, none of which may ping while the app is online.
    await pause(50);
    expect(await pings()).toEqual([]);
    internet.onNetworkDisconnect();
    await expect.poll(() => internet.online).toBe(true);
  });

  it('on the web says that the network is gone, and finds its way back', async () => {
    Object.assign(globalThis, { PLATFORM: 'web' });
    // Without a login, a reconnection returns before it tells anyone, and "online" would not be
    // heard.
    storage.add('islogin', true);
    const told = vi.spyOn(TestBed.inject(AlertService), 'showNoInternetMessage').mockReturnValue();
    const heard: string[] = [];
    TestBed.inject(EventBus).subscribe('app:InternetStatus', ({ data }) => heard.push(data));
    Object.assign(internet.timing, { firstPing: 0, firstLook: 0, pingEvery: 10 });
    internet.start();
    await expect.poll(() => internet.getCurrentNetworkStatus()).toBe(NetworkState.Online);
    // In the browser build the first ping is skipped and the interval stays quiet while online.
    await pause(50);
    expect(await pings()).toEqual([]);

    dispatchEvent(new Event('offline'));
    // The link alone doesn't end "offline". It only requests a ping, which is why `online` is
    // still false right after it.
    dispatchEvent(new Event('online'));
    expect(told).toHaveBeenCalledOnce();
    expect(internet.online).toBe(false);
    await expect.poll(() => internet.online).toBe(true);
    expect(heard).toEqual(['offline', 'online']);
  });

  it.each([
    ['synchronises and tells the lists', false, 0, ['synchronised', 'online']],
    [
      'tries a failed synchronisation once more, and tells the lists all the same',
      false,
      9,
      ['error', 'error', 'online'],
    ],
    ['leaves a blocked device alone', true, 0, []],
  ])('a reconnection %s', async (_, block, failures, expected) => {
    await signIn();
    storage.add('block', block);
    if (failures) vi.spyOn(console, 'warn').mockReturnValue();
    if (failures) await demo('faults', { path: '*', kind: 'http', times: failures });
    // One list for both events, so it also shows that "online" is told only after the
    // synchronisation has ended.
    const heard: string[] = [];
    TestBed.inject(EventBus).subscribe('app:callFromSyncService', ({ action }) =>
      heard.push(action === 'error' ? action : 'synchronised'),
    );
    TestBed.inject(EventBus).subscribe('app:InternetStatus', ({ data }) => heard.push(data));

    internet.onNetworkConnect();

    // Synchronising begins within the call itself, so the status can be checked without waiting; a
    // blocked device never starts.
    expect(TestBed.inject(OrderSyncService).getSyncingStatus()).toBe(!block);
    await expect.poll(() => heard).toEqual(expected);
    expect(TestBed.inject(OrderSyncService).getSyncingStatus()).toBe(false);
  });
});

describe('central order numbers', () => {
  // The questions need an outlet with central numbers; without them only the indicator would
  // change.
  beforeEach(() => signIn('manager', { outlet: 'Garden Bar' }));

  it('are left offline and taken up again after the synchronisation, each time by a question', async () => {
    internet.onNetworkDisconnect();
    await press('front_common.lbl_go_offline');
    await expect.poll(choice).toBe('0');
    expect(numbering.isOnline()).toBe(false);

    // The ping finds the line again, which starts the synchronisation, and its end brings up the
    // question answered below.
    await internet.pingServer();
    await press('common.lbl63');
    await expect.poll(choice).toBe('1');
    expect(numbering.isOnline()).toBe(true);
  });

  it('"try again" asks again, until the back office answers', async () => {
    Object.assign(internet.timing, { firstPing: 60_000, firstLook: 60_000 });
    // Needed for its subscription: "try again" publishes an event, and `start` is what makes that
    // event ping.
    internet.start();
    await losePings();
    internet.onNetworkDisconnect();
    await press('front_common.lbl_retry_connection');
    const state = async () => ({ pings: (await pings()).length, question: question() });
    // The three lost attempts are those of one retry, and the question is open again after it.
    await expect.poll(state).toEqual({ pings: 3, question: text(OFFLINE_QUESTION) });

    await recover();
    await press('front_common.lbl_retry_connection');
    await expect.poll(() => internet.online).toBe(true);
    // Central numbers were never given up, so the reconnection closes the question instead of
    // asking another.
    await expect.poll(question).toBeUndefined();
    expect(choice()).toBe('1');
  });

  it('are not offered while snoozed', async () => {
    numbering.setManageCentralizeOrder(false);
    // The stored choice is now "0" and no snooze is set, so "init" offers central numbers at once.
    numbering.askConfirmation('init');
    await press('front_common.lbl_snooze');
    await page.getByText('15 minutes').click();
    const minutesLeft = () => (Date.parse(storage.get('centralize-order-snooze-time')) - Date.now()) / 60_000;
    // Precision 0 allows half a minute either way.
    await expect.poll(minutesLeft).toBeCloseTo(15, 0);

    // While local numbers are in use, "offline" has nothing to ask, and the other three are held
    // back by the snooze.
    for (const kind of ['offline', 'online', 'auto', 'init'] as const) numbering.askConfirmation(kind);
    await allClosed();

    // A snooze that has run out, not an empty one, because "auto" asks only where an end is
    // stored.
    storage.add('centralize-order-snooze-time', '2020-01-01 00:00:00');
    numbering.askConfirmation('auto');
    await expect.poll(question).toBe(text(ONLINE_QUESTION));
    // The offer to go online is withdrawn, as central numbers can't be had now.
    internet.onNetworkDisconnect();
    await expect.poll(question).toBeUndefined();
  });

  it.each([
    ['1', false, '0'],
    ['0', true, undefined],
  ] as const)(
    'a login without a network, outlet setting %s: indicator %s',
    (centralizedorderno, on, stored) => {
      storage.add('selectedTerminal', { ...storage.read('selectedTerminal')!, centralizedorderno });
      // With nothing stored the choice counts as "1", so a "0" afterwards was written by "init".
      storage.remove('manage-centralize-order');
      internet.updateNoInternetAccess(true);
      numbering.askConfirmation('init');
      // With central numbers the login falls back to local ones and stores that. Without them the
      // indicator stays on and nothing is stored.
      expect([numbering.isOnline(), choice()]).toEqual([on, stored]);
    },
  );
});
