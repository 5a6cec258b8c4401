import { TestBed } from '@angular/core/testing';
import { StorageService } from '../../core/records/storage.service.ts';
import { answer, dialogWith, openDialogs } from '../../order/items/taking-order.fixture.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OwedNotices } from './owed-notices.ts';

it('is told again in the next session, until somebody has read it', async () => {
  const notices = TestBed.inject(OwedNotices);
  void notices.tell('Still to be billed: 1 Club sandwich');
  const unread = await dialogWith('1 Club sandwich');
  // As a logout does.
  TestBed.inject(ModalService).dismissAllOpenModel();
  TestBed.inject(StorageService).empty('logout');
  await expect.poll(() => unread.isConnected).toBe(false);
  notices.tellAgain();
  await answer('1 Club sandwich', 'OK');
  notices.tellAgain();
  expect(openDialogs()).toEqual([]);
});
