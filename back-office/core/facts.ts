import '../orders/tables.ts';
import { view } from './store.ts';

/*
 * Views over the orders for lists, reports and the dashboard, read with `query`. Each row carries `folio`,
 * `outlet`, `day` and `state`; voided parts are included, with their `void`. Amounts are the order's share.
 * Sales are the rows with `state IN ('running', 'settled') AND void = 0`, and then for every order
 * lines + modifiers + charges - order discounts + tips + round-off = total.
 */

const ORDER = `f.id AS folio, f.outlet, f.day, f.state`;

/** Columns from the fields of a JSON value; "name:path" where the two differ. */
const columns = (cast: 'TEXT' | 'REAL', json: string, names: string) =>
  names.split(' ').map((entry) => {
    const [name, path = name] = entry.split(':');
    const value = `CAST(${json} ->> '$.${path}' AS ${cast})`;
    return `${cast === 'REAL' ? `coalesce(${value}, 0)` : value} AS "${name}"`;
  });
const fields = (json: string, texts: string, numbers: string) =>
  [...columns('TEXT', json, texts), ...columns('REAL', json, numbers)].join(', ');

const each = (owner: string, list: string, name: string) => `json_each(${owner}, '$.${list}') ${name}`;
const LINES = `folio f, ${each('f.body', 'orderdata', 'l')}`;
const MODIFIERS = `${LINES}, ${each('l.value', 'modifier', 'm')}`;
const CHARGES = `folio f, ${each('f.body', 'extrachargedata', 'c')}`;
const PAYMENTS = `folio f, ${each('f.body', 'paymentdata', 'p')}`;

/** A part is void when it is itself, or what it belongs to. */
const voidOf = (...parts: string[]) =>
  `coalesce(${parts.map((part) => `nullif(${part}.value ->> '$.void', 0)`).join(', ')}, 0) AS void`;
const share = (amount: string) => `(${amount}) * 1.0 / coalesce(nullif(l.value ->> '$.devideBy', 0), 1)`;
const PRODUCT =
  'id:foliodetailunkid productunkid product_name SKU categoryunkid subcategoryunkid userunkid reason';

view(
  'fact_order',
  `SELECT ${ORDER},
    ${fields(
      `(f.body -> '$.guestdata')`,
      'display_order_no receiptno time ordertype userunkid terminalunkid waiterunkid tableunkid contractunkid businesssourceunkid seasonmasterunkid fname driverunkid drivername',
      'pax',
    )},
    ${fields(
      'f.body',
      'absorbedBy:voided.absorbedBy voidedBy:voided.user reason:voided.reasonunkid',
      'base:sums.basepriceTotal tax:sums.taxTotal charges:sums.totalExtracharge tips:sums.totalTip roundoff:sums.roundoffTotal total:sums.finalTotal paid:sums.totalPaid due:sums.baldue',
    )}
  FROM folio f`,
);

view(
  'fact_line',
  `SELECT ${ORDER}, ${voidOf('l')}, ${fields('l.value', `${PRODUCT} waiterunkid time:order_time`, 'price baseprice')},
    ${share(`l.value ->> '$.quantity'`)} AS quantity, ${share(`l.value ->> '$.totalprice'`)} AS total
  FROM ${LINES}`,
);

view(
  'fact_modifier',
  `SELECT ${ORDER}, ${voidOf('l', 'm')}, l.value ->> '$.foliodetailunkid' AS line,
    ${fields('m.value', `${PRODUCT} time:order_time`, 'price:totalprice baseprice:price')},
    ${share(`(m.value ->> '$.quantity') * (l.value ->> '$.quantity')`)} AS quantity,
    ${share(`m.value ->> '$.totalmodprice'`)} AS total
  FROM ${MODIFIERS}`,
);

const taxes = (kind: string, from: string, ...owners: string[]) =>
  `SELECT ${ORDER}, '${kind}' AS kind, ${voidOf(...owners)},
    ${fields('t.value', 'taxunkid tax_name', 'tax_rate isexempt taxable:taxableAmount amount:taxTotal')}
  FROM ${from}, ${each(`${owners[owners.length - 1]}.value`, 'tax', 't')}`;
view(
  'fact_tax',
  [taxes('line', LINES, 'l'), taxes('modifier', MODIFIERS, 'l', 'm'), taxes('charge', CHARGES, 'c')].join(
    ' UNION ALL ',
  ),
);

const discounts = (kind: string, from: string, ...owners: string[]) =>
  `SELECT ${ORDER}, '${kind}' AS kind, ${voidOf(...owners, 'd')},
    ${fields('d.value', 'discountunkid discount_name userunkid remark', 'ispromodiscount amount:discountamount')}
  FROM ${from}`;
view(
  'fact_discount',
  [
    discounts('order', `folio f, ${each('f.body', 'discountdata', 'd')}`),
    discounts('line', `${LINES}, ${each('l.value', 'discount', 'd')}`, 'l'),
    discounts('modifier', `${MODIFIERS}, ${each('m.value', 'discount', 'd')}`, 'l', 'm'),
  ].join(' UNION ALL '),
);

const charges = (kind: string, from: string, ...owners: string[]) =>
  `SELECT ${ORDER}, '${kind}' AS kind, ${voidOf(...owners, 'c')},
    ${fields('c.value', 'extrachargeunkid chargename userunkid', 'rate total')}
  FROM ${from}`;
view(
  'fact_charge',
  [
    charges('charge', CHARGES),
    charges('surcharge', `${PAYMENTS}, ${each('p.value', 'extracharge', 'c')}`, 'p'),
  ].join(' UNION ALL '),
);

view(
  'fact_payment',
  `SELECT ${ORDER}, ${voidOf('p')},
    ${fields(
      'p.value',
      'id:foliodetailunkid paymenttypeunkid paymentmethod paymenttype cfaccountunkid currencyunkid userunkid shift time',
      'amount exchangeamount',
    )}
  FROM ${PAYMENTS}`,
);

view(
  'fact_tip',
  `SELECT ${ORDER}, ${voidOf('t')}, ${fields('t.value', 'userunkid time', 'amount')},
    f.body ->> '$.guestdata.waiterunkid' AS waiterunkid
  FROM folio f, ${each('f.body', 'tipdata', 't')}`,
);
