import { type Id, sameId } from '../../core/records/values.ts';
import { escapeHtml } from '../../ui/html.ts';
import type { OutletUser } from '../sockets/socket-messages.ts';
import type { SignedInUser } from './day-close-records.ts';

export const loginSource = ({ login_from }: SignedInUser): string =>
  login_from === 'IONBROWSER' ? 'Browser' : login_from;

/** Where the socket marks no entry as the asker's, one of those of the user `me` is: a second tab still counts. */
export function browserUsers(users: (OutletUser & Partial<SignedInUser>)[], me: Id | null): SignedInUser[] {
  const own = users.find(({ isSelf }) => isSelf) ?? users.find(({ id }) => sameId(id, me));
  return users.map((user) => ({ ...user, name: user.name ?? user.socketname, isSelf: user === own }));
}

/** Without this terminal's own entries. A browser has no `device`. */
export const othersAmong = (users: SignedInUser[], device: Id | undefined): SignedInUser[] =>
  users.filter((user) => (device ? !sameId(user.appdeviceunkid, device) : !user.isSelf));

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
