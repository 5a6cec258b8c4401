/*
 * Lets a developer watch and steer the test printers: read or clear what they printed, list them,
 * change their state and open the page that shows the paper. The handlers work directly on the
 * arrays of test-printers.ts, so a change made here holds for the very next connection.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type ControlCall, controls } from '../core/controls.ts';
import { html } from '../core/files.ts';
import { refuse } from '../core/refusal.ts';
import { printService } from './doors.ts';
import { printed, PRINTER_STATES, printers } from './test-printers.ts';

function switchPrinter({ args }: ControlCall): void {
  // Real printers have no state, so the check on `state` keeps them from being switched.
  const printer =
    printers.find(({ name, state }) => state && name === args['name']) ??
    refuse('There is no such test printer.');
  // An unknown state is refused before the assignment, so the printer keeps the one it had.
  printer.state =
    PRINTER_STATES.find((state) => state === args['state']) ??
    refuse(`The states are ${PRINTER_STATES.join(', ')}.`);
}

// Ids start at 1, so without `after` all kept prints are returned, and a page that polls passes
// the last id it saw. Clearing empties the shared array in place and leaves the id counter alone,
// so that `after` still works.
controls({
  'GET printed': ({ args }) =>
    printed.filter(
      ({ id, printer }) => id > Number(args['after'] ?? 0) && printer === (args['printer'] ?? printer),
    ),
  'DELETE printed': () => void printed.splice(0),
  'GET printers': () => ({ printers, servicePort: printService.port }),
  'POST printers': switchPrinter,
  'GET paper': () => html(readFileSync(join(import.meta.dirname, 'paper.html'), 'utf8')),
});
