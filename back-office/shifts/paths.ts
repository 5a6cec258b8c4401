import { Privilege } from '../../src/core/privileges.ts';
import { dateTimeText } from '../core/clock.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { runningShift, shiftData, startShift } from './running-shift.ts';

function startOwnShift(call: Call): object {
  const { userunkid } = call.user;
  if (runningShift(userunkid)) refuse('Your shift is running already.');
  const opening = Object.values(asFields(call.args['shiftdetail']))
    .map(asFields)
    .map((row) => ({
      currencyunkid: asText(row['currencyunkid']),
      currencyamount: Number(row['currencyamount'] ?? 0),
    }));
  const { startdbtime } = startShift(
    userunkid,
    userunkid,
    call.text('started_time') || dateTimeText(),
    opening,
  );
  return { startdbtime };
}

paths({
  'shiftmanagement/startShift': {
    ok: 'Success',
    right: Privilege.startOwnShift,
    once: true,
    run: startOwnShift,
  },
  'shiftmanagement/shiftdetails': { run: (c) => ({ shiftdata: shiftData(c.user) }) },
});
