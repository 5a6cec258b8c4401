import type { BackOffice } from '../e2e/back-office.ts';
import { NO_HISTORY } from '../e2e/order-steps.ts';

export interface Dish {
  code: string;
  name: string;
}

/** A back office without orders, and with so many dishes that each need be ordered only once. */
export const LONG_MENU = [...NO_HISTORY, '--products', '3000'];

interface Product {
  SKU: string;
  product_name: string;
  kot_deviceunkid?: string;
}

/** The numbered dishes that the kitchen makes, without those whose names are too long for a ticket's row. */
export async function readMenu(office: BackOffice): Promise<Dish[]> {
  const products = await office.demo<Product[]>('table/product');
  const kitchen = products.find(({ product_name }) => product_name === 'Garlic bread')?.kot_deviceunkid;
  return products
    .filter(
      (one) => /^G\d+$/.test(one.SKU) && one.kot_deviceunkid === kitchen && one.product_name.length < 26,
    )
    .map(({ SKU, product_name }) => ({ code: SKU, name: product_name }));
}
