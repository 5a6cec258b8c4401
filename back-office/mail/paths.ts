/*
 * Proposes the heads of mails for purchase orders and indents, and sends mails with a drawn sheet
 * attached. The two proposals store nothing; `sendMail` works from its own request and hands the
 * result to `sendMessage`.
 */
import { accounts } from '../accounts/tables.ts';
import { outlets, sendMessage } from '../company/tables.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { drawSheet } from '../reports/sheet.ts';
import { MAIL_TEMPLATE, senderOf } from './settings.ts';

const settings = ({ outlet }: Call, what: string) => ({
  fromEmailAddress: senderOf(outlet),
  subject: `${what} from ${outlet.outlet_name}`,
  templateid: MAIL_TEMPLATE,
  ccEmail: '',
});

function forOrder(call: Call): object {
  // An unknown vendor, or one without an address, gives an empty recipient, not a refusal.
  const toMailAddress = accounts.get(call.text('vendorunkid'))?.email ?? '';
  return { data: { ...settings(call, 'Purchase order'), toMailAddress } };
}

/** Indents go to the stores. */
function forIndent(call: Call): object {
  const stores = outlets.all({ outlettype: 'STORE' }).map((store) => ({ email: senderOf(store) }));
  // Without stores this is an empty text, not an empty list.
  return { data: { ...settings(call, 'Indent'), Toemailaddress: stores.length ? stores : '' } };
}

/** The sender is the outlet's, whatever address the request names. */
function sendMail(call: Call): object {
  const info = asFields(call.args['senderinfo']);
  const [to, cc, subject] = ['toemail', 'ccemail', 'subject'].map((name) => asText(info[name]));
  // A line break would end a mail header and begin another, so the three header fields are tested
  // together.
  if (/[\r\n]/.test(to + cc + subject)) refuse('Addresses and subject must be one line each.');
  // An unknown outlet id falls back to the outlet of the call.
  const from = senderOf(outlets.get(asText(info['outletunkid'])) ?? call.outlet);
  if (!to || !from) refuse('A mail needs a sender and a recipient.');
  const attachment = drawSheet(call.args['data'], call.args['mrt']);
  sendMessage({
    channel: 'EMAIL',
    to,
    subject,
    text: asText(info['messagebody']),
    details: { from, cc, attachment },
  });
  return { status: 1 };
}

paths({
  'email/getMailInfoForPO': { run: forOrder },
  'email/getMailInfoForIN': { run: forIndent },
  'servicecontroller/sendmail': { once: true, run: sendMail },
});
