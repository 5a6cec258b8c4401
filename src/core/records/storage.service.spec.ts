import type { ProductModifiers } from './menu-records.ts';
import type { TerminalConfig } from './session-records.ts';
import { StorageService } from './storage.service.ts';

describe('the record store', () => {
  const storage = new StorageService();

  it('tells missing values from 0 and false', () => {
    storage.addAll({ StopPing: 0, islogin: false, token: undefined });
    expect([storage.get('StopPing'), storage.get('islogin')]).toEqual([0, false]);
    expect([
      storage.get('token'),
      storage.get('encUsn'),
      storage.getChild('companySetting', 'companyid'),
    ]).toEqual(['', '', '']);
  });

  it('never answers with an old value, or with a copy that somebody changed', () => {
    storage.add('APP_user', { 1: 'Ada' });
    expect(storage.read('APP_user')).toEqual({ 1: 'Ada' });
    Object.assign(storage.get('APP_user'), { 1: 'Eve' });
    expect(storage.read('APP_user')).toEqual({ 1: 'Ada' });
    storage.truncate('APP_user');
    expect(storage.read('APP_user')).toBeUndefined();
  });

  it.each([
    [undefined, []],
    ['logout' as const, ['selectedTerminal']],
  ])('emptied in mode %s keeps what belongs to the device', (mode, alsoKept) => {
    storage.addRaw('acid', 'secret');
    storage.addAll({
      selectedTerminal: { terminalunkid: '1' } as TerminalConfig,
      'offline-audit-trail': {
        cancelOrder: [{ description: 'Guest left', operation: 'Cancel', datetime: '' }],
      },
      'synced-utc': '2024-03-04 10:00:00',
      APP_user: { 1: 'Ada' },
      block: true,
    });
    storage.read('APP_user');
    storage.empty(mode);
    expect(Object.keys(localStorage).sort()).toEqual(['offline-audit-trail', ...alsoKept, 'synced-utc']);
    expect(storage.read('APP_user')).toBeUndefined();
  });

  it('holds three modifier groups for each of 10,000 products, unchanged', () => {
    const rule = (max: number) => ({
      isforcemodifier: '0',
      minimum_modifier: 0,
      maximum_modifier: String(max),
      jump_next: '0',
      inactive_days: '0',
      isitemgroup: '0',
      active_time_from: '00:00:00',
      active_time_to: '23:59:59',
    });
    const rules: ProductModifiers = {};
    for (let id = 0; id < 10_000; id++) rules[id] = { 501: rule(id % 7), 502: rule(1), 503: rule(2) };
    storage.add('APP_productsmodifier', rules);
    expect(JSON.stringify(storage.read('APP_productsmodifier'))).toBe(JSON.stringify(rules));
    expect(storage.getRaw('APP_productsmodifier')?.length).toBeLessThan(1_000_000);
  });

  it('knows on the web what was done before the browser was killed, and brings no session back', async () => {
    await storage.open(true);
    storage.addAll({ islogin: true, 'reversed-payments': ['7'] });
    storage.addRaw('unsavedDirtyOrders', '[{}]');
    await storage.flush();
    const onDisk = Object.entries<string>(localStorage);
    storage.addAll({ 'reversed-payments': ['7', '8'], unsavedDirtyOrders: [] });
    await storage.flush();
    for (const [key, text] of onDisk) localStorage.setItem(key, text);
    // The back office's page signs out.
    localStorage.removeItem('islogin');

    await storage.open(true);
    expect([storage.read('reversed-payments'), storage.read('unsavedDirtyOrders')]).toEqual([['7', '8'], []]);
    expect(storage.read('islogin')).toBeUndefined();
  });
});
