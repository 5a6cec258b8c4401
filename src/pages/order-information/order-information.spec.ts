import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import { closeTill, Till } from '../../testing/till.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { button, option } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OrderInformationComponent } from './order-information.component.ts';

const field = (name: string) => page.getByRole('textbox', { name, exact: true });
/** To be begun with the tap: a notice closes by itself. */
const says = (words: string | RegExp) => expect.element(page.getByText(words)).toBeInTheDocument();
const open = (guestdata: OrderHeader, isneworder: boolean) =>
  TestBed.inject(ModalService).openDefaultModal(OrderInformationComponent, {
    orderType: guestdata.type,
    guestdata,
    isneworder,
  });

afterEach(closeTill);

test('a running dine-in order: waiter by code onto its table, pax limit, party, a source no longer on offer', async () => {
  const till = await Till.open();
  const waiters = till.storage
    .read('APP_waiter')!
    .map((row, index) => ({ ...row, waiter_code: `Ab${index}` }));
  till.storage.add('APP_waiter', waiters);
  const table = () => till.storage.read('APP_floor')![0].tablelist[0];
  const { guestdata } = await till.take(1, OrderTypeCode.DineIn);
  Object.assign(guestdata, { tableunkid: table().tableunkid, businesssourceunkid: 'gone' });
  const before = structuredClone(guestdata);

  const result = open(guestdata, false);
  await field('Waiter code').fill('aB2');
  await field('Waiter code').fill('none');
  await expect.element(page.getByText('Select Waiter')).toBeVisible();
  expect(table()).toMatchObject({ waiterunkid: waiters[2].waiterunkid, color: waiters[2].color });
  await page.getByText('Select Waiter').click();
  await option(waiters[1].waiter_name).click();
  await expect.element(field('Waiter code')).toHaveValue('Ab1');
  await button('Birthday').click();
  await button('Birthday').click();
  await field('Guests').fill('1000');
  await Promise.all([says('Please enter pax between 1 and 999.'), button('Update').click()]);
  await field('Guests').fill('999');
  await userEvent.keyboard('{Enter}');

  expect(await result).toEqual({
    action: 'SAVE',
    data: {
      ...before,
      waiterunkid: waiters[1].waiterunkid,
      servercode: 'Ab1',
      pax: 999,
      businesssourceunkid: '',
      update: 1,
      updated: 1,
      modified_datetime: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/) as string,
    },
  });
  expect(guestdata).toEqual(before);
});

test('a no-charge order needs an account, and one with a limit per period the network', async () => {
  const till = await Till.open();
  const accounts = till.storage.read('APP_NoChargeAccounts')!;
  const limited = accounts.find(({ creditlimit_type }) => /DAILY|MONTHLY/.test(creditlimit_type ?? ''))!;
  const result = open((await till.take(1, OrderTypeCode.NoCharge)).guestdata, true);
  await button('Save').click();
  await page.getByRole('button', { name: /^Account/ }).click();
  await option(new RegExp(limited.business_name)).click();
  till.setOnline(false);
  await button('Save').click();
  await button('OK').click();
  till.setOnline(true);
  await button('Save').click();
  expect(await result).toMatchObject({ data: { nochargeaccount: limited.cfaccountunkid, updated: 0 } });
});

test.each([
  [true, 1],
  [false, 0],
])('a single-mode user who cancels (new order: %s) is logged out %i times', async (isNew, times) => {
  const till = await Till.open('counter');
  const logout = vi.fn();
  TestBed.inject(EventBus).subscribe('user:loggedout', logout);
  const result = open((await till.take()).guestdata, isNew);
  await button('Close').click();
  expect(await result).toEqual({ action: 'CANCEL' });
  expect(logout).toHaveBeenCalledTimes(times);
});

test('embedded, it takes the guest of the delivery page into an order of its own', async () => {
  await Till.open();
  const setRoot = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot').mockResolvedValue();
  const fixture = TestBed.createComponent(OrderInformationComponent);
  fixture.componentRef.setInput('from', 'delivery');
  fixture.autoDetectChanges();
  await field('City').fill('Brindlecove');
  await Promise.all([says('Please fill up all the highlighted field.'), button('Place order').click()]);
  await expect.element(field('Mobile')).toHaveFocus();
  await field('Expected delivery time').fill('1441');
  await Promise.all([says(/^Maximum 1440 minutes/), button('Place order').click()]);
  await field('Expected delivery time').fill('0');
  TestBed.inject(EventBus).publish('delivery:guest-selected', {
    mobile: '202 555 0104',
    contractunkid: '9',
    deliveryinfo: 'x',
  });
  await button('Place order').click();

  const guestdata = expect.objectContaining({
    type: 4,
    expected_delivery_time: 0,
    city: 'Brindlecove',
    mobile: '2025550104',
    contractunkid: '9',
  }) as object;
  await expect
    .poll(() => setRoot.mock.calls)
    .toMatchObject([['OrderscreenPage', { orderInfo: { guestdata }, openFrom: 'DELIVERY' }]]);
  expect(JSON.stringify(setRoot.mock.calls)).not.toContain('deliveryinfo');
});
