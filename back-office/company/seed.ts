/*
 * Fills the tables of the company, its outlets, its users and its notices from the `company`
 * section of a seed. The section holds only partial records, so the constants here supply the
 * defaults that go to `source.load` beside them. Nested outlet settings are completed by
 * `fullConfig` before loading. Outlets go in before users, because their ids become the users'
 * default outlets. Passwords, PINs and card numbers stand in the seed as plain text and are hashed
 * on the way.
 */
import type { OutletConfig } from '../../src/core/records/session-records.ts';
import { dateText } from '../core/clock.ts';
import { hashSecret } from '../core/login.ts';
import type { Seed } from '../core/seed.ts';
import {
  companies,
  notices,
  outlets,
  users,
  type Company,
  type Notice,
  type Outlet,
  type User,
} from './tables.ts';

/**
 * The secrets and code lists are written in short form here. `seed` takes them off each record and
 * stores hashes and expanded lists instead, so they don't belong in `User`.
 */
interface SeedUser extends Partial<User> {
  username: string;
  pin: string;
  card?: string;
  /** Codes and ranges: "72 75-78". */
  privileges: string;
  /** The same for the order summary's columns and tabs. */
  orderList?: string;
}

/**
 * Without `users` or `outlets` the mapping in `seed` would throw, so an empty list must be given;
 * `notices` may be left out.
 */
export interface CompanySection {
  company: Partial<Company>;
  /** Of all users. */
  password: string;
  users: SeedUser[];
  outlets: Partial<Outlet>[];
  notices?: Notice[];
}

/**
 * Flags are partly numbers and partly text, as the `Company` type demands. With `enableSwipeCard`
 * at "0" the login result carries an empty card token, and the time zone is that of the computer
 * that loads this module.
 */
const COMPANY: Partial<Company> = {
  NonOEM: 1,
  oemproductname: 'Veltra',
  logowithtext: '',
  isagreetermscondition: 1,
  cur_sign: '$',
  cur_signplacement: '1',
  cur_digitsafterdecimal: '2',
  currencycode: 'USD',
  currency_ncode: '840',
  RoundOffType: '',
  DisDateFormat: 'd/m/Y',
  DisTimeFormat: 'H:i:s',
  DisTimeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  decimalSymbol: '.',
  digitGroupingSymbol: ',',
  financialDate: '1',
  financialMonth: '1',
  showitemname: 'DEFAULT',
  guestregCaption: 'Tax number',
  printdelay: '1000',
  syncDuration: '4',
  is_inventory_enabled: 0,
  isPosToPms: 'NO',
  sendPostingTaxBifurcation: 'NO',
  restrictDayClose: 'NO',
  zqp_print_through: '',
  eInvoiceEnabled: 0,
  FiscalQREnabled: 0,
  IsEinvoicePortal: 0,
  allow_custom_receipt: 0,
  peripheralenable: '0',
  outletwiseperipheralenable: '0',
  enableSwipeCard: '0',
  StopPing: 0,
  interface: '',
  allowNewDevices: '1',
  logrocket: { islogrocketon: 0, appid: '' },
  update: {
    version: '0',
    force: false,
    updateTitle: 'Update',
    updateMessage: 'A new version is ready.',
    downloadLink: '',
  },
  alert: { for: 'none', title: '', content: '' },
  helpLinks: {},
  appLinks: {},
};

/**
 * An ordinary user: "1" in `frontAccess` admits to the front, "0" in `forcereset` asks for no new
 * password, and an empty `limitcross` leaves the sign-in by PIN on.
 */
const USER: Partial<User> = {
  role: '',
  issaved: '1',
  forcereset: '0',
  limitcross: '',
  frontAccess: '1',
  sysdefined: '0',
  multiMode: { op: '2', st: '0' },
  operationbyshift: '0',
  language: '0',
  waiterunkid: '',
  favouriteids: '',
  customcol: null,
};

/**
 * The working date is missing on purpose: `seed` adds it, so that it is read from the clock at
 * seeding and not when the module loads.
 */
const OUTLET: Partial<Outlet> = {
  outlettype: 'OUTLET',
  isdisabled: '0',
  mapped_terminals: '',
  menuunkid: '',
  manageordno: '0',
  centralizedorderno: '0',
  order_prefix: '',
  useoutletprefix: '0',
  morvel_ref_id: '',
  cloudserver_terminalunkid: '',
  outlet_peripheral_enable: '0',
  menuiteminventoryisactive: '0',
  MenuItemLayout: 'withBottomBorderColor',
  rateplanconfig: {},
  regno1: '',
  regno2: '',
  regno3: '',
};

/**
 * Each word yields two settings, both "0": `city` gives `city` and `mandatorycity`.
 */
const GUEST_FIELDS =
  'waiter guestname emailinfo phoneinfo mobile gstin_number zipcode city address remark businesssource referenceno partytype paxwise';
/**
 * On by default, since these values serve the order types that a seed does name; `block` turns the
 * others off.
 */
const ORDER_TYPE = {
  ...Object.fromEntries(
    GUEST_FIELDS.split(' ')
      .flatMap((field) => [field, `mandatory${field}`])
      .map((name) => [name, '0']),
  ),
  isactivated: '1',
  guestinfoonsettlement: '0',
  extrachargeunkid: '',
  paymenttype: '4',
  paymentmethod: '',
};

/** A seed names only what differs; an order type that it leaves out is off. */
function fullConfig(config: OutletConfig = {}): OutletConfig {
  // The seed's own values come last and win. An empty record is enough to switch a type on:
  // `dinein: {}` keeps `isactivated` at "1", while a missing `dinein` gets "0".
  const block = (own: object | undefined) => ({ ...ORDER_TYPE, ...(own ?? { isactivated: '0' }) });
  // In each block the extra defaults stand before the spread, or they would overwrite what the
  // seed says.
  return {
    general: {
      activatedayclose: '0',
      workingtrandate: '0',
      notifydayclose: '0',
      notifyafterhours: '',
      ...config.general,
    },
    dinein: { paxlist: '0', courselist: '0', ...block(config.dinein) },
    takeaway: block(config.takeaway),
    roomservice: { paymenttypeunkid: '', ...block(config.roomservice) },
    delivery: { notifyforundoaction: '0', ...block(config.delivery) },
    nocharge: { isitempricezero: '0', ...block(config.nocharge) },
    printing: { ...config.printing },
    other: {
      activateguestorderingmode: '0',
      orderconfirmusingterminal: '0',
      askreasoncancelorder: '0',
      exclude_voided_by_splitormerge: '0',
      shownetamt: '0',
      third_party_loyalty_name: '',
      outletLogo: '',
      ...config.other,
    },
  };
}

/**
 * Expands "72 75-78" to "72", "75", "76", "77", "78", both ends included. A single code is its own
 * end. Empty text would give "0" and not an empty list, so `seed` calls this for `orderList` only
 * when there is one.
 */
function codes(ranges: string): string[] {
  return ranges.split(' ').flatMap((range) => {
    const [first, last = first] = range.split('-').map(Number);
    return Array.from({ length: last - first + 1 }, (_, index) => String(first + index));
  });
}

export function seed(source: Seed): void {
  const section = source.section<CompanySection>('company');
  if (!section) throw new Error('The seed has no company.');
  source.load(companies, [section.company], COMPANY);
  const outletIds = source
    .load(
      outlets,
      section.outlets.map((outlet) => ({ ...outlet, outletconfiglist: fullConfig(outlet.outletconfiglist) })),
      { ...OUTLET, workingdate: dateText() },
    )
    .map((outlet) => outlet.outletunkid);
  // Destructuring keeps the plain PIN and card out of `user`, and so out of the table. A user
  // without a card gets no card hash.
  const staff = section.users.map(({ pin, card, privileges, orderList, ...user }) => ({
    ...user,
    passwordHash: hashSecret(section.password),
    pinHash: hashSecret(pin),
    cardHash: card && hashSecret(card),
    rights: { privileges: codes(privileges), report: [], order: orderList ? codes(orderList) : [] },
  }));
  source.load(users, staff, { ...USER, email: '', outlets: outletIds });
  source.load(notices, section.notices, { dismissedBy: [] });
}
