/*
 * Lets a terminal list, add, edit and deactivate guests, and names the countries for its form.
 * Calls that change a guest's details go through `typed`, which reads the form, and `isTaken`,
 * which keeps mobile numbers unique. Guests are stored under `contractunkid` but travel as
 * `guestunkid`; `asSent` and `named` translate between the two.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { type Guest, guests } from './tables.ts';

// prettier-ignore
const FIELDS = [
  'saluation', 'address', 'city', 'state', 'zipcode', 'country', 'mobile', 'phone', 'email', 'fax', 'birthdate', 'anniversary',
] as const;
const COUNTRY_CODES =
  'AE AR AT AU BD BE BR CA CH CL CN CO DE DK EG ES FI FR GB GH GR ID IE IN IT JP KE KR LK MA MX MY NG NL NO NP NZ PH PK PL PT QA SA SE SG TH TR TZ US VN ZA';
const right = Privilege.guestDatabase;

/**
 * An empty text is contained in every field and so matches every guest; callers that don't want
 * this must check first.
 */
export function matches({ name, mobile, phone, email }: Guest, text: string): boolean {
  const wanted = text.trim().toLowerCase();
  return [name, mobile, phone, email].some((field) => field.toLowerCase().includes(wanted));
}

function list(call: Call): object {
  const rows = guests
    .all(call.text('addinactive') === 'true' ? {} : { isactive: '1' })
    .filter((guest) => matches(guest, call.text('searchtext')))
    .sort((a, b) => a.name.localeCompare(b.name));
  const first = Math.max(Number(call.text('pageno')) - 1, 0) || 0;
  // A page size that is missing, zero or not a number falls back to the number of rows, which sets
  // no limit.
  const page = rows.slice(first, first + (Number(call.text('pagesize')) || rows.length));
  // `cnt` counts all matches, not just those on this page.
  return { cnt: rows.length, data: page.map(asSent) };
}

const asSent = ({ contractunkid, ...guest }: Guest) => ({ ...guest, guestunkid: contractunkid });
const named = (call: Call) => guests.get(call.text('guestunkid')) ?? refuse('This guest is not known.');

/**
 * Reads the whole form, so an edit overwrites every one of these fields, not only the changed
 * ones. Key and `isactive` are absent from the result.
 */
function typed(call: Call): Omit<Guest, 'contractunkid' | 'isactive'> {
  const fields = Object.fromEntries(FIELDS.map((field) => [field, call.text(field)]));
  const name = call.text('name').trim() || refuse('A guest needs a name.');
  return { ...(fields as Record<(typeof FIELDS)[number], string>), name, gstin_number: call.text('gstin') };
}

/** Guests are told apart by their mobile number. */
const isTaken = (mobile: string, own?: Guest) =>
  !!mobile && guests.all({ mobile }).some(({ contractunkid }) => contractunkid !== own?.contractunkid);

function add(call: Call): object {
  const guest = typed(call);
  // A duplicate is an ordinary answer here, whereas `edit` refuses the call.
  if (isTaken(guest.mobile)) return { result: 'Duplicate' };
  return { result: 'Success', guestunkid: guests.add({ ...guest, isactive: '1' }).contractunkid };
}

function edit(call: Call): void {
  // The typed fields come second to win over the stored ones, while key and `isactive` survive
  // from the stored guest.
  const guest = { ...named(call), ...typed(call) };
  // The guest is passed along so that keeping one's own number isn't taken for a clash.
  if (isTaken(guest.mobile, guest)) refuse('Another guest has this mobile number.');
  guests.save(guest);
}

function countries(): object[] {
  const names = new Intl.DisplayNames('en', { type: 'region' });
  // Sorting follows the naming, as codes order differently: AE comes first, but United Arab
  // Emirates belongs near the end.
  const sorted = COUNTRY_CODES.split(' ')
    .map((code) => names.of(code))
    .sort();
  return sorted.map((country_name) => ({ country_name }));
}

paths({
  'customerlookup/list': { right, run: list },
  'customerlookup/getguestdetail': { run: (c) => asSent(named(c)) },
  'customerlookup/add': { once: true, run: add },
  'customerlookup/edit': { run: edit },
  'customerlookup/changests': {
    right,
    // Any status but '1' deactivates the guest; the row itself stays.
    run: (c) => void guests.save({ ...named(c), isactive: c.text('status') === '1' ? '1' : '0' }),
  },
  'customerlookup/countrylist': { ok: 'Success', run: () => ({ data: countries() }) },
});
