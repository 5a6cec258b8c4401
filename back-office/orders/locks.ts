import { now } from '../core/clock.ts';
import { isSignedIn, type Login } from '../core/login.ts';
import { locks, type Lock } from './tables.ts';

export const ORDER_LOCK = 'order';
const LOCK_MS = 30 * 60_000;

/** A lock ends with its sign-in, and after half an hour. */
const holds = (lock: Lock) => now().getTime() - lock.takenAt < LOCK_MS && isSignedIn(lock.login);

export const heldLocks = (kind: string): Lock[] => locks.all({ kind }).filter(holds);

export function isLockedByOther(kind: string, record: string, login: Login | undefined): boolean {
  const lock = locks.find({ record, kind });
  return !!lock && lock.login !== login?.id && holds(lock);
}

/** Also from somebody else: the terminal has asked its user whether to unlock. */
export function takeLock(kind: string, record: string, login: Login): void {
  freeLock(kind, record);
  locks.add({ kind, record, login: login.id, takenAt: now().getTime() });
}

export function freeLock(kind: string, record: string): void {
  const lock = locks.find({ record, kind });
  if (lock) locks.remove(lock.id);
}
