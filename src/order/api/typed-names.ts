import { inject, Injectable } from '@angular/core';
import { isOn } from '../engine/amounts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { MenuStore } from '../items/menu-store.ts';

/**
 * Of a line's names the back office keeps only the first, and gives the others as the menu has them. What somebody has
 * typed for an open dish stands for all of them, on the screen and in the kitchen's language.
 */
@Injectable({ providedIn: 'root' })
export class TypedNames {
  private readonly menuStore = inject(MenuStore);

  /** Changes the orders in place, and gives them back. */
  async restore(orders: OrderRecord[]): Promise<OrderRecord[]> {
    for (const line of orders.flatMap(({ orderdata }) => orderdata)) {
      if (!isOn(line.isopenitem) && !isOn(line.isaskname)) continue;
      const product = await this.menuStore.findProduct(line.productunkid);
      if (product && product.product_name !== line.product_name)
        line.alternate_name = line.alternate_name_print = line.product_name;
    }
    return orders;
  }
}
