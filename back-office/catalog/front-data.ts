/*
 * Puts together the large reply a terminal works from after its sign-in. One part is the same for
 * the whole company; the other depends on the outlet, the terminal and the user. The call also has
 * an effect: once the user's outlet and the terminal are accepted, the sign-in is saved with both.
 * A refusal comes before that save, so it leaves the sign-in where it was.
 */
import type { FrontData } from '../../src/core/records/session-records.ts';
import { isOn } from '../../src/core/records/values.ts';
import { accounts } from '../accounts/tables.ts';
import { worksAt } from '../company/outlets.ts';
import { company, users, type Outlet } from '../company/tables.ts';
import { publicFile } from '../core/files.ts';
import { logins } from '../core/login.ts';
import { refuse, type Call } from '../core/paths.ts';
import { terminals } from '../devices/tables.ts';
import { floors, waiters } from '../floor/tables.ts';
import { forBrowser } from '../printers/browser-devices.ts';
import { templatesNamedBy } from '../printers/tables.ts';
import { frozenOf, stockOf } from './look-ups.ts';
import { menuConfig, modifierGroupRecords, productModifiers, rateMatrix } from './menu.ts';
import * as catalog from './tables.ts';

const namesById = (rows: { id: string; name: string }[]) =>
  Object.fromEntries(rows.map((row) => [row.id, row.name]));

/**
 * The picture travels inside the reply as a data URL, so showing it needs no further request.
 * Without a logo, or without its file, the result is an empty string.
 */
function logoOf(outlet: Outlet): string {
  const logo = publicFile(outlet.outletconfiglist.other?.outletLogo ?? '');
  return logo ? `data:${logo.type};base64,${logo.bytes.toString('base64')}` : '';
}

/**
 * Takes no outlet, so what is added here reaches every terminal. Users are cut down to id, name
 * and waiter id to keep their other fields out of the reply.
 */
function companyLists() {
  return {
    course: catalog.courses.all(),
    discount: catalog.discounts.all(),
    paymenttype: catalog.paymentTypes.all(),
    currency: catalog.currencies.all(),
    reason: catalog.reasons.all(),
    taxgroupdetail: catalog.taxGroups.all(),
    extracharge: catalog.extraCharges.all(),
    notificationtype: catalog.notificationTypes.all(),
    businesssource: catalog.businessSources.all(),
    happyhours: Object.fromEntries(catalog.seasons.all().map((season) => [season.seasonunkid, season])),
    category: namesById(catalog.categories.all()),
    subcategory: namesById(catalog.subcategories.all()),
    productsmodifier: productModifiers(),
    ratematrix: rateMatrix(),
    userlist: users
      .all()
      .map(({ userunkid, name, waiterunkid }) => ({ userno: userunkid, name, waiterunkid })),
    waiter: waiters.all(),
    cityleger: accounts.all({ kind: 'CITYLEDGER' }),
    no_charge_accounts: accounts.all({ kind: 'NOCHARGE' }),
    logrocket: company().logrocket,
  };
}

/** Asking for them is what puts a sign-in at an outlet and a terminal. */
export function frontData(call: Call): Required<Omit<FrontData, 'status' | 'message'>> {
  const { outlet, user, login } = call;
  const { outletunkid } = outlet;
  if (!worksAt(user, outlet) || isOn(outlet.isdisabled)) refuse("You don't work at this outlet.");
  const terminal = terminals.get(call.text('terminalunkid')) ?? refuse('This terminal is not known.');
  // A call without a sign-in still gets its data, but there is nothing to save.
  if (login) {
    // The time changes only on a move from one outlet to another. A first outlet, or the same one
    // again, keeps the old value.
    const movedAt = login.outlet && login.outlet !== outletunkid ? Date.now() : login.movedAt;
    logins.save({ ...login, outlet: outletunkid, terminal: terminal.terminalunkid, movedAt });
  }

  const isWeb = call.body['platform'] === 'web';
  // When the outlet doesn't count its stock the list is empty, and the modifiers below then get no
  // stock figure either.
  const stockitem = isOn(outlet.menuiteminventoryisactive) ? stockOf(outletunkid) : [];
  // Devices whose type isn't text are dropped from the mapping. The PDF templates come from the
  // devices of the outlet's `cloudserver_terminalunkid`, not from those of the terminal that asks,
  // and are looked up with an empty list if there is none.
  return {
    ...companyLists(),
    menuconfig: menuConfig(outlet.menuunkid),
    modifiers: modifierGroupRecords(new Map(stockitem.map((row) => [row.productunkid, row.product_stock]))),
    stockitem,
    freeze_item: frozenOf(outletunkid),
    floor: floors.all({ outletunkid }),
    notificationDetails: catalog.messageTemplates.all({ outletunkid }),
    terminalMapping: terminal.devicelist.flatMap(({ devicetype, ...device }) =>
      typeof devicetype === 'string' ? [{ devicetype, ...(isWeb ? forBrowser(device) : device) }] : [],
    ),
    printingtemplates: templatesNamedBy(terminal.devicelist),
    pdfprintingtemplates: templatesNamedBy(
      terminals.get(outlet.cloudserver_terminalunkid ?? '')?.devicelist ?? [],
    ),
    MenuItemLayout: outlet.MenuItemLayout,
    checkContactLessActive: Number(isOn(outlet.outletconfiglist.other?.activateguestorderingmode)),
    customcol: user.customcol,
    outletLogoInBase64: logoOf(outlet),
  };
}
