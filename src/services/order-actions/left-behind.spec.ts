import { TestBed } from '@angular/core/testing';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { AccountPostings } from '../../order/roads/hotel/account-postings.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, letTimePass, Till } from '../../testing/till.ts';
import { LeftBehind } from './left-behind.service.ts';
import { signedInOwner } from './unsaved-orders.ts';

afterEach(closeTill);

it('a hotel takes back what it holds for an unsaved order that is deleted at the close of the day', async () => {
  const till = await Till.open();
  const lodge = { ...till.tender('LODGE'), jsondata: '{"pms_code":2,"Parameters_values":{"site":"pier"}}' };
  const types = till.storage.read('APP_paymenttype');
  till.storage.add('APP_paymenttype', { ...types, [lodge.paymenttypeunkid]: lodge });
  const original = await till.take();
  const modified = till.pay(structuredClone(original));
  await TestBed.inject(AccountCharges).claim(modified);
  await TestBed.inject(AccountPostings).post(modified, modified.paymentdata[0]);
  const [company, outlet] = signedInOwner().split('/');
  const entry = { modified, original, owner: `${company}/${outlet}/gone` };
  till.storage.add('setAsideOrders', [{ ...entry, changed: { by: 'Wren', at: '2020-02-29 21:40:00' } }]);

  const asking = TestBed.inject(LeftBehind).offerToDelete([outlet]);
  await answer('Delete what was never saved?', 'Delete');
  await asking;
  expect(till.storage.read('setAsideOrders')).toEqual([]);
  letTimePass(3 * 60_000);
  await TestBed.inject(OutsideBooks).settle();
  expect(await demo('table/hotel_charge')).toMatchObject([{ voided: true }, { voided: true }]);
});
