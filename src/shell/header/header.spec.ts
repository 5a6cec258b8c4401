/*
 * Runs the header, its services and the footer in a browser against a signed-in session. `show`
 * mounts a header for a given page and gathers the actions it emits; tests then tap buttons by
 * title or publish on the bus, and compare what is drawn with what went out. Storage has to be
 * prepared before a component is created, because both components read it at creation.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { CustomerDisplayService } from '../../services/peripherals/customer-display.service.ts';
import { signIn } from '../../testing/sign-in.ts';
import { allClosed, button } from '../../testing/dialog-gestures.ts';
import { FooterComponent } from '../footer/footer.component.ts';
import { NavigatorService } from '../navigator.service.ts';
import { HeaderActions } from './header-actions.service.ts';
import { type HeaderActionEvent, HeaderComponent } from './header.component.ts';
import { NoticeBadges } from './notice-badges.ts';

beforeEach(() => signIn('manager', { outlet: 'Kitchen' }));

/**
 * Subscribes before the first check, so that no action is missed. `emitted` holds only the
 * `action` of each event, not its `data`.
 */
function show(headerfor: string) {
  const fixture = TestBed.createComponent(HeaderComponent);
  const emitted: HeaderActionEvent['action'][] = [];
  fixture.componentInstance.headerAction.subscribe(({ action }) => emitted.push(action));
  fixture.componentRef.setInput('headerfor', headerfor);
  // Each lookup runs change detection first, so a test sees the state after its last tap or notice
  // without asking for it.
  const find = (selector: string) => {
    fixture.detectChanges();
    return (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>(selector);
  };
  return { fixture, emitted, find, tap: (title: string) => find(`[title="${title}"]`)!.click() };
}

test('the floor: tabs follow taps and the page, and waiter assignment ends also offline', () => {
  const { emitted, find, tap } = show('DINEIN');
  const [first, second] = TestBed.inject(StorageService).read('APP_floor')!;
  tap(second.floor_name);
  expect(find('.strip [aria-current]')?.title).toBe(second.floor_name);
  TestBed.inject(EventBus).publish('orderonfloorload', 0);
  expect(find('.strip [aria-current]')?.title).toBe(first.floor_name);

  tap('Assign waiters');
  // Offline from here on, the second tap still goes through, because ending the mode needs no
  // connection. Hence the two toggles in `emitted`.
  TestBed.inject(NetworkStatusService).updateNoInternetAccess(true);
  tap('Assign waiters');
  const toggle = { for: 'toggle-waiter-assignment' };
  expect(emitted).toEqual([{ for: 'floorchange', floor: second }, toggle, toggle]);
});

test('the summary offers the order types of the outlet', () => {
  const storage = TestBed.inject(StorageService);
  // Only `delivery` is switched off, which removes its button while the take-away one stays.
  storage.add('activeOrderType', { ...storage.read('activeOrderType')!, delivery: false });
  const { emitted, find, tap } = show('ORDERSUMMARY');
  tap('Take-away orders');
  expect([emitted, find('.strip [aria-pressed="true"]')?.title]).toEqual([['TakeAway'], 'Take-away orders']);
  expect(find('[title="Delivery orders"]')).toBeNull();
});

test('a register has its add button, except on the received tab', () => {
  const { fixture, emitted, find, tap } = show('indent');
  tap('Add');
  fixture.componentRef.setInput('hideButton', 'RECEIVED');
  expect([emitted, find('[title="Add"]')]).toEqual([['indent'], null]);
});

test('the call order button is pressed while its panel is open', () => {
  const { find, tap } = show('DELIVERY');
  tap('New call order');
  expect(find('[aria-pressed="true"]')?.title).toBe('New call order');
  tap('New call order');
  expect(find('[aria-pressed="true"]')).toBeNull();
});

test('an unreachable customer display is connected again after a question', async () => {
  const initialize = vi.spyOn(TestBed.inject(CustomerDisplayService), 'initialize');
  const { find } = show('PRIVILEGEACCESS');
  // Brings up the alarm without a real display, since the header takes its flag from this notice.
  TestBed.inject(EventBus).publish('cds:connection-status', { connected: false });
  find('.alarm')!.click();
  await button('Reconnect').click();
  await expect.poll(() => find('.alarm')).toBeNull();
  expect(initialize).toHaveBeenCalledOnce();
});

test("the floor's quick button opens the first running take-away order", async () => {
  // Stubbed so that no page opens; only the arguments of the call count.
  const setRoot = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot').mockResolvedValue();
  await TestBed.inject(HeaderActions).loadRunningOrder(OrderTypeCode.TakeAway);
  expect(setRoot.mock.lastCall).toMatchObject([
    'OrderscreenPage',
    { openFrom: 'DINEIN', orderInfo: { guestdata: { ordertype: 'TAKEAWAY' } } },
  ]);
});

test('the complaint dot stays until the last complaint is dealt with', () => {
  const [badges, events] = [TestBed.inject(NoticeBadges), TestBed.inject(EventBus)];
  events.publish('app:user-notification', ['1', '2']);
  events.publish('complain-notification', '3');
  // Ids come as text or as numbers. Deleting 2 leaves 3, which keeps the dot; deleting 3 clears
  // it, while the announcement dot stays.
  events.publish('delete-morvel-complaints', 2);
  expect(badges.isNewComplaint).toBe(true);
  events.publish('delete-morvel-complaints', '3');
  expect([badges.isNewComplaint, badges.isNewAnnouncment]).toEqual([false, true]);
});

test('the footer names the print server only for a terminal that prints through it', () => {
  TestBed.inject(StorageService).add('peripheralEnable', 1);
  const fixture = TestBed.createComponent(FooterComponent);
  const namesServerAfter = (notice: string | 0 | 1) => {
    TestBed.inject(EventBus).publish('cloudprint:update-cloudprint-name', notice);
    fixture.detectChanges();
    return (fixture.nativeElement as HTMLElement).textContent.includes('Pass');
  };
  // One footer goes through all three notices, so their order counts. The name Pass arrives while
  // cloud printing is off and stays hidden; 1 turns printing on and shows the name kept since; 0
  // hides it again.
  expect((['Pass', 1, 0] as const).map(namesServerAfter)).toEqual([false, true, false]);
});

test('unsaved work is asked about before the user menu leads away from it', async () => {
  const { tap } = show('AddPurchaseOrder');
  const published = vi.spyOn(TestBed.inject(EventBus), 'publish');
  // Refuses to leave, so that both menu entries stop at this question.
  const mayLeave = vi.fn(() => Promise.resolve(false));
  TestBed.inject(NavigatorService).mayLeave = mayLeave;
  for (const name of ['Download the app', 'Log out']) {
    await allClosed();
    tap('Maya Lindqvist');
    await button(name).click();
  }
  // Logging out asks for a confirmation first; only after it does `mayLeave` get its second call.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Log out' }).click();
  await expect.poll(() => mayLeave.mock.calls.length).toBe(2);
  // A refused leave must have no effect elsewhere, so nothing may have gone out on the bus since
  // the spy was set.
  expect(published).not.toHaveBeenCalled();
});
