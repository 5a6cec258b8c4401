import { isOn } from '../../src/core/records/values.ts';
import type { Outlet } from '../company/tables.ts';

let offset = 0;

/** The server's time, which tests can move. */
export const now = (): Date => new Date(Date.now() + offset);

/** Sets the server's time; without one it is the computer's again. */
export function setClock(time?: Date): void {
  offset = time ? time.getTime() - Date.now() : 0;
}

const two = (part: number) => String(part).padStart(2, '0');

/** "2026-03-04" in local time. */
export function dateText(time = now()): string {
  return `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
}

/** "2026-03-04 19:40:00" in local time. */
export function dateTimeText(time = now()): string {
  return `${dateText(time)} ${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}`;
}

export function addDays(days: number, time = now()): Date {
  const moved = new Date(time);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** The outlet's business date: it moves by day close where that is in use, else with the calendar. */
export function workingDate(outlet: Outlet): string {
  return isOn(outlet.outletconfiglist.general?.activatedayclose) ? outlet.workingdate : dateText();
}
