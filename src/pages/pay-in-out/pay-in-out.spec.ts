/*
 * Drives the dialog in a browser, from opening it to the requests it posts. One test takes an
 * account receipt through a missing type, a refused posting and an accepted one; the other checks
 * which methods are offered. Both store their tenders before opening the dialog, which reads them
 * once when it is created.
 */
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { button, option, outcome, shown } from '../../testing/dialog-gestures.ts';
import { closeTill, fault, requestsTo, Till } from '../../testing/till.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { PayInOutComponent } from './pay-in-out.component.ts';

const POSTING = 'posting:accountpayment';
const field = (name: string) => page.getByRole('textbox', { name });
const says = (words: string) => expect.element(page.getByText(words)).toBeVisible();

afterEach(closeTill);

it('a receipt reaches the hotel with what was typed, and only an accepted one leaves its trail', async () => {
  const till = await Till.open();
  // Its Parameters_values come back at the end of the stored remark.
  const hotel = { ...till.tender('LODGE'), jsondata: '{"pms_code":2,"Parameters_values":{"site":"pier"}}' };
  till.storage.add('APP_paymenttype', { 1: till.tender('CASH'), 2: hotel });
  // 'Receipt' is none of the shift kinds, so the dialog treats it as an account's movement.
  const data = { trantype: 'Receipt', amount: '500.0000', account_code: 'HL', chargeid: ['7'] };
  const result = TestBed.inject(ModalService).openFittedModal(PayInOutComponent, { data });
  await shown('pay-in-out');
  // The amount is already filled in, so the missing type is the first thing save stops at.
  await button('Save').click();
  await says('Choose a payment type.');
  await page.getByRole('button', { name: /^Payment type/ }).click();
  await option('Cash').click();
  await expect.element(page.getByRole('button', { name: /^Payment type\s*Cash/ })).toBeVisible();
  await page.getByRole('button', { name: /^Payment method/ }).click();
  // No option is clicked: the only method is taken without a list.
  await expect.element(page.getByRole('button', { name: /^Payment method\s*Cash/ })).toBeVisible();
  await field('Remark').fill('a|b');

  // A refusal must leave the dialog open with its fields, since the Save further down sends them
  // again.
  await fault(POSTING, 'reply', { reply: { statusCode: 500, message: 'The folio is locked.' } });
  await field('Amount').fill('100');
  await userEvent.keyboard('{Enter}');
  await says('The folio is locked.');
  await fault(POSTING, 'reply', { reply: { statusCode: 200, requestid: '1,42' } });
  await button('Save').click();

  // The typed bar has become a slash, so the two bars left separate the remark, the request id and
  // the parameters.
  expect(await result).toMatchObject({
    baseamount: '100.0000',
    remarks: 'a/b|1,42|{"site":"pier"}',
    pmspayment: hotel.paymenttypeunkid,
  });
  const posted = { Code: 'CASH', Amount: '100', chargeid: ['7'] };
  // Two requests with the same content: the refused one and the accepted one.
  expect(await requestsTo(POSTING)).toMatchObject([posted, posted]);
});

it('a card that only a gateway takes is not offered, and a surcharge that is not added is named', async () => {
  const till = await Till.open();
  till.storage.add('APP_paymenttype', { 1: till.tender('GATE'), 2: till.tender('PREM') });
  const data = { trantype: 'Receipt', amount: '500.0000' };
  void outcome(TestBed.inject(ModalService).openFittedModal(PayInOutComponent, { data }));
  await shown('pay-in-out');
  await page.getByRole('button', { name: /^Payment type/ }).click();
  await option('Bank').click();
  await page.getByRole('button', { name: /^Payment method/ }).click();
  // Waits for the list first; without that, the absence checked next could just mean that nothing
  // is drawn yet.
  await expect.element(option('Card')).toBeVisible();
  expect(option('Pay online').elements()).toEqual([]);
  await option('Premium card').click();
  await says("This way of paying has a surcharge, which isn't added here.");
});
