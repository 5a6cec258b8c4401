import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { demo } from '../../testing/back-office.ts';
import { button, outcome, textsOf } from '../../testing/dialog-gestures.ts';
import { closeTill, refuseOnce, requestsTo, Till } from '../../testing/till.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { TransactionLockModal } from './transaction-lock.modal.ts';

afterEach(closeTill);

it('lists the locks ten at a time, keeps them when a release is refused, and releases one or all', async () => {
  const till = await Till.open();
  await page.viewport(1280, 900);
  const folios = await demo<{ foliounkid: string }[]>(
    `table/folio?outlet=${till.storage.read('selectedTerminal')?.outletunkid}`,
  );
  const ids = folios.map(({ foliounkid }) => foliounkid);
  while (ids.length < 12) ids.push((await till.save(await till.take(1))).guestdata.foliounkid!);
  await TestBed.inject(TransactionLockService).updateGuestLockData({
    foliounkid: ids.slice(0, 12).join(),
    islock: 1,
  });
  const shows = (count: string) =>
    expect.poll(() => textsOf('transaction-lock footer small')).toEqual([`Showing ${count}`]);
  const release = async (control: 'first' | 'last') => {
    await button('Unlock')[control]().click();
    await answer('Release the lock', 'Unlock');
  };

  void outcome(TestBed.inject(ModalService).openDefaultModal(TransactionLockModal));
  await shows('12 of 12');
  expect(await requestsTo('frontservice/lockGuestlist')).toMatchObject([{ page_no: 1 }, { page_no: 11 }]);

  await refuseOnce('frontservice/updatelockGuest', '');
  await release('first');
  await answer('The lock was not released.', 'OK');
  await release('first');
  await shows('11 of 11');

  await page.getByRole('checkbox', { name: 'Select all' }).click();
  await expect.element(page.getByRole('checkbox', { name: 'Select all' })).toBeChecked();
  await release('last');
  await shows('0 of 0');
  expect(await demo('table/lock')).toEqual([]);
});
