import type { OutletRow, UsersOutlets } from '../../src/core/records/session-records.ts';
import { dateText, workingDate } from '../core/clock.ts';
import { terminalRow, terminals } from '../devices/tables.ts';
import { company, outlets, type Outlet, type User } from './tables.ts';

function outletRow(outlet: Outlet): OutletRow {
  const config = outlet.outletconfiglist;
  const general = { ...config.general, workingdate: workingDate(outlet), systemdate: dateText() };
  return {
    ...outlet,
    outletconfiglist: { ...config, general },
    rateplanconfig: JSON.stringify(outlet.rateplanconfig),
  };
}

export function worksAt(user: User, outlet: Outlet): boolean {
  return user.sysdefined === '1' || user.outlets.includes(outlet.outletunkid);
}

export function usersOutlets(user: User): UsersOutlets {
  const all = outlets.all();
  // A terminal that is bound to a device goes with the device, whoever signs in there.
  const offered = terminals
    .all()
    .filter((t) => t.deviceuuid || (user.terminals?.includes(t.terminalunkid) ?? true));
  return {
    outlet: all.filter((outlet) => worksAt(user, outlet)).map(outletRow),
    terminal: offered.map(terminalRow),
    alloutlet: all.map(outletRow),
    interface: company().interface,
  };
}
