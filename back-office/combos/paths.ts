import { ORDER_TYPE_NAMES } from '../../src/order/engine/order-record.ts';
import { accounts } from '../accounts/tables.ts';
import * as catalog from '../catalog/tables.ts';
import { audit, users } from '../company/tables.ts';
import { paths, type Call } from '../core/paths.ts';
import { drivers } from '../delivery/tables.ts';
import { terminals } from '../devices/tables.ts';
import { floors } from '../floor/tables.ts';
import { shifts } from '../shifts/tables.ts';
import { items } from '../stock/tables.ts';

interface Choice {
  id: string;
  name: string;
}

const ORDER_TYPE_LABELS = {
  DINEIN: 'Dine In',
  TAKEAWAY: 'Takeaway',
  ROOMSERVICE: 'Room Service',
  DELIVERY: 'Delivery',
  NOCHARGE: 'No Charge',
};

/** Each id once: a tax stands in several groups, and a dish in several places of a menu. */
function choices<Row>(rows: Row[], id: keyof Row, name: keyof Row): Choice[] {
  const names = new Map(rows.map((row) => [String(row[id]), String(row[name])]));
  return [...names].map(([id, name]) => ({ id, name }));
}

/** An argument names one id or several with commas; left empty, it lets everything through. */
function admits(call: Call, argument: string, id: string | undefined): boolean {
  const wanted = call.text(argument);
  return !wanted || wanted.split(',').includes(id ?? '');
}

function subGroups(call: Call): catalog.SubGroup[] {
  const menu = catalog.menus.get(call.text('menuunkid') || call.outlet.menuunkid);
  return menu?.groups.flatMap((group) => group.subgroups) ?? [];
}

function menuItems(call: Call): Choice[] {
  const products = subGroups(call)
    .filter((subgroup) => admits(call, 'menusubgroupunkid', subgroup.menusubgroupunkid))
    .flatMap(({ entries }) => entries.flatMap((entry) => catalog.products.get(entry.productunkid) ?? []))
    .filter((product) => admits(call, 'categoryunkid', product.categoryunkid))
    .filter((product) => admits(call, 'subcategoryunkid', product.subcategoryunkid));
  return choices(products, 'productunkid', 'product_name');
}

/** Those of the city ledger, unless the arguments say which kinds; "0" for both means both. */
function ledgerAccounts({ args }: Call): Choice[] {
  const both = args['cityledger'] === '0' && args['supplier'] === '0';
  const wanted = {
    CITYLEDGER: both || (args['cityledger'] ?? !args['supplier']),
    SUPPLIER: both || args['supplier'],
    NOCHARGE: 0,
  };
  const rows = accounts.all().filter((account) => Number(wanted[account.kind]));
  return choices(rows, 'cfaccountunkid', 'business_name');
}

function shiftsOfDay(call: Call): Choice[] {
  return shifts
    .all()
    .filter((shift) => shift.started_time.startsWith(call.text('date')))
    .filter((shift) => admits(call, 'userunkid', shift.userunkid))
    .map(({ shiftunkid, shiftno, userunkid }) => ({
      id: shiftunkid,
      name: users.get(userunkid)?.name ?? '',
      shiftno,
    }));
}

/** The rows of the pick lists in report filters and forms. */
const LISTS: Record<string, (call: Call) => Choice[]> = {
  account: ledgerAccounts,
  businesssource: () => choices(catalog.businessSources.all(), 'businesssourceunkid', 'business_name'),
  currency: () => choices(catalog.currencies.all(), 'currencyunkid', 'sign'),
  discount: () => choices(catalog.discounts.all(), 'discountunkid', 'discount_name'),
  driver: () => choices(drivers.all(), 'driverid', 'drivername'),
  floor: (c) => choices(floors.all({ outletunkid: c.outlet.outletunkid }), 'floorunkid', 'floor_name'),
  inventoryitem: () => choices(items.all(), 'itemmasterunkid', 'name'),
  master: () => choices(catalog.paymentTypes.all(), 'paymenttype', 'paymenttype'),
  menu_price: () => choices(catalog.ratePlans.all(), 'priceunkid', 'pricename'),
  menuitem: menuItems,
  menuitemcategory: () => catalog.categories.all(),
  menuitemsubcategory: () => catalog.subcategories.all(),
  menusubgroup: (c) => choices(subGroups(c), 'menusubgroupunkid', 'menusubgroup_name'),
  operation: () => choices(audit.all(), 'operation', 'operation').map((row) => ({ ...row, value: row.name })),
  ordertype: () =>
    Object.entries(ORDER_TYPE_NAMES).map(([id, type]) => ({ id, name: ORDER_TYPE_LABELS[type] })),
  payment: () => choices(catalog.paymentTypes.all(), 'paymenttypeunkid', 'paymentmethod'),
  paymentmethod: () =>
    catalog.paymentTypes
      .all()
      .map((row) => ({ id: row.paymenttypeunkid, name: row.paymentmethod, type: row.paymenttype })),
  paymenttype: () => choices(catalog.paymentTypes.all(), 'paymenttype', 'paymenttype'),
  session: () => choices(catalog.seasons.all(), 'seasonunkid', 'season_name'),
  shift: shiftsOfDay,
  tax: () =>
    choices(
      catalog.taxGroups.all().flatMap((group) => group.taxlist),
      'taxunkid',
      'tax_name',
    ),
  taxgroup: () => choices(catalog.taxGroups.all(), 'taxgroupunkid', 'tax_name'),
  terminal: () => choices(terminals.all(), 'terminalunkid', 'terminal_name'),
  user: () => choices(users.all(), 'userunkid', 'name'),
  vendor: () =>
    accounts
      .all({ kind: 'SUPPLIER' })
      .map((row) => ({ id: row.cfaccountunkid, name: row.name, company: row.business_name })),
};

for (const [name, list] of Object.entries(LISTS)) {
  paths({ [`combolist/${name}`]: { run: (call) => ({ data: list(call) }) } });
}
