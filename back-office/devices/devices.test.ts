/*
 * Checks device registration, the order counter and the binding of terminals through the calls a
 * real terminal makes. Each test starts signed in as the waiter.
 */
import type { DeviceRecord } from '../../src/core/records/session-records.ts';
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests();
const register = async (uuid: string) =>
  (await terminal.call<{ data?: DeviceRecord }>('appdevice/getdeviceinfo', { uuid })).data;

beforeEach(() => terminal.login('waiter'));

it('gives every device a prefix of its own and never sets its counter back', async () => {
  const [first, second] = [await register('a'), await register('b')];
  expect(first?.device_prefix).not.toBe(second?.device_prefix);
  // The report of 7 moves the counter to 8. The late 3 would give 4, but the higher value stays.
  for (const next_counter of [7, 3]) {
    const data = JSON.stringify({ appdeviceunkid: first?.appdeviceunkid, next_counter });
    await terminal.post('sync/post', { url: 'appdevice/updatecounter', data });
  }
  expect(await register('a')).toEqual({ ...first, next_counter: 8, is_new: 0 });
});

it('tells the lock screen the state of a known device, but registers none for it', async () => {
  await register('a');
  await terminal.demo('play', { as: 'device', do: 'block' });
  // Without a token `register` only reads: the known device is still answered, and the unknown one
  // is refused, so no `data` comes back.
  terminal.token = '';
  expect(await register('a')).toMatchObject({ isactive: '0' });
  expect(await register('b')).toBeUndefined();
});

it('binds a new terminal to its device and keeps its print switches through a change of the device list', async () => {
  const add = (terminalname: string) =>
    terminal.call('terminalapp/add', { terminalname, deviceuuid: 'a', printonsave_takeaway: true });
  const bound = async () =>
    (await terminal.call<{ data: object }>('terminalapp/getdeviceterminal', { deviceuuid: 'a' })).data;
  expect(await bound()).toBe('');
  // Names are compared trimmed and in lower case, so neither the capitals nor the trailing space
  // make this a new one.
  expect(await add('front TILL ')).toMatchObject({ status: 'Duplicate' });
  expect(await add('Patio')).toMatchObject({ status: 'Success', data: { isNew: '1' } });

  const devicelist = [{ displaySetting: { column: 4 } }];
  // The row sent back has its switches only inside the `commonsetting` text, not as arguments of
  // their own, so the edit finds none to change and must keep the stored ones.
  await terminal.call('terminal/edit', { ...(await bound()), devicelist, withoutSetting: true });
  expect(await bound()).toMatchObject({
    jsondata: JSON.stringify(devicelist),
    commonsetting: '[{"printonsave_takeaway":true}]',
  });
});
