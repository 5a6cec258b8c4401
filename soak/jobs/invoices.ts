import { answer, dialogsClosed, orderSide } from '../../e2e/order-steps.ts';
import { field } from '../../e2e/steps.ts';
import type { Job } from '../job.ts';
import type { Waiter } from '../waiter.ts';

const GUEST = { 'Tax number': 'TAX-9', City: 'Oulu', 'Pin Code': '90100' };

/** Also of an order that is paid already: then the guest remembers it last. */
async function wantInvoice(waiter: Waiter): Promise<void> {
  const { page } = waiter;
  const form = page.locator('order-information');
  await orderSide(page).locator('.guest').tap();
  // Orders to take away have no such form here.
  const hasForm = await form.waitFor({ timeout: 5000 }).then(
    () => true,
    () => false,
  );
  if (!hasForm) return;
  if (!(await field(form, 'Tax number').isVisible())) return answer(page, 'Close');
  for (const [name, value] of Object.entries(GUEST)) await field(form, name).fill(value);
  await field(form, 'Guest name').fill('Aino');
  await field(form, 'Address').fill('3 Quay');
  await answer(page, 'Update');
  await dialogsClosed(page);
  waiter.count('invoices wanted');
}

export const invoices: Job[] = [
  {
    name: 'want an invoice',
    at: 'order',
    weight: 4,
    fits: ({ evening }) => evening.books.invoices.isOpen,
    do: wantInvoice,
  },
];
