import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { users, type User } from '../company/tables.ts';
import { dateTimeText, now } from './clock.ts';
import { table } from './store.ts';

/** One sign-in of a user on a device. */
export interface Login {
  id: string;
  /** Digest of the token. */
  token: string;
  user: string;
  /** Known once the terminal has asked for its front data. */
  outlet?: string;
  terminal?: string;
  device: string;
  deviceName: string;
  platform: string;
  signedInAt: string;
  /** The sign-in by name, on the same device, that let this one in by PIN or card. */
  series?: string;
  /** The device has signed out, which ends the token. */
  left?: boolean;
  /** When it last asked for the front data of another outlet, in ms. */
  movedAt?: number;
  /** The one path that the token is good for, as with an expired password. */
  onlyFor?: string;
  /** What the web back office handed the user over for. */
  handOver?: { module: string; outlet?: string; terminal?: string };
  /** The sign-in at the till that opened this one, and ends it. */
  openedBy?: string;
  snsusername?: string;
  /** Operations that a manager has allowed, each with the time in ms until which that holds. */
  approvals?: Record<string, number>;
}

export const logins = table<Login, 'id'>('login', 'id', ['token', 'user']);

const APPROVAL_MS = 30 * 60_000;

export const newSecret = (): string => randomBytes(24).toString('base64url');

/** For long random secrets, which need neither salt nor slowness. */
export const digest = (secret: string): string => createHash('sha256').update(secret).digest('hex');

/** Passwords, PINs and cards. Salted, but quick: the demo's passwords are printed at every start. */
export function hashSecret(secret: string, salt = randomBytes(8).toString('hex')): string {
  return `${salt}:${digest(salt + secret)}`;
}

export function secretMatches(secret: string, hash: string | undefined): boolean {
  if (!secret || !hash) return false;
  const [expected, given] = [Buffer.from(hash), Buffer.from(hashSecret(secret, hash.split(':')[0]))];
  return expected.length === given.length && timingSafeEqual(expected, given);
}

/** Starts a sign-in and gives its token. */
export function signIn(login: Omit<Login, 'id' | 'token' | 'signedInAt'>): string {
  const token = newSecret();
  logins.add({ ...login, token: digest(token), signedInAt: dateTimeText() });
  return token;
}

export function loginOfToken(token: string): Login | undefined {
  const login = logins.find({ token: digest(token) });
  return login && isSignedIn(login.id) && users.get(login.user) ? login : undefined;
}

/** What a sign-in holds, such as a lock, counts only while this is true. */
export function isSignedIn(loginId: string): boolean {
  const login = logins.get(loginId);
  return login !== undefined && !login.left && (!login.openedBy || isSignedIn(login.openedBy));
}

/** One of the codes is enough; a system-defined user has them all. */
export function hasRight(user: User, codes: string | readonly string[]): boolean {
  return user.sysdefined === '1' || [codes].flat().some((code) => user.rights.privileges.includes(code));
}

export function approve(login: Login, operation: string): void {
  logins.save({ ...login, approvals: { ...login.approvals, [operation]: now().getTime() + APPROVAL_MS } });
}

export function isApproved(login: Login | undefined, operation: string): boolean {
  return (login?.approvals?.[operation] ?? 0) > now().getTime();
}
