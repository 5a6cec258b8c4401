import { escapeHtml } from '../../core/html.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import type { OutletUser } from '../sockets/socket-messages.ts';
import type { SignedInUser } from './day-close-records.ts';

export const loginSource = ({ login_from }: SignedInUser): string =>
  login_from === 'IONBROWSER' ? 'Browser' : login_from;

/**
 * A terminal may be announced as a browser, if it registered only after that. Where nothing marks its entry, one of
 * the user `me` is taken for it: a second tab still counts.
 */
export function browserUsers(users: (OutletUser & Partial<SignedInUser>)[], me: Id | null): SignedInUser[] {
  const own = users.find(({ isSelf }) => isSelf) ?? users.find(({ id }) => sameId(id, me));
  return users.map((user) => ({ ...user, name: user.name ?? user.socketname, isSelf: user === own }));
}

/** Without this terminal's own entries. A browser has no `device`. */
export const othersAmong = (users: SignedInUser[], device: Id | undefined): SignedInUser[] =>
  users.filter((user) => !user.isSelf && !(device && sameId(user.appdeviceunkid, device)));

/** HTML for an alert, a card for each user. */
export function userCards(
  users: SignedInUser[],
  device: Id | undefined,
  age: (time: string) => string,
): string {
  const card = (user: SignedInUser) => {
    const detail = escapeHtml(`${loginSource(user)} - ${age(user.logindatetime)}`);
    const mark = device && sameId(user.appdeviceunkid, device) ? ' <b>Current Device</b>' : '';
    return `<p><b>${escapeHtml(user.name)}</b><br>${detail}${mark}</p>`;
  };
  return users.map(card).join('');
}
