import type { Outlet } from '../company/tables.ts';
import type { Call } from '../core/paths.ts';
import { escapeHtml } from '../core/values.ts';

/** The demo has one e-mail template. */
export const MAIL_TEMPLATE = '1';

export const senderOf = (outlet: Outlet): string => outlet.email ?? '';

/** What the mail of a document begins as. The composer sends it back with the user's changes. */
export function senderInfo(title: string, number: string, { outlet, user }: Call): object {
  const [name, from] = [escapeHtml(`${title} ${number}`), escapeHtml(`${user.name}, ${outlet.outlet_name}`)];
  const messagebody = `<p>Hello,</p><p>Please find <strong>${name}</strong> attached.</p><p>${from}</p>`;
  return { outletunkid: outlet.outletunkid, messagebody };
}
