/*
 * Stands in for the customer and pole displays: `showOnDisplay` stores what a terminal sends, and
 * the control calls show it, switch a display off or add both to the terminals. Both sides share
 * the `displays` rows, one for each display name.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { companies } from '../company/tables.ts';
import { controls } from '../core/controls.ts';
import { html } from '../core/files.ts';
import { table } from '../core/store.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { terminals } from './tables.ts';

/** A test display, with the last thing it was sent. */
interface Display {
  id: string;
  display: string;
  off?: boolean;
  content?: unknown;
}

const CUSTOMER_DISPLAY = { devicetype: 'CUSTOMERDISPLAY', deviceip: '127.0.0.1', deviceport: '9200' };
const POLE_DISPLAY = {
  ...{ devicetype: 'POLEDISPLAY', connectiontype: 'POLEDISPLAY' },
  ...{ port: 'COM1', baudRate: 9600, dataBit: 8, parity: 'none', stopBit: 1 },
};

const displays = table<Display, 'id'>('display', 'id');
/**
 * The row is made at first use, so a display can be switched off before anything was sent to it.
 */
const displayNamed = (display: string) => displays.find({ display }) ?? displays.add({ display });

/** Whether that display is there. Nothing goes on to a real device. */
export function showOnDisplay(message: string): boolean {
  const { display: name, ip, rows, data } = asFields(parsed(message));
  // The pole display is known by name alone. A customer display must also have the address that
  // `attach` hands out, or it counts as absent.
  const isThere = name === 'pole' || (name === 'customer' && ip === CUSTOMER_DISPLAY.deviceip);
  const display = isThere ? displayNamed(name) : undefined;
  if (!display || display.off) return false;
  // `rows` goes before `data`. A message with neither still counts as shown, but leaves the last
  // content standing.
  const content = rows ?? parsed(data);
  if (content) displays.save({ ...display, content });
  return true;
}

/** A customer display comes only from the back office. Terminals get both at their next sign-in. */
function attach(): void {
  for (const terminal of terminals.all()) {
    // Only kinds that the terminal lacks are added, so a second call adds no duplicates and leaves
    // existing entries as they are.
    const missing = [CUSTOMER_DISPLAY, POLE_DISPLAY].filter(
      ({ devicetype }) => !terminal.devicelist.some((device) => device['devicetype'] === devicetype),
    );
    terminals.save({ ...terminal, devicelist: [...terminal.devicelist, ...missing] });
  }
}

controls({
  'GET displays': () => Object.fromEntries(displays.all().map((row) => [row.display, row])),
  'GET displays.html': () => html(readFileSync(join(import.meta.dirname, 'displays.html'), 'utf8')),
  'POST displays': attach,
  'POST display': ({ subject, args }) =>
    void displays.save({ ...displayNamed(subject), off: asText(args['off']) === '1' }),
  'POST peripherals': () => void companies.save({ ...companies.all()[0], peripheralenable: '1' }),
});
