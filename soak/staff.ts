import type { BackOffice } from '../e2e/back-office.ts';
import { setFirstPage } from '../e2e/steps.ts';

export interface Employee {
  login: string;
  name: string;
}

/** Each with what nobody else serves. */
export const STAFF = [
  { user: { login: 'manager', name: 'Maya Lindqvist' }, ownTables: ['1', '2'], ownRooms: ['101', '102'] },
  { user: { login: 'admin', name: 'Alex Morgan' }, ownTables: ['5', '6'], ownRooms: ['105', '201'] },
  { user: { login: 'waiter', name: 'Wren Okafor' }, ownTables: ['7', '8'], ownRooms: ['204', '207'] },
];

/** Closes the day, and approves what the waiters may not do at night. */
export const CLOSER = 'auditor';

/** Before he signs in. All work by shift, and may do what the manager may, but for `forbidden` rights. */
export async function employ(
  office: BackOffice,
  login: string,
  firstPage: string,
  forbidden: string[] = [],
): Promise<void> {
  type User = Record<'userunkid' | 'username' | 'name', string> & { rights: { privileges: string[] } };
  const userOf = async (username: string) =>
    (await office.demo<User[]>(`table/user?username=${username}`))[0];
  const [{ userunkid, username, name }, manager] = [await userOf(login), await userOf('manager')];
  const privileges = manager.rights.privileges.filter((right) => !forbidden.includes(right));
  const rights = { ...manager.rights, privileges };
  const employed = { ...manager, userunkid, username, name, rights, operationbyshift: '1' };
  await office.demo('table/user', { save: [employed] });
  await setFirstPage(office, login, firstPage);
}
