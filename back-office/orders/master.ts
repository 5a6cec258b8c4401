/*
 * Supplies the order arithmetic and the lines of an order with what the tables know. Most look-ups
 * go through cached, which keeps a result until a source table changes. serverMaster bundles tax,
 * charge and rounding settings with a fixed time and a source of change codes. For items and
 * modifiers the sent values are laid over those of the catalog before the line is made.
 */
import { toItemLine, toModifierLine } from '../../src/order/engine/line-records.ts';
import type { OrderMaster } from '../../src/order/engine/order-master.ts';
import type { ModifierLine, OrderItemLine, TaxLine } from '../../src/order/engine/order-record.ts';
import { pick } from '../../src/order/engine/pick.ts';
import { findModifier, findProduct } from '../catalog/look-ups.ts';
import { discounts, extraCharges, prices, products, taxGroups } from '../catalog/tables.ts';
import { company, users } from '../company/tables.ts';
import { dateTimeText, now } from '../core/clock.ts';
import { derived } from '../core/store.ts';

/** Remembers what `find` gives until one of the tables changes. The results are shared: never change them. */
function cached<Row>(sources: { version: number }[], find: (id: string) => Row): (id: string) => Row {
  const found = derived(sources, () => new Map<string, Row>());
  return (id) => {
    // Fetched on each look-up, so that a table change brings a fresh map. Testing with has() lets
    // an undefined result be remembered too.
    const rows = found();
    if (!rows.has(id)) rows.set(id, find(id));
    return rows.get(id) as Row;
  };
}

const taxGroup = cached([taxGroups], (id) => taxGroups.get(id));
const extraCharge = cached([extraCharges], (id) => extraCharges.get(id));
const nameOfUser = cached([users], (id) => users.get(id)?.name ?? '');
/**
 * Two ids form one key, parted by a space, and are split again for findProduct.
 */
const pricedProduct = cached([products, prices], (ids) =>
  findProduct(...(ids.split(' ') as [string, string])),
);

export const userName = (id: string | undefined): string => nameOfUser(id ?? '');
export const currencyDigits = (): number => Number(company().cur_digitsafterdecimal);

let lastHashCode = 0;

/** What the order arithmetic needs, from the tables. `time` is the date-time for new parts. */
export function serverMaster(userId: string, time = dateTimeText()): OrderMaster {
  return {
    taxGroup,
    extraCharge,
    digits: currencyDigits(),
    roundOff: String(company().RoundOffType ?? ''),
    userId,
    now: () => time,
    // Codes rise strictly, even within one millisecond or after the clock goes back: with 5000
    // given last and the clock at 4 ms, max(5001, 4000) gives 5001.
    hashCode: () => (lastHashCode = Math.max(lastHashCode + 1, now().getTime() * 1000)),
  };
}

// A product may have left the menu since it was ordered; the line is kept all the same.

export function itemFields(sent: OrderItemLine): Partial<OrderItemLine> {
  const product = pricedProduct(`${sent.productunkid} ${sent.menupriceunkid ?? ''}`);
  // Taken from the product even when the line was sent with its own; for the other fields the sent
  // value wins.
  const kotunkid = product?.kotunkid ?? product?.kot_deviceunkid;
  const { prediscountprice, ...fields } = toItemLine({ ...product, ...sent, kotunkid });
  return { ...fields, SKU: product?.SKU };
}

export function modifierFields(sent: ModifierLine): Partial<ModifierLine> {
  // The trailing space makes the second id an empty string, the same key that itemFields builds
  // for a line without a price id.
  const modifier = findModifier(sent.modifieritemtranunkid) ?? pricedProduct(`${sent.productunkid} `);
  return { ...toModifierLine({ ...modifier, ...sent }), SKU: modifier?.SKU };
}

export function taxFields(sent: TaxLine): Partial<TaxLine> {
  const taxes = taxGroup(sent.taxgroupunkid ?? '')?.taxlist;
  return { ...taxes?.find(({ taxunkid }) => taxunkid === sent.taxunkid), void: 0 };
}

export const chargeFields = extraCharge;

const DISCOUNT_FIELDS = [
  'discount_ref_name',
  'apply_on',
  'ispromodiscount',
  'opendiscount',
  'sysdefined',
  'istaxexempted',
  'isremarkable',
  'maximum_value',
] as const;

export const discountFields = cached([discounts], (id) => {
  const discount = discounts.get(id);
  // The default comes first so that the discount's own value can replace it. An unknown id gives
  // the default alone.
  return { ispromodiscount: '0', ...(discount && pick(discount, DISCOUNT_FIELDS)) };
});
