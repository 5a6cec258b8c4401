/*
 * Tests the stored update notice: when it is shown, how versions compare, and whether a forced one
 * survives the start of the installation service. The steps of the first test build on each other,
 * since each reads what an earlier one stored.
 */
import { TestBed } from '@angular/core/testing';
import { InstallationService } from '../device/installation.service.ts';
import { EventBus } from '../event-bus.ts';
import { AppUpdateInfo } from './app-update-info.ts';

const optional = { available: true, force: false, version: '2.0.0' };
const forced = { ...optional, force: true };

describe('the update notice', () => {
  beforeEach(() => Object.assign(globalThis, { PLATFORM: 'android' }));

  it('is put off until the reminder, which a forced notice and the header ignore', () => {
    expect(AppUpdateInfo.isUpdateAvailable(optional)).toBe(true);
    AppUpdateInfo.remindAfter(Date.now() / 1000 + 60);
    // Both flags equal the stored ones, so this notice isn't stored, and the reminder, 60 seconds
    // ahead, still holds it back.
    expect(AppUpdateInfo.isUpdateAvailable({ ...optional, version: '3.0.0' })).toBe(false);
    expect(AppUpdateInfo.getUpdateInfo().version).toBe('2.0.0');
    expect(AppUpdateInfo.isUpdateAvailable(null, true)).toBe(true);
    // `force` differs now, so the notice is replaced, but it takes over the stored `remindAfter`.
    expect(AppUpdateInfo.isUpdateAvailable(forced, true)).toBe(true);
    expect(AppUpdateInfo.getUpdateInfo().remindAfter).toBeDefined();
  });

  it.each(['web', 'electron'])('does not exist in a browser, as %s', (PLATFORM) => {
    Object.assign(globalThis, { PLATFORM });
    expect(AppUpdateInfo.isUpdateAvailable(forced, true)).toBe(false);
    expect(AppUpdateInfo.hasForceUpdate()).toBe(false);
  });

  it.each([
    ['1.10.0', '1.9.0', true],
    ['1.2.1', '1.2', true],
    ['1.2.0', '1.2', false],
    ['1.9.9', '2.0.0', false],
  ])('forcing %s on an installed %s is %s', (version, installed, due) => {
    // Called only to store the notice that `hasForceUpdate` reads.
    AppUpdateInfo.isUpdateAvailable({ ...forced, version });
    expect(AppUpdateInfo.hasForceUpdate(installed)).toBe(due);
  });

  it.each([
    ['0.0.1', false],
    ['999.0.0', true],
  ])('at the start, a forced %s keeps the gate closed: %s', async (version, closed) => {
    const shown = vi.fn();
    TestBed.inject(EventBus).subscribe('app:update-info', shown);
    AppUpdateInfo.isUpdateAvailable({ ...forced, version });
    await TestBed.inject(InstallationService).start();
    expect(AppUpdateInfo.hasForceUpdate()).toBe(closed);
    // `Number` turns true into one call and false into none.
    expect(shown).toHaveBeenCalledTimes(Number(closed));
  });
});
