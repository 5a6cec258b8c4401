/*
 * Replaces the item of a stored line through PricedEditor and checks what the new line inherits.
 * The ids of the line, its discount and its adjustment must stay, while the name, amount and
 * discount value come from the new item.
 */
import { TestBed } from '@angular/core/testing';
import { createDefaultPo, newPurchaseLine, noDiscount } from '../../../services/inventory/engine/defaults.ts';
import { author } from '../../../services/inventory/setup.ts';
import { signIn } from '../../../testing/sign-in.ts';
import { PricedEditor } from './priced-editor.ts';

it("gives up a stored line's discount together with its item", async () => {
  await signIn('manager');
  const order = createDefaultPo(author());
  const lineOf = (name: string, discountValue = 0) =>
    newPurchaseLine(
      {
        name,
        linkmappingunkid: name,
        rate: 20,
        taxgroupunkid: '',
        discount: { ...noDiscount(), discountValue },
      },
      author().now,
    );
  const stored = { purchaseorderunkid: '3', purchaseordertranunkid: '7' };
  const old = Object.assign(lineOf('Flour', 10), stored);
  // The parts get ids other than the line's 7, so that a mix-up between line, discount and
  // adjustment would show.
  Object.assign(old.discount, stored, { purchaseordertranunkid: '8' });
  Object.assign(old.adjustment, stored, { purchaseordertranunkid: '9' });
  order.item_detail.push(old);

  const editor = TestBed.runInInjectionContext(
    () => new PricedEditor({ document: () => order, keys: ['purchaseordertranunkid', 'purchaseorderunkid'] }),
  );
  // Passing the old line makes this a replacement; without it the new line would go to the end.
  editor.items.put(lineOf('Sugar'), old);
  expect(order.item_detail).toMatchObject([
    {
      ...stored,
      name: 'Sugar',
      amount: '20.00',
      discount: { purchaseordertranunkid: '8', discountValue: 0, updated: 1 },
      adjustment: { purchaseordertranunkid: '9', updated: 1 },
    },
  ]);
});
