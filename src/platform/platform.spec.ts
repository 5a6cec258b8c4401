import { TestBed } from '@angular/core/testing';
import { DesktopShell } from './desktop-shell.ts';
import { DeviceInfo } from './device-info.ts';
import { InAppBrowser } from './in-app-browser.ts';
import type { ShellBridge } from './native-bridges.ts';

describe('the platform layer', () => {
  afterEach(() => vi.unstubAllGlobals());

  it('says at once that a browser has no desktop shell', async () => {
    const shell = TestBed.inject(DesktopShell);
    expect(shell.send('start-app-update')).toBe(false);
    await expect(shell.request('connect-device')).rejects.toThrow('desktop application');
  });

  it('takes the system information from the shell, and stops listening afterwards', async () => {
    const listeners = new Map<string, (payload: unknown) => void>();
    vi.stubGlobal('desktopShell', {
      send: (channel) => listeners.get(`${channel}-reply`)?.({ mac: '00:11:22' }),
      on: (channel, listener) => {
        listeners.set(channel, listener);
        return () => listeners.delete(channel);
      },
    } satisfies ShellBridge);

    expect(await TestBed.inject(DeviceInfo).system('browser-1')).toEqual({ mac: '00:11:22' });
    expect(listeners.size).toBe(0);
  });

  it.each(['javascript:alert(1)', ' JavaScript:alert(1)', 'file:///etc/passwd', ''])(
    'does not open "%s"',
    async (url) => {
      const browser = TestBed.inject(InAppBrowser);
      expect(await browser.open(url)).toBe(false);
      expect(browser.openInSystem(url)).toBe(false);
    },
  );
});
