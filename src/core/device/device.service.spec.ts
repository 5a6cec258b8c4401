import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { DeviceService, REGISTRATION_ERROR } from './device.service.ts';
import { InstallationService } from './installation.service.ts';

describe('DeviceService', () => {
  let device: DeviceService;
  let storage: StorageService;

  const requests = () => demo<{ path: string; args: Record<string, unknown> }[]>('requests');
  const paths = async () => (await requests()).map(({ path }) => path);
  const counter = () => Number(device.getConfig()?.next_counter);

  function takeNumber(): void {
    storage.add('appSetting', { ...device.getConfig()!, next_counter: counter() + 1 });
    storage.add('orderNumberUpdated', 1);
  }

  beforeEach(async () => {
    await demo('reset', {});
    await signIn();
    await demo('requests', undefined, 'DELETE');
    device = TestBed.inject(DeviceService);
    storage = TestBed.inject(StorageService);
    storage.add('peripheralEnable', 0);
    storage.add('outletWisePeripheralEnable', 0);
  });

  afterEach(() => demo('reset', {}));

  it('is the same device after a logout and a restart', async () => {
    const { uuid } = await device.getDeviceInfo();
    storage.empty('logout');
    await TestBed.inject(InstallationService).start();
    expect((await device.getDeviceInfo()).uuid).toBe(uuid);
  });

  it('registers a phone without an id under user, company and outlet, in peripheral mode as a terminal', async () => {
    Object.assign(globalThis, { PLATFORM: 'android' });
    storage.add('peripheralEnable', '1');
    expect(await device.registerDevice('app_init')).toBe('registered');
    const uuid =
      storage.read('userSetting')!.userunkid +
      storage.read('companySetting')!.companyid +
      storage.read('selectedTerminal')!.outletunkid;
    expect(await requests()).toMatchObject([{ path: 'terminalapp/getdeviceinfo', args: { uuid } }]);
  });

  it('keeps its record until the back office has changed it', async () => {
    storage.add('appSetting', { ...device.getConfig()!, next_counter: 40 });
    await device.registerDevice('app_init');
    expect(counter()).toBe(40);
    await demo('table/device', { set: { last_update: '2999-01-01 00:00:00', next_counter: 7 } });
    await device.registerDevice('app_init');
    expect(counter()).toBe(7);
  });

  it('numbers orders with the prefix of the outlet that it has changed to', async () => {
    await device.registerDevice('app_init');
    await demo('table/outlet', { set: { order_prefix: 'NEW', useoutletprefix: '1' } });
    await device.registerDevice('app_init');
    expect(device.getConfig()).toMatchObject({ app_order_prefix: 'NEW', useoutletprefix: '1' });
  });

  it('blocks a deactivated device by itself only without a mode', async () => {
    const loggedOut = vi.fn();
    TestBed.inject(EventBus).subscribe('user:loggedout', loggedOut);
    await demo('play', { as: 'device', do: 'block' });
    expect(await device.registerDevice('order_sync', false)).toBe('unregistered');
    expect(storage.read('block')).toBeFalsy();
    expect(await device.registerDevice('app_init')).toBeUndefined();
    expect(storage.read('block')).toBe(true);
    expect(loggedOut).toHaveBeenCalledOnce();
  });

  it.each([
    ['reply', undefined, undefined, [['Error', REGISTRATION_ERROR]]],
    ['reply', true, 'error', []],
    ['http', undefined, 'error', []],
  ])('an error as %s with mode %s gives %s', async (kind, mode, outcome, alerts) => {
    const alert = vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockResolvedValue(true);
    const warned = vi.spyOn(console, 'warn').mockReturnValue();
    onTestFinished(() => warned.mockRestore());
    await demo('faults', { path: 'appdevice/getdeviceinfo', kind });
    expect(await device.registerDevice('app_init', mode)).toBe(outcome);
    expect(alert.mock.calls).toEqual(alerts);
  });

  it('reports the last number used before it registers', async () => {
    takeNumber();
    expect(await device.registerDevice('order_sync', false)).toBe('syncSeq');
    await demo('faults', { path: 'appdevice/updatecounter', kind: 'reply' });
    expect(await device.registerDevice('lock_screen', true)).toBe('error');
    expect(await device.registerDevice('lock_screen', true)).toBe('registered');

    const report = { path: 'appdevice/updatecounter', args: { next_counter: counter() - 1 } };
    expect(await requests()).toMatchObject([report, report, { path: 'appdevice/getdeviceinfo' }]);
    expect(storage.read('orderNumberUpdated')).toBe(0);
  });

  it('also reports a number taken while the report was on its way', async () => {
    takeNumber();
    const report = device.syncOrderSequence();
    takeNumber();
    await report;
    await expect.poll(paths).toContain('appdevice/getdeviceinfo');
    const { appdeviceunkid } = device.getConfig()!;
    expect(await demo(`table/device?appdeviceunkid=${appdeviceunkid}`)).toMatchObject([{ next_counter: 3 }]);
  });

  it('never gives a number out again that was taken during a registration', async () => {
    await demo('table/device', { set: { device_prefix: 'NEW' } });
    const registration = device.registerDevice('app_init');
    takeNumber();
    await registration;
    expect(device.getConfig()).toMatchObject({ device_prefix: 'NEW', next_counter: 2 });
  });

  it.each([
    ['keeps its unreported numbers', { device_prefix: 'NEW', last_update: '2999-01-01 00:00:00' }, 3, 1],
    ['starts anew where it has been forgotten', { device_UUID: 'another' }, 1, 0],
  ])('after a logout with a refused report, the device %s', async (_, set, next, pending) => {
    takeNumber();
    takeNumber();
    const session = { acid: storage.getRaw('acid')!, company: storage.read('companySetting')! };
    storage.empty('logout');
    storage.addRaw('acid', session.acid);
    storage.add('companySetting', session.company);
    const before = device.getConfig();
    await demo('table/device', { set });
    await demo('faults', { path: 'appdevice/updatecounter', kind: 'reply' });

    await device.registerDevice('app_init');

    await expect.poll(() => device.getConfig()).not.toBe(before);
    expect([counter(), storage.read('orderNumberUpdated')]).toEqual([next, pending]);
  });

  it('sends a push id once, and its removal always', async () => {
    for (const id of ['', 'abc', 'abc', '']) await device.registerDeviceForPushNotification(id);
    expect((await requests()).map(({ args }) => args['registration_id'])).toEqual(['', 'abc', '']);
  });
});
