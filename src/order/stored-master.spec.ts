import type { TerminalConfig, UserSettings } from '../core/records/session-records.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { OrderParams } from './engine/order-params.ts';
import { storedMaster } from './stored-master.ts';

const storage = new StorageService();

function workOn(workingdate: string): void {
  const outletconfig = { general: { activatedayclose: '1', workingtrandate: '1', workingdate } };
  storage.add('selectedTerminal', { outletunkid: '1', outletconfig } as TerminalConfig);
}

afterEach(() => localStorage.clear());

it('numbers orders from the stored device record', () => {
  workOn('2024-03-05');
  storage.add('appSetting', {
    appdeviceunkid: '1',
    isactive: '1',
    device_prefix: 'K{YY}{MMM}',
    next_counter: '17',
  });
  const params = new OrderParams({ ...storedMaster, platform: 'electron' });

  expect(params.getNextKotNumber()).toBe('K24Mar-17');
  expect([storage.read('appSetting')?.next_counter, storage.read('orderNumberUpdated')]).toEqual([18, 1]);
});

it('follows a new working date and a new user at once', () => {
  const params = new OrderParams(storedMaster);
  for (const [date, userunkid] of [
    ['2024-03-05', 'A'],
    ['2024-03-06', 'B'],
  ]) {
    workOn(date);
    storage.add('userSetting', { userunkid } as UserSettings);
    const header = params.initOrderParams(1);
    expect([header.time.slice(0, 10), header.userunkid]).toEqual([date, userunkid]);
  }
});

it('gives no change code twice, however fast they are asked for', () => {
  expect(new Set(Array.from({ length: 3000 }, () => storedMaster.hashCode())).size).toBe(3000);
});
