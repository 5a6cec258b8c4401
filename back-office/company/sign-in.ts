/*
 * Decides who is signed in, by password, PIN, card, link or hand-over, and builds the login result
 * that the device fetches next. Each way finds a user or none and ends in `accept`, which refuses
 * or opens the sign-in. `loginResult` then issues the passes that later sign-ins by PIN, card or
 * hand-over need. Passes from one sign-in by name share a series, which carries the count of wrong
 * codes.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { LoginReply, LoginResult } from '../../src/core/records/session-records.ts';
import { isOn } from '../../src/core/records/values.ts';
import { hasRight, secretMatches, signIn, type Login } from '../core/login.ts';
import type { Call } from '../core/paths.ts';
import { asText } from '../core/values.ts';
import { shiftData } from '../shifts/running-shift.ts';
import { encodedName, findPass, handedOverUser, issuePass } from './passes.ts';
import { company, passes, users, type User } from './tables.ts';

/**
 * The limit counts as reached at exactly 5, so the sixth try is the first whose code isn't
 * checked.
 */
const MAX_WRONG_PINS = 5;
const PRIVILEGE_PATH = 'authentication/getprivilege';
/** Answered, not thrown: a wrong PIN must stay counted. */
const REFUSED = { status: 'error', statusCode: 401, code: 401, message: 'Invalid credentials.' };

/**
 * The name is lowered before the search, so user names must be stored in lower case.
 */
export function userByPassword(username: string, password: string): User | undefined {
  const user = users.find({ username: username.toLowerCase() });
  return secretMatches(password, user?.passwordHash) ? user : undefined;
}

/**
 * `details` is spread last, so a restriction in it replaces the one for an expired password, and
 * `forcereset` is then reported as "0". Leave `onlyFor` out when there is none: an explicit
 * undefined would lift the password restriction.
 */
function accept(call: Call, user: User | undefined, details: Partial<Login> = {}): LoginReply {
  if (!user) return REFUSED;
  const forcereset = details.onlyFor ? '0' : user.forcereset;
  const acid = signIn({
    user: user.userunkid,
    device: asText(call.body['appdeviceunkid']),
    deviceName: asText(call.body['device_name']),
    platform: asText(call.body['platform']),
    onlyFor: isOn(forcereset) ? 'user/expiredpasswordChange' : undefined,
    ...details,
  });
  return {
    code: 200,
    acid,
    issaved: user.issaved,
    forcereset,
    user_name: user.username,
    userunkid: user.userunkid,
  };
}

/**
 * The device's token admits the PIN or card of any user. Past the limit it only leads to the news of that, until
 * somebody signs in by name: a right PIN in between doesn't set the count back.
 */
function signInByCode(call: Call, kind: 'pin' | 'card'): LoginReply {
  const pass = findPass(kind, call.text('token'));
  if (!pass) return REFUSED;
  const { series } = pass;
  // A series spans several passes, so their counts are added up: 2 on one and 3 on another reach
  // the limit.
  const wrong = passes.all({ series }).reduce((sum, one) => sum + (one.wrong ?? 0), 0);
  if (wrong >= MAX_WRONG_PINS) return accept(call, users.get(pass.user), { onlyFor: PRIVILEGE_PATH });
  const user = users
    .all()
    .find((u) => secretMatches(call.text('pin').trim(), kind === 'pin' ? u.pinHash : u.cardHash));
  if (!user) passes.save({ ...pass, wrong: (pass.wrong ?? 0) + 1 });
  const isSwitchedOff = kind === 'pin' && user?.limitcross === 'YES';
  return accept(call, user, { series, ...(isSwitchedOff && { onlyFor: PRIVILEGE_PATH }) });
}

function signInByLink(call: Call): LoginReply {
  const pass = findPass('link', call.text('key'));
  if (!pass) return REFUSED;
  // Removed before anything else is done with it, so a link is spent even if its user no longer
  // exists.
  passes.remove(pass.id);
  const { handOver, snsusername, login: openedBy } = pass;
  return accept(call, users.get(pass.user), { handOver, snsusername, openedBy });
}

/**
 * The order matters: a key outranks `authtype`, and whatever is neither PIN nor card counts as a
 * password sign-in. Only that one checks the company code.
 */
export function login(call: Call): LoginReply {
  if (call.text('key')) return signInByLink(call);
  if (call.text('authtype') === 'PIN') return signInByCode(call, 'pin');
  if (call.text('authtype') === 'SWIPECARD') return signInByCode(call, 'card');
  if (call.text('hotelcode') !== company().companycode) return REFUSED;
  return accept(call, userByPassword(call.text('username'), call.text('password')));
}

export function switchToFront(call: Call): LoginReply {
  return accept(call, handedOverUser(call.text('usName'), call.text('usPass')));
}

/**
 * A restricted sign-in gets just the failure, without settings or passes.
 */
export function loginResult({ user, login }: Call): Partial<LoginResult> {
  if (login?.onlyFor) return { front_office: { result: 'FRONT_LOGIN_FAILED' }, limitcross: 'YES' };
  const settings = company();
  // Counts only for users without front access: they need the privilege too, while front users get
  // the company's setting as it is.
  const inventory = isOn(settings.is_inventory_enabled) && hasRight(user, Privilege.inventory);
  const front = isOn(user.frontAccess);
  // A sign-in by name has no series and starts one with its own id; one by PIN or card carries its
  // series on. So only the former begins a new count.
  const series = login?.series ?? login?.id;
  return {
    ...settings,
    name: user.name,
    userunkid: user.userunkid,
    sysdefined: user.sysdefined,
    language: user.language,
    privilege: JSON.stringify(user.rights),
    multiMode: JSON.stringify(user.multiMode),
    operationbyshift: user.operationbyshift,
    shiftdata: shiftData(user),
    front_office: {
      result: front ? 'FRONT_LOGIN_SUCCESS' : 'FRONT_LOGIN_FAILED',
      favouriteids: user.favouriteids,
    },
    is_inventory_enabled: Number(front ? isOn(settings.is_inventory_enabled) : inventory),
    limitcross: '',
    encUsn: encodedName(user),
    encPass: issuePass('handover', user, { login: login?.id }),
    token: issuePass('pin', user, { series }),
    swipeToken: isOn(settings.enableSwipeCard) ? issuePass('card', user, { series }) : '',
    snsusername: login?.snsusername ?? '',
    login_src: login?.handOver ? 'R4' : '',
    login_with: login?.handOver ?? { module: '' },
  } satisfies LoginResult;
}
