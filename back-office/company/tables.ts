import type { OrderColumnLayout, SupportRecorder } from '../../src/core/records/master-data.ts';
import type { MenuItemLayout } from '../../src/core/records/menu-records.ts';
import type {
  LoginResult,
  MultiMode,
  OutletRow,
  PrivilegeLists,
  RatePlanRules,
} from '../../src/core/records/session-records.ts';
import { dateTimeText } from '../core/clock.ts';
import { derived, table } from '../core/store.ts';

type UserFields =
  | 'name'
  | 'userunkid'
  | 'sysdefined'
  | 'language'
  | 'privilege'
  | 'operationbyshift'
  | 'multiMode'
  | 'front_office';

/** What every user's login result says about the company. */
export type CompanySettings = Omit<LoginResult, UserFields>;

export interface Company extends CompanySettings {
  id: string;
  /** Comma-separated kinds of the active hotel interfaces. */
  interface: string;
  /** "0": a new device stays locked until it is allowed. */
  allowNewDevices: string;
  logrocket: SupportRecorder;
  /** The answer to the update check, for devices with an earlier `version`. */
  update: {
    version: string;
    force: boolean;
    updateTitle: string;
    updateMessage: string;
    downloadLink: string;
  };
  /** Shown at the start of devices when `for` is "all". */
  alert: { for: string; title: string; content: string };
  helpLinks: Record<string, string>;
  appLinks: Record<string, Record<string, string>>;
}

export interface User {
  userunkid: string;
  username: string;
  name: string;
  /** What the demo shows this user for. */
  role: string;
  /** The recovery address. */
  email: string;
  /** "1" once the question for that address has been answered. */
  issaved: string;
  passwordHash: string;
  pinHash?: string;
  cardHash?: string;
  /** "1": the password must be changed at the next sign-in. */
  forcereset: string;
  /** "YES": the sign-in by PIN is switched off. */
  limitcross: string;
  /** "0": works in the inventory or the web back office only. */
  frontAccess: string;
  sysdefined: string;
  rights: PrivilegeLists;
  multiMode: MultiMode;
  operationbyshift: string;
  /** Hours. */
  maxshifttime?: number;
  language: string;
  outlets: string[];
  /** The terminals the user may choose from; all unless given. */
  terminals?: string[];
  waiterunkid: string;
  favouriteids: string;
  customcol: OrderColumnLayout[] | null;
}

export interface Outlet extends Omit<OutletRow, 'rateplanconfig'> {
  rateplanconfig: RatePlanRules;
  /** Read it through `workingDate`: it counts only where day close is in use. */
  workingdate: string;
  /** In front of the outlet's order numbers. */
  order_prefix: string;
  /** "1": also in front of those that a device gives. */
  useoutletprefix: string;
  MenuItemLayout: MenuItemLayout;
}

/** A secret handed out in place of a password. Only its digest is kept. */
export interface Pass {
  id: string;
  kind: 'pin' | 'card' | 'handover' | 'link' | 'reset';
  digest: string;
  user: string;
  /** Time in ms. */
  until?: number;
  /** Wrong PINs or cards. They count for the whole `series`, see `Login`. */
  wrong?: number;
  series?: string;
  handOver?: { module: string; outlet?: string; terminal?: string };
  snsusername?: string;
  /** The sign-in that it ends with. */
  login?: string;
}

export interface Notice {
  id: string;
  kind: 'announcement' | 'release' | 'user';
  /** As the application reads it. */
  content: Record<string, string | number>;
  /** Users who don't get it again. */
  dismissedBy: string[];
}

export interface AuditEntry {
  id: string;
  operation: string;
  description: string;
  time: string;
  user?: string;
  outlet?: string;
  foliounkid?: string;
  /** An upload or a report that came with it. */
  details?: unknown;
}

/** A mail, SMS or push that a real back office would send. */
export interface Message {
  id: string;
  /** "EMAIL", "SMS", "WHATSAPP", "PUSH" ... */
  channel: string;
  to: string;
  subject: string;
  text: string;
  time: string;
  link?: string;
  details?: unknown;
}

export const companies = table<Company, 'id'>('company', 'id');
export const users = table<User, 'userunkid'>('user', 'userunkid', ['username']);
export const outlets = table<Outlet, 'outletunkid'>('outlet', 'outletunkid');
export const passes = table<Pass, 'id'>('pass', 'id', ['digest', 'user']);
export const notices = table<Notice, 'id'>('notice', 'id', ['kind']);
export const audit = table<AuditEntry, 'id'>('audit', 'id', ['operation']);
export const outbox = table<Message, 'id'>('outbox', 'id');

/** The one company. Shared between callers: copy it before changing it. */
export const company = derived([companies], (): Readonly<Company> => companies.all()[0]);

export function sendMessage(message: Omit<Message, 'id' | 'time'>): void {
  outbox.add({ ...message, time: dateTimeText() });
}
