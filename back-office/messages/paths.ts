import { createHash } from 'node:crypto';
import { sendMessage } from '../company/tables.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, asList, asText } from '../core/values.ts';
import { noteInHeader } from '../orders/header.ts';
import { folios } from '../orders/tables.ts';

/** Each entry is a template with its filled text in `request`; the guest's address is in its order. */
function notifyGuests(call: Call): void {
  for (const entry of asList(call.data).map(asFields)) {
    const guest = folios.get(asText(entry['linkmasterunkid']))?.guestdata;
    const channel = asText(entry['notificationthrough']);
    sendMessage({
      channel,
      to: (channel === 'EMAIL' ? guest?.email : guest?.mobile) ?? '',
      subject: asText(entry['eventname']),
      text: asText(entry['request']),
      details: entry,
    });
  }
}

/** The outbox stands in for the tax office's portal. */
function toPortal(subject: string, text: string): void {
  sendMessage({ channel: 'E-INVOICE', to: 'portal', subject, text });
}

function reportInvoice(call: Call): object {
  const header = asFields(call.args['guestdata']);
  const receipt = asText(header['receiptno']) || refuse('An e-invoice needs a receipt number.');
  toPortal('Invoice', `Receipt ${receipt} for ${asText(header['gstin_number'])}`);
  const foliounkid = asText(header['foliounkid']);
  const irn = createHash('sha256').update(`${foliounkid} ${receipt}`).digest('hex');
  noteInHeader(foliounkid, { FISCAL: { irn, signedQRCode: `https://tax.example/${irn}` } });
  return { result: receipt, data: { status: 'success' } };
}

function cancelInvoices(call: Call): void {
  toPortal('Cancellation', `Orders ${asList(call.args['foliounkids']).map(asText).join(', ')}`);
}

paths({
  'servicecontroller/sendNotification': { once: true, run: notifyGuests },
  'servicecontroller/sendportaldata': { once: true, run: reportInvoice },
  'servicecontroller/docancelirn': { once: true, run: cancelInvoices },
});
