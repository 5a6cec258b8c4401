import { Privilege } from '../../src/core/privileges.ts';
import { discounts } from '../catalog/tables.ts';
import { html } from '../core/files.ts';
import { approve, hasRight, newSecret } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asText, escapeHtml } from '../core/values.ts';
import { webOrigin } from '../core/web-door.ts';
import './notices.ts';
import { usersOutlets } from './outlets.ts';
import { findPass, handedOverUser, issuePass } from './passes.ts';
import {
  changeExpiredPassword,
  changePassword,
  forgotPassword,
  resetPassword,
  userOfResetLink,
} from './passwords.ts';
import { login, loginResult, switchToFront, userByPassword } from './sign-in.ts';
import { companies, company, sendMessage, users } from './tables.ts';

/** The privilege codes of which a manager needs one to allow an operation. */
const APPROVAL_RIGHTS = new Map<string, Privilege[]>([
  ['OrderDiscount', [Privilege.orderDiscount]],
  ['ItemDiscount', [Privilege.itemDiscount]],
  ['canOrderAfterDayCloseHours', [Privilege.orderAfterDayCloseHours]],
  ['VoidOrder', [Privilege.voidRunningOrder, Privilege.voidSettledOrder, Privilege.voidEarlierOrder]],
  ['VoidItem', [Privilege.voidItem]],
  ['Guestcheck', [Privilege.printGuestCheck]],
  ['Receipt', [Privilege.printReceipt]],
  ['ReprintReceipt', [Privilege.reprintBill]],
  ['ReprintGuestcheck', [Privilege.reprintBill]],
]);

function approveAsManager(call: Call): object {
  const operation = call.text('operation');
  const manager = userByPassword(call.text('username'), call.text('password'));
  if (!manager) refuse('Invalid username or password.', { data: { message: 'failureuserpass' } });
  const rights = APPROVAL_RIGHTS.get(operation);
  if (!rights || !hasRight(manager, rights))
    refuse('Not permitted.', { data: { message: 'failureprivilege' } });
  if (call.login) approve(call.login, operation);
  const discount = operation.endsWith('Discount') ? discounts.all() : [];
  return { data: { userunkid: manager.userunkid, privileges: manager.rights.privileges, discount } };
}

/** Only an answer that names the user carries a new address. */
function saveRecoveryEmail(call: Call): void {
  const email = call.text('username') ? call.text('email').trim() : call.user.email;
  users.save({ ...call.user, email, issaved: call.text('isSaveEmail') === '1' ? '1' : '0' });
}

function sendTermsCopy(call: Call): void {
  if (!call.args['sendcopy'] || !call.text('email')) return;
  const text = `${call.user.name} has accepted the terms of use for ${company().companyname}.`;
  sendMessage({
    channel: 'EMAIL',
    to: call.text('email'),
    subject: 'Terms of use',
    text,
    link: '/terms.html',
  });
}

function checkUpdate(call: Call): object {
  const { update } = company();
  const installed = asText(call.body['appversion']).replace(/^v/, '');
  const available = update.version.localeCompare(installed || '0', 'en', { numeric: true }) > 0;
  return { ...update, available, force: available && update.force };
}

function webSignOn(call: Call): object {
  const user =
    handedOverUser(call.text('user_name'), call.text('password')) ?? refuse('Please log in again.');
  const [module, web] = [call.text('access_to'), webOrigin(call.origin)];
  if (web && (module === 'REPORT' || module === 'INVENTORY')) {
    const handOver = { module, outlet: call.text('outlet_id'), terminal: call.text('terminal_id') };
    const login = findPass('handover', call.text('password'))?.login;
    const secret = issuePass('link', user, { secret: `k${newSecret()}`, minutes: 1, handOver, login });
    return { redirect_url: `${web}/#/login/${btoa(secret)}` };
  }
  const query = new URLSearchParams({ userid: user.userunkid, company: company().companycode });
  return { redirect_url: `${call.origin}/app/web-back-office?${query.toString()}` };
}

/** Like the real one, it leaves user and company in the browser's storage for the way back. */
function webBackOfficePage(): object {
  return html(`<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Back office</title><body style="font: 18px system-ui; margin: 3em">
<h1>${escapeHtml(company().companyname)}</h1><p>Of the web back office, the demo has only the reports and the inventory.
<p><a href="/#/login/switchToFront">Back to the point of sale</a>
<script>for (const key of ['userid', 'company']) localStorage[key] = new URLSearchParams(location.search).get(key)</script>`);
}

paths({
  'authentication/login_access': { open: true, run: login },
  'authentication/switch': { open: true, run: switchToFront },
  'authentication/getprivilege': { run: (c) => ({ data: loginResult(c) }) },
  'authentication/forgotpassword': { open: true, run: forgotPassword },
  'authentication/linkstatus': { open: true, run: (c) => void userOfResetLink(c.text('urlData')) },
  'authentication/resetpassword': { open: true, once: true, run: resetPassword },
  'user/passwordChange': { once: true, run: changePassword },
  'user/expiredpasswordChange': { once: true, run: changeExpiredPassword },
  'user/emailupdate': { run: saveRecoveryEmail },
  'user/updatetermsandcondition': {
    run: () => void companies.save({ ...company(), isagreetermscondition: 1 }),
  },
  'servicecontroller/sendtermscopy': { once: true, run: sendTermsCopy },
  'frontservice/checkuserpass': { run: approveAsManager },
  'frontservice/getTerminalandOutlets': { bare: true, run: (c) => usersOutlets(c.user) },
  'servicecontroller/getHelpCenterLink': { run: () => ({ data: company().helpLinks }) },
  'servicecontroller/getAppLinks': { run: () => ({ data: company().appLinks }) },
  'servicecontroller/checkupdate': { open: true, bare: true, run: checkUpdate },
  '/torv': { open: true, bare: true, run: () => ({ status: 200 }) },
  '/zq_alert.php': { open: true, run: () => ({ data: company().alert }) },
  '/sl/ext/index.php/processlogin': { open: true, run: webSignOn },
  '/app/web-back-office': { open: true, bare: true, run: webBackOfficePage },
});
