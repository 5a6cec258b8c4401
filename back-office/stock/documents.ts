import type { Numeric } from '../../src/core/records/values.ts';
import { toDecimals } from '../../src/order/engine/amounts.ts';
import type { DocumentLine } from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf, priceText } from '../../src/services/inventory/engine/values.ts';
import { accounts } from '../accounts/tables.ts';
import { reasons } from '../catalog/tables.ts';
import { outlets, type Outlet, type User } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { hasRight } from '../core/login.ts';
import type { Call } from '../core/paths.ts';
import { refuse } from '../core/refusal.ts';
import { nextId } from '../core/store.ts';
import { asText, isFields, type Fields } from '../core/values.ts';
import { currencyDigits } from '../orders/master.ts';
import { nextNumber } from '../orders/tables.ts';
import type { Sheet } from '../reports/sheet.ts';
import { book, type Movement } from './ledger.ts';
import { catalog, documents, items, type DocumentFacts, type StoredDocument } from './tables.ts';

/** All that sets one kind of document apart. */
export interface DocumentKind<Body> {
  /** By `InventoryFolioType`: what it is called, how its numbers begin, and the privilege that voids it. */
  types: Record<string, { title: string; prefix: string; voidRight: string }>;
  /** The members of the body that hold the header and the lines. A list may lie deeper: "order.extracharge". */
  header: string;
  lists: string[];
  /** The header's fields for id and number, and the lines' field for their id. */
  fields: { id: string; number: string; line: string };
  facts(body: Body): DocumentFacts;
  /** What a new one may be saved as; the first is taken when it says anything else. */
  starts: string[];
  /** For each status, those that a save or a status change may make of it. Name itself where it can be edited. */
  steps: Record<string, string[]>;
  /** The privilege that a step takes, if any. `from` is empty for a new document. */
  right?(from: string, to: string, outlet: Outlet): string | undefined;
  /** What the live document does to the stock in its present status. */
  moves?(document: StoredDocument<Body>, isNew: boolean): Movement[];
  /** Follows a save, for what it does to other documents. A refusal takes the save back. */
  saved?(document: StoredDocument<Body>, isNew: boolean): void;
  /** Follows a void in the same way. */
  voided?(document: StoredDocument<Body>): void;
  /** The printed page, beyond title, number, date, status and parties. */
  sheet(document: StoredDocument<Body>): Partial<Pick<Sheet, 'heading' | 'totals'>> & Pick<Sheet, 'lines'>;
}

type By = Pick<Call, 'user' | 'outlet'>;

const CHANGED = 'This document was changed on another terminal.';
const kinds = new Map<string, DocumentKind<never>>();

export function defineKind<Body>(kind: DocumentKind<Body>): DocumentKind<Body> {
  for (const type of Object.keys(kind.types)) kinds.set(type, kind);
  return kind;
}

export function kindOf<Body>(type: string): DocumentKind<Body> {
  return kinds.get(type) ?? refuse('This kind of document is not known.');
}

export const money = (amount: Numeric): string => toDecimals(numberOf(amount), currencyDigits());

/** A gram's price has more decimals than the currency. */
export const unitPrice = (price: Numeric): string => priceText(price, currencyDigits());
export const supplierName = (id: string | undefined): string => accounts.get(id)?.business_name ?? '';
export const outletName = (id: string | undefined): string => outlets.get(id)?.outlet_name ?? '';

/** An argument that names ids with commas. */
export const idsIn = (call: Call, name: string): string[] => call.text(name).split(',').filter(Boolean);

/** What a line gets on its way out: its unit's name, its decimals, and whether its item is still in use. */
export function lineFacts(item: string, unit: string): Pick<DocumentLine, 'unit_name' | 'dad' | 'isactive'> {
  const isRetired = items.get(item)?.retired !== 0;
  return { unit_name: catalog().unit(item, unit)?.unit_name ?? '', dad: 2, isactive: isRetired ? '0' : '1' };
}

export function documentOf<Body>(id: string, types: readonly string[]): StoredDocument<Body> {
  const document = documents.get(id);
  if (!document || !types.includes(document.type)) refuse('This document is not known.');
  return document as StoredDocument<Body>;
}

/** The documents of the asked day, newest first: the voided ones under `showvoid`, else the live ones. */
export function listDocuments<Body>(
  call: Call,
  types: readonly string[],
  where: Partial<Record<'outlet' | 'other_outlet' | 'supplier', string>>,
): StoredDocument<Body>[] {
  const named = Object.fromEntries(Object.entries(where).filter(([, id]) => Number(id)));
  const day = documents.all({
    day: call.text('filterdateYMD'),
    isvoid: Number(call.text('showvoid')),
    ...named,
  });
  return day.filter(({ type }) => types.includes(type)).reverse() as StoredDocument<Body>[];
}

function memberAt(body: unknown, path: string): unknown {
  return path.split('.').reduce((value, name) => (isFields(value) ? value[name] : undefined), body);
}

function requireRight(user: User, right: string | undefined): void {
  if (right && !hasRight(user, right)) refuse("You don't have permission to do this.", { statusCode: 403 });
}

function requireStep<Body>(kind: DocumentKind<Body>, from: string, to: string, by?: By): void {
  if (from && !kind.steps[from]?.includes(to)) refuse(CHANGED);
  if (by) requireRight(by.user, kind.right?.(from, to, by.outlet));
}

/** The only writer of documents, and through `book` of the stock. */
function store<Body>(
  kind: DocumentKind<Body>,
  document: StoredDocument<Body>,
  isNew = false,
): StoredDocument<Body> {
  const { id, number, status, isvoid } = document;
  const stamp = { [kind.fields.id]: id, [kind.fields.number]: number, status, isvoid: String(isvoid) };
  Object.assign(memberAt(document.body, kind.header) as Fields, stamp);
  documents.save(document);
  book(document, isvoid ? [] : (kind.moves?.(document, isNew) ?? []));
  return document;
}

/** Stores a body as it was sent: a new document when its header has no id, else in the place of the old one. */
export function saveDocument<Body>(kind: DocumentKind<Body>, sent: unknown, by: By): StoredDocument<Body> {
  const header = memberAt(sent, kind.header);
  const lists = kind.lists.map((path) => memberAt(sent, path));
  const isLines = (list: unknown): list is Fields[] => Array.isArray(list) && list.every(isFields);
  if (!isFields(header) || !lists.every(isLines)) refuse('This is no document.');
  if (!lists.flat().some(isLive)) refuse('A document needs at least one line.');

  const id = asText(header[kind.fields.id]);
  const old = id ? documentOf<Body>(id, Object.keys(kind.types)) : undefined;
  const asked = asText(header['status']);
  const status = old ? asked || old.status : kind.starts.includes(asked) ? asked : kind.starts[0];
  requireStep(kind, old?.status ?? '', status, by);

  for (const list of lists) {
    const kept = list.filter((line) => line[kind.fields.line] || isLive(line));
    list.splice(0, list.length, ...kept);
    for (const line of kept) {
      line[kind.fields.line] ||= nextId();
      line['updated'] = 0;
      delete line['isNew'];
    }
  }
  header['updated'] = 0;

  const body = sent as Body;
  const facts = kind.facts(body);
  const { prefix } = kind.types[facts.type] ?? refuse('This kind of document is not known.');
  const outlet = by.outlet.outletunkid;
  const born = old ?? {
    id: nextId(),
    number: `${prefix}-${String(nextNumber(outlet, `document ${prefix}`)).padStart(4, '0')}`,
    outlet,
    user: by.user.userunkid,
  };
  const document = store(kind, { ...born, ...facts, status, isvoid: 0, body }, !old);
  kind.saved?.(document, !old);
  return document;
}

/** Without `by` it follows from another document, and takes no right. */
export function setStatus<Body>(document: StoredDocument<Body>, status: string, by?: By): void {
  const kind = kindOf<Body>(document.type);
  requireStep(kind, document.status, status, by);
  store(kind, { ...document, status });
}

/** Voids those that the argument `idName` names, for the call's `voidreasonunkid`, and takes their stock back. */
export function voidDocuments(
  call: Pick<Call, 'user' | 'text'>,
  idName: string,
  types: readonly string[],
): void {
  const reason = reasons.get(call.text('voidreasonunkid')) ?? refuse('A void needs a reason.');
  for (const id of call.text(idName).split(',')) {
    const document = documentOf(id, types);
    const kind = kindOf(document.type);
    requireRight(call.user, kind.types[document.type].voidRight);
    const voided = { reason: reason.reason_name, user: call.user.userunkid, time: dateTimeText() };
    if (document.isvoid) continue;
    store(kind, { ...document, status: 'VOIDED', isvoid: 1, voided });
    kind.voided?.(document);
  }
}

export function sheetOf(document: StoredDocument): Sheet {
  const kind = kindOf(document.type);
  const { heading, lines, totals = {} } = kind.sheet(document);
  return {
    title: kind.types[document.type].title,
    heading: {
      Number: document.number,
      Date: `${document.day} ${document.time.slice(0, 5)}`,
      Status: document.status,
      Outlet: outletName(document.outlet),
      To: outletName(document.other_outlet),
      Vendor: supplierName(document.supplier),
      ...heading,
    },
    lines,
    totals,
  };
}
