/*
 * Tests the navigator with a bare object in place of the Ionic stack, so that just the calls
 * reaching it count. The first two tests start several page loads at once and check which one gets
 * through. The third sends clicks with made-up time stamps before and after each kind of page
 * change.
 */
import { TestBed } from '@angular/core/testing';
import type { IonNav } from '@ionic/angular';
import { NavigatorService } from './navigator.service.ts';

it('builds only the page that was asked for last, and builds it once', async () => {
  const nav = TestBed.inject(NavigatorService);
  const setRoot = vi.fn();
  nav.attach({ setRoot } as unknown as IonNav);

  // No load has ended when the third call is made. Each call sets a new `coming` object, and
  // comparing objects instead of names also drops the first of the two `LoginPage` calls.
  const calls = (['ShiftStartPage', 'LoginPage', 'LoginPage'] as const).map((name) => nav.setRoot(name));
  expect(nav.active).toBe('LoginPage');
  await Promise.all(calls);
  expect(setRoot).toHaveBeenCalledOnce();
});

it('opens no page over the login that has come while it loaded', async () => {
  const nav = TestBed.inject(NavigatorService);
  const push = vi.fn();
  nav.attach({ setRoot: vi.fn(), push } as unknown as IonNav);

  // `push` notes the count of roots before `setRoot` raises it, so it gives up whichever page
  // loads first.
  await Promise.all([nav.push('ForgotPasswordPage'), nav.setRoot('LoginPage')]);
  expect(push).not.toHaveBeenCalled();
  expect([nav.active, nav.canGoBack()]).toEqual(['LoginPage', false]);
  await nav.push('ForgotPasswordPage');
  expect(push).toHaveBeenCalledOnce();
});

it('lets the second half of a double tap choose nothing on the page that the first half has opened', async () => {
  const nav = TestBed.inject(NavigatorService);
  const chosen = vi.fn();
  document.addEventListener('click', chosen);
  nav.attach({ setRoot: vi.fn(), push: vi.fn(), pop: vi.fn() } as unknown as IonNav);
  // Long ago, or what covers the spot would still lie there for the next test.
  let now = performance.now() - 60_000;
  const tap = (after: number) => {
    const click = new MouseEvent('click', { bubbles: true, detail: 1 });
    // An event's `timeStamp` is read-only, so an own property hides it.
    Object.defineProperty(click, 'timeStamp', { value: (now += after) });
    document.body.dispatchEvent(click);
    return chosen.mock.calls.splice(0).length;
  };
  const ways = [() => nav.setRoot('LoginPage'), () => nav.push('ForgotPasswordPage'), () => nav.pop()];
  for (const turn of ways) {
    expect(tap(1000)).toBe(1);
    await turn();
    // Counted from the tap before the page change, these come after 200 and 400 ms.
    expect([tap(200), tap(200)]).toEqual([0, 1]);
  }
  document.removeEventListener('click', chosen);
});
