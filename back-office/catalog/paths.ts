/*
 * Registers the calls that read the catalog, and the one that adds a reason. The readers return
 * table rows nearly as stored, some narrowed to the caller's outlet.
 */
import { paths, refuse, type Call } from '../core/paths.ts';
import { frontData } from './front-data.ts';
import { frozenOf } from './look-ups.ts';
import { currencies, messageTemplates, ratePlans, reasons } from './tables.ts';

/** The reason picker reads the outcome from `message`. */
function addReason(call: Call): object {
  // Trimmed first, so a name of blanks alone counts as empty and is refused.
  const reason_name = call.text('reasonname').trim() || refuse('A reason needs a name.');
  const sysreasontypeunkid = call.text('reasontype');
  // Names are compared without regard to case, and only within one type: "Spilled" and "spilled"
  // clash there, but may stand under two types.
  const taken = reasons.all({ sysreasontypeunkid }).map((reason) => reason.reason_name.toLowerCase());
  if (taken.includes(reason_name.toLowerCase())) refuse('Duplicate');
  return { message: 'Success', data: reasons.add({ reason_name, sysreasontypeunkid }) };
}

paths({
  'frontservice/getFrontData': { run: frontData },
  'frontservice/getRatePlan': { run: () => ({ data: ratePlans.all() }) },
  'currency/currencylist': {
    // Each currency gets an empty amount field that the table doesn't hold.
    run: () => ({ data: currencies.all().map((row) => ({ ...row, currencyamount: '' })) }),
  },
  'notificationsettings/getTerminalNotificationList': {
    run: (c) => ({
      data: messageTemplates.all({ eventname: 'ONRECEIPTPRINTING', outletunkid: c.outlet.outletunkid }),
    }),
  },
  'reason/add': { once: true, run: addReason },
  'itemlookup/getfreezeitem': { run: (c) => ({ freeze_item: frozenOf(c.outlet.outletunkid) }) },
});
