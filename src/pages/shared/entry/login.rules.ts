/*
 * Decides from replies and flags alone what a login may do next. linkLogin turns the id of a link
 * into a request before anything is sent; the other login rules judge what came back, in the order
 * in which LoginFlow asks them: accepted, terms, access, recovery address, shift. They call no
 * service and change none of their arguments, so they can be tried with plain objects.
 */
import { Privilege } from '../../../core/privileges.ts';
import type { LoginReply, LoginResult, ShiftData } from '../../../core/records/session-records.ts';
import { isEmpty, isNonZero, isOn } from '../../../core/records/values.ts';
import type { LoginRequest } from '../../../services/session/session-requests.ts';

export type LoginMode = 'NORMAL' | 'PIN' | 'SWIPECARD';

export const PIN_LENGTH = 4;
export const MAX_WRONG_PINS = 3;

const SUPPORT_PREFIX = 'ZQ2';
const SINGLE_SIGN_ON_PREFIX = 'B';

export function isAccepted(reply: LoginReply): boolean {
  return reply.code === 200 && reply.status === 'success';
}

/** "C" clears, "-" takes the last digit back. */
export function pinAfterKey(pin: string, key: string): string {
  if (key === 'C') return '';
  // "123" and "4" give "1234"; a further digit is cut off again. "-" on an empty PIN leaves it
  // empty.
  return key === '-' ? pin.slice(0, -1) : (pin + key).slice(0, PIN_LENGTH);
}

export interface LinkLogin {
  request: LoginRequest;
  /** False for a hand-over from the web back office. */
  singleSignOn: boolean;
  /**
   * Set only for a link with the support prefix.
   */
  supportUser?: string;
}

/** What the id of a sign-in link asks for; undefined when it can't be read. */
export function linkLogin(id: string): LinkLogin | undefined {
  const common = { mode: '1', snsusername: '' };
  if (id.startsWith(SUPPORT_PREFIX)) {
    const key = id.slice(SUPPORT_PREFIX.length);
    // "sue/77/secret" gives the user "sue" and the code "77"; the rest travels inside the key.
    // Text that can't be decoded leaves an empty list, and so no user.
    const [supportUser, hotelcode] = fromBase64(key)?.split('/') ?? [];
    if (supportUser === undefined) return undefined;
    const request: LoginRequest = { ...common, key, hotelcode, authtype: '', freshLogin: 0, snslogin: true };
    return { request, singleSignOn: true, supportUser };
  }
  // A key with the prefix is taken as it stands, any other is decoded first. The prefix is tested
  // again below, because the decoded key may begin with it too.
  const key = id.startsWith(SINGLE_SIGN_ON_PREFIX) ? id : fromBase64(id);
  if (!key) return undefined;
  return {
    request: { ...common, key, authtype: 'SECRETKEY', snslogin: false },
    singleSignOn: key.startsWith(SINGLE_SIGN_ON_PREFIX),
  };
}

/**
 * atob throws on text that isn't base64; undefined lets linkLogin treat that as an unreadable
 * link.
 */
function fromBase64(text: string): string | undefined {
  try {
    return atob(text);
  } catch {
    return undefined;
  }
}

type Terms = Pick<LoginResult, 'isagreetermscondition' | 'NonOEM'>;

/** A flag that is there but empty counts as "not accepted" only for a hand-over. */
export function needsTerms({ isagreetermscondition: agreed, NonOEM }: Terms, handOver: boolean): boolean {
  // Number() makes 0 of null and of an empty text, so isEmpty has to tell them from a real 0. A
  // missing flag becomes NaN and never asks.
  return isOn(NonOEM) && Number(agreed) === 0 && (handOver || !isEmpty(agreed));
}

export type Access = 'granted' | 'noShift' | 'pinDisabled' | 'backOfficeOnly';

/**
 * The order decides: a successful front office login is settled before limitcross and the
 * inventory flag are looked at.
 */
export function accessOf(login: Partial<LoginResult>, privileges: string[]): Access {
  if (login.front_office?.result === 'FRONT_LOGIN_SUCCESS') {
    // Only a list that is there and empty needs a shift. Without a shift record the length is
    // undefined, not 0, and access is granted.
    const needsShift = isOn(login.operationbyshift) && login.shiftdata?.shiftdetails?.length === 0;
    return needsShift && !privileges.includes(Privilege.startOwnShift) ? 'noShift' : 'granted';
  }
  if (login.limitcross === 'YES') return 'pinDisabled';
  return isOn(login.is_inventory_enabled) ? 'granted' : 'backOfficeOnly';
}

export function lacksRecoveryEmail({ issaved }: Pick<LoginResult, 'issaved'>): boolean {
  return !isEmpty(issaved) && !isNonZero(issaved);
}

/** The shift record with what the user may see and do. */
export function shiftOf(shift: ShiftData | undefined, privileges: string[]): ShiftData {
  // A missing record and an empty list both count as no running shift.
  const running = !!shift?.shiftdetails?.length;
  return {
    ...shift,
    isNewShift: !running,
    viewShiftBal: privileges.includes(Privilege.viewShiftBalance),
    canPrintShiftReports: privileges.includes(Privilege.printShiftReports),
  };
}
