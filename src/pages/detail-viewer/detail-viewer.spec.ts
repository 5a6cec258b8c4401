/*
 * Runs the detail viewer in a real browser against a till's order: lines are voided through the
 * buttons, and the value the dialog resolves with after Close is compared. `view` returns that
 * promise at once, so a test keeps it, drives the dialog and awaits it last. The till has to be
 * open and the order taken before `view` is called, and `afterEach` closes the till again.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { ExtraChargeLine, OrderRecord, TipLine } from '../../order/engine/order-record.ts';
import { closeTill, Till } from '../../testing/till.ts';
import { DEMO_PASSWORD } from '../../testing/sign-in.ts';
import { demo } from '../../testing/back-office.ts';
import { button, option, textsOf } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { DetailViewerComponent, type DetailViewerResult } from './detail-viewer.component.ts';

const view = (action: DetailViewerResult['action'], items: OrderRecord) =>
  TestBed.inject(ModalService).openDefaultModal(DetailViewerComponent, { title: 'Details', action, items });
const closeButton = (dialog: string) =>
  page.getByRole('dialog', { name: dialog }).getByRole('button', { name: 'Close' });
const tip = (amount: number, more: Partial<TipLine> = {}) => ({ amount, void: 0, ...more }) as TipLine;

afterEach(closeTill);

test('a saved tip is marked, a new one taken out, an earlier void kept; the order itself is untouched', async () => {
  const till = await Till.open();
  const order = await till.take();
  // A new tip, a tip voided earlier and a saved tip; `foliodetailunkid` is what tells a saved line
  // from a new one here.
  order.tipdata = [
    tip(1),
    tip(2, { void: 1, updated: -1, foliodetailunkid: '7' }),
    tip(3, { foliodetailunkid: '8' }),
  ];
  // Taken before the viewer opens, so the last check can show that voiding changed copies and not
  // the order.
  const before = structuredClone(order);

  const result = view('tip', order);
  // The earlier void is hidden, so amounts 1 and 3 stand as Tip-1 and Tip-2. The second goes
  // first: once the new tip is taken out, the saved one moves up and reads Tip-1, 3.00, Voided.
  await button('Void Tip-2').click();
  await button('Void Tip-1').click();
  await expect.poll(() => textsOf('detail-viewer .item > *')).toEqual(['Tip-1', '3.00', 'Voided']);
  await closeButton('Details').click();

  expect(await result).toMatchObject({
    isChanged: true,
    data: [before.tipdata[1], { amount: 3, void: 1, updated: -1, voiduserunkid: order.guestdata.userunkid }],
  });
  expect(order).toEqual(before);
});

test('without the right a saved charge takes the network, a manager and a reason', async () => {
  const till = await Till.open('waiter');
  // An empty privilege set has to be stored before the viewer opens, so that voiding needs a
  // manager.
  till.storage.add('userSetting', { ...till.storage.read('userSetting')!, privilege: '{}' });
  const order = await till.take();
  order.extrachargedata = [
    { chargename: '<img src=x>', total: 2, void: 0, foliodetailunkid: '7' } as ExtraChargeLine,
  ];
  // The charge name looks like markup on purpose: finding it literally in the message shows that
  // it is rendered as text.
  const ask = async () => {
    await button('Void <img src=x>').click();
    await expect.poll(() => textsOf('.message')).toEqual(['Do you want to delete <img src=x>?']);
    await button('Delete').click();
  };
  const approve = async () => {
    await page.getByRole('textbox', { name: /name/i }).fill('manager');
    await page.getByLabelText(/password/i).click();
    await page.getByLabelText(/password/i).fill(DEMO_PASSWORD);
    await page.getByRole('dialog').last().getByRole('button').last().click();
  };

  // Offline, the request ends in an alert. Online, a manager approves, but closing the reason list
  // still leaves the charge unvoided.
  const abandoned = view('extracharge', order);
  till.setOnline(false);
  await ask();
  await expect.element(page.getByRole('alertdialog', { name: 'No Permission' })).toBeVisible();
  await button('OK').click();
  till.setOnline(true);
  await ask();
  await approve();
  await closeButton('Select Reason').click();
  await closeButton('Details').click();
  expect(await abandoned).toEqual({ action: 'extracharge', isChanged: false, data: order.extrachargedata });

  const voided = view('extracharge', order);
  await ask();
  await approve();
  await option('Guest objected').click();
  await closeButton('Details').click();
  // The void must carry the approving manager's id, not that of the waiter who is signed in.
  const [manager] = await demo<{ userunkid: string }[]>('table/user?username=manager');
  expect((await voided).data).toMatchObject([
    { void: 1, updated: -1, voiduserunkid: manager.userunkid, reason: expect.any(String) as string },
  ]);
});
