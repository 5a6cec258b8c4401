/*
 * Works the export dialog through its visible controls and checks what reaches the download, first
 * with rows and then with a choice that has none.
 */
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { ApiService } from '../../core/api/api.service.ts';
import { text } from '../../core/texts/text.ts';
import { button, option, outcome } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { InvVoucherExportComponent } from './inv-voucher-export.component.ts';

it('exports the chosen items, and says when there are none', async () => {
  await signIn('storeman');
  // Nothing is downloaded in the test; the spy only records the rows and the name it is given.
  const download = vi.spyOn(TestBed.inject(ApiService), 'export').mockReturnValue();
  void outcome(TestBed.inject(ModalService).openSmallModal(InvVoucherExportComponent));
  await page.getByRole('checkbox', { name: 'Storage area' }).click();
  await page.getByRole('button', { name: /^Storage area/ }).click();
  await option('Cellar').click();
  await userEvent.keyboard('{Escape}');
  // The popover has to be gone before the next tap, as it could still cover the button.
  await expect.poll(() => document.querySelector('ion-popover')).toBeNull();
  await button('Export').click();
  await expect
    .poll(() => download.mock.lastCall)
    .toEqual([Array(5).fill(expect.objectContaining({ StorageArea: 'Cellar' })), 'PhysicalStockCount']);

  await page.getByRole('radio', { name: 'Intermediate' }).click();
  // Begun with the tap: a notice closes by itself.
  const told = expect.poll(() => document.querySelector('ion-toast')?.message).toBe(text('common.lbl35'));
  await Promise.all([told, button('Export').click()]);
  // Still the one call of the first export: a choice without rows gets the notice and no download.
  expect(download).toHaveBeenCalledOnce();
});
