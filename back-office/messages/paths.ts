import { sendMessage } from '../company/tables.ts';
import { type Call, paths } from '../core/paths.ts';
import { asFields, asList, asText } from '../core/values.ts';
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

paths({
  'servicecontroller/sendNotification': { once: true, run: notifyGuests },
});
