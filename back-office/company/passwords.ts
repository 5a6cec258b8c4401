import { logins, secretMatches } from '../core/login.ts';
import { refuse, type Call } from '../core/paths.ts';
import { findPass, issuePass, setPassword } from './passes.ts';
import { company, sendMessage, users, type User } from './tables.ts';

const RESET_LINK_MINUTES = 60;

/** Enough to recognise an address, too little to type it. */
function masked(email: string): string {
  const [name, domain = ''] = email.split('@');
  return `${name.slice(0, 1)}*****@${domain.slice(0, 1)}*****${domain.slice(domain.lastIndexOf('.'))}`;
}

/** Asked twice: for the hint, then with the completed address for the link. */
export function forgotPassword(call: Call): object {
  const { companycode, companyname, email: companyEmail = '' } = company();
  const user = users.find({ username: call.text('username').toLowerCase() });
  if (!user || call.text('companyid') !== companycode) refuse('User not exist.');
  const email = user.email || companyEmail;
  if (!email)
    return { statusCode: 300, message: 'No e-mail address is on file. Please ask your administrator.' };
  if (!('email' in call.args)) {
    return {
      data: {
        userid: user.userunkid,
        companyid: companycode,
        flag: user.email ? '1' : '0',
        email: masked(email),
      },
    };
  }
  if (call.text('email').trim().toLowerCase() !== email.toLowerCase()) refuse('The address does not match.');
  // A path only: the caller must not decide which host the link leads to.
  const link = `/#/reset-password/${issuePass('reset', user, { minutes: RESET_LINK_MINUTES })}`;
  const text = `Open this link within an hour to choose a new password: ${link}`;
  sendMessage({ channel: 'EMAIL', to: email, subject: `Your password at ${companyname}`, text, link });
  return {};
}

export function userOfResetLink(data: string): User {
  return users.get(findPass('reset', data)?.user) ?? refuse('This link has expired.');
}

function refuseOldPassword(user: User, password: string): void {
  if (!secretMatches(password, user.passwordHash)) return;
  refuse('The new password is the old one.', { status: 'warning', msg: 'PASSWORD_SAME_AS_OLD' });
}

export function resetPassword(call: Call): void {
  const user = userOfResetLink(call.text('url_data'));
  refuseOldPassword(user, call.text('new_password'));
  setPassword(user, call.text('new_password'));
  for (const login of logins.all({ user: user.userunkid })) logins.remove(login.id);
}

/** The one change without the old password, so only for the token that the forcing sign-in gave. */
export function changeExpiredPassword(call: Call): void {
  if (!call.login?.onlyFor || call.user.forcereset !== '1') refuse('This password has not expired.');
  refuseOldPassword(call.user, call.text('new_password'));
  setPassword(call.user, call.text('new_password'));
}

export function changePassword(call: Call): object {
  const wrong = 'The old password is not right.';
  if (!secretMatches(call.text('oldpass'), call.user.passwordHash)) refuse(wrong, { msg: wrong });
  setPassword(call.user, call.text('newpass'));
  return { msg: 'Success', encPass: issuePass('handover', call.user, { login: call.login?.id }) };
}
