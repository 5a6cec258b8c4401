import type * as Session from '../../core/records/session-records.ts';
import { type Flag, isOn } from '../../core/records/values.ts';

export const NORMAL_ENTRY = 'ordersummary';

const PICTOGRAPHS = /[\u{1F300}-\u{1F64F}\u{1F680}-\u{1F6FF}]/gu;

/** What a terminal made for a device prints at first. */
export const FIRST_PRINT_SWITCHES: Session.PrintSwitches = {
  printonsave_dinein: false,
  printonsave_takeaway: true,
  printonsave_delivery: true,
  printonsave_roomservice: false,
  printonsave_nocharge: true,
  printguestcheck_dinein: false,
  printguestcheck_takeaway: false,
  printguestcheck_delivery: false,
  printguestcheck_roomservice: false,
  printonsettle_dinein: true,
  printonsettle_takeaway: true,
  printonsettle_delivery: true,
  printonsettle_roomservice: true,
  printonsettle_nocharge: true,
  printonvoid_dinein: true,
  printonvoid_takeaway: true,
  printonvoid_delivery: true,
  printonvoid_roomservice: true,
  printonvoid_nocharge: true,
};

/** The module that the web back office has sent the user to, or the normal entry. */
export function redirectOf(login: Pick<Session.LoginResult, 'login_src' | 'login_with'>): string {
  const module = login.login_with?.module?.toUpperCase();
  return login.login_src === 'R4' && (module === 'INVENTORY' || module === 'REPORT') ? module : NORMAL_ENTRY;
}

/** Where each outlet decides on peripheral mode, the terminals of single devices are never a choice. */
export function offeredTerminals(
  terminals: Session.TerminalRow[],
  outlet: Pick<Session.OutletRow, 'mapped_terminals'>,
  outletWise: Flag | undefined,
): Session.TerminalRow[] {
  const mapped = outlet.mapped_terminals ? outlet.mapped_terminals.split(',') : undefined;
  return terminals.filter(
    ({ terminalunkid, isNew }) =>
      (mapped?.includes(String(terminalunkid)) ?? true) && (!isOn(outletWise) || String(isNew) === '0'),
  );
}

/** Empty when nothing but pictographs and blanks was typed. */
export function terminalName(typed: string): string {
  const name = typed.replace(PICTOGRAPHS, '');
  return name.trim() ? name : '';
}
