// What a terminal remembers of the orders that it has told the tax office of.
import { namesOf, type OrderIdentity } from '../stored-ids.ts';
import { isInDoubt, type Told } from './tax-office.ts';

/** By one of the orders' `namesOf`; the latest last. */
export type ToldSales = [name: string, told: Told][];

const entryOf = (sales: ToldSales, order: OrderIdentity): ToldSales[number] | undefined => {
  const entries = new Map(sales.map((entry) => [entry[0], entry]));
  return namesOf(order)
    .map((name) => entries.get(name))
    .find(Boolean);
};

export const toldOf = (sales: ToldSales, order: OrderIdentity): Told | undefined =>
  entryOf(sales, order)?.[1];

/** The oldest are forgotten, of `most`. What somebody has yet to answer or to read isn't. */
export function withTold(sales: ToldSales, order: OrderIdentity, told: Told, most: number): ToldSales {
  const earlier = entryOf(sales, order);
  const all: ToldSales = [...sales.filter((entry) => entry !== earlier), [namesOf(order)[0], told]];
  return all.filter(([, one], index) => index >= all.length - most || isInDoubt(one) || one.isStanding);
}
