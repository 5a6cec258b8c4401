import { TestBed } from '@angular/core/testing';
import type { IonNav } from '@ionic/angular';
import { NavigatorService } from './navigator.service.ts';

it('builds only the page that was asked for last, and builds it once', async () => {
  const nav = TestBed.inject(NavigatorService);
  const setRoot = vi.fn();
  nav.attach({ setRoot } as unknown as IonNav);

  const calls = (['ShiftStartPage', 'LoginPage', 'LoginPage'] as const).map((name) => nav.setRoot(name));
  expect(nav.active).toBe('LoginPage');
  await Promise.all(calls);
  expect(setRoot).toHaveBeenCalledOnce();
});

it('opens no page over the login that has come while it loaded', async () => {
  const nav = TestBed.inject(NavigatorService);
  const push = vi.fn();
  nav.attach({ setRoot: vi.fn(), push } as unknown as IonNav);

  await Promise.all([nav.push('ForgotPasswordPage'), nav.setRoot('LoginPage')]);
  expect(push).not.toHaveBeenCalled();
  expect([nav.active, nav.canGoBack()]).toEqual(['LoginPage', false]);
  await nav.push('ForgotPasswordPage');
  expect(push).toHaveBeenCalledOnce();
});
