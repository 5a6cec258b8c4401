import { now } from '../core/clock.ts';
import { digest, hashSecret, isSignedIn, newSecret } from '../core/login.ts';
import { refuse } from '../core/refusal.ts';
import { passes, users, type Pass, type User } from './tables.ts';

type Details = Pick<Pass, 'handOver' | 'snsusername' | 'login' | 'series'> & {
  minutes?: number;
  secret?: string;
};

/** Gives the secret, which can't be read again. */
export function issuePass(
  kind: Pass['kind'],
  user: User,
  { minutes, secret = newSecret(), ...details }: Details = {},
): string {
  const until = minutes && now().getTime() + minutes * 60_000;
  passes.add({ kind, digest: digest(secret), user: user.userunkid, until, ...details });
  return secret;
}

export function findPass(kind: Pass['kind'], secret: string): Pass | undefined {
  const pass = passes.find({ digest: digest(secret), kind });
  if (pass?.login && !isSignedIn(pass.login)) return undefined;
  return pass && (pass.until ?? Infinity) > now().getTime() ? pass : undefined;
}

/** Whatever stood in for the old password ends with it. */
export function setPassword(user: User, password: string): void {
  const rule = 'Password must be from 8 to 16 characters.';
  if (password.length < 8 || password.length > 16) refuse(rule, { msg: rule });
  users.save({ ...user, passwordHash: hashSecret(password), forcereset: '0' });
  for (const pass of passes.all({ user: user.userunkid })) {
    if (pass.kind !== 'pin' && pass.kind !== 'card') passes.remove(pass.id);
  }
}

export const encodedName = (user: User): string => Buffer.from(user.username).toString('base64url');

/** The user behind the opaque name and password that travel to and from the web back office. */
export function handedOverUser(name: string, password: string): User | undefined {
  const user = users.get(findPass('handover', password)?.user);
  return user && encodedName(user) === name ? user : undefined;
}
