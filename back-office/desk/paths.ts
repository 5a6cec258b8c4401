/*
 * Answers the control calls that steer this back office while it runs: faults, the line, the
 * clock, the request log, the outbox, table rows, played scenes and a full reset. Most of the
 * state belongs to other modules; `faults` and `line` are shared objects, so the handlers here
 * change them in place and never replace them.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { outbox } from '../company/tables.ts';
import { addDays, dateTimeText, setClock } from '../core/clock.ts';
import { controls, type ControlCall } from '../core/controls.ts';
import { resetData } from '../core/domains.ts';
import { endFaults, FAULT_KINDS, faults, line, type Fault } from '../core/faults.ts';
import { html } from '../core/files.ts';
import { refuse } from '../core/paths.ts';
import { clearRequests, loggedRequests } from '../core/request-log.ts';
import { tableNames } from '../core/store.ts';
import { asText } from '../core/values.ts';
import { dropConnections } from '../sockets/servers.ts';
import { resetPrinters } from '../printers/test-printers.ts';
import { play } from './play.ts';
import { changeRows, readRows, removeRows } from './rows.ts';

function addFault({ args }: ControlCall): Fault[] {
  const kind =
    FAULT_KINDS.find((known) => known === args['kind']) ?? refuse(`The kinds are ${FAULT_KINDS.join(', ')}.`);
  // `kind` stands after the spread so that the checked value wins. A missing or empty path becomes
  // `*`, and `times` is 1 unless given.
  faults.push({ ...args, kind, path: asText(args['path']) || '*', times: Number(args['times'] ?? 1) });
  return faults;
}

function cutLine(): object {
  line.isCut = true;
  dropConnections();
  return line;
}

const mendLine = (): object => Object.assign(line, { isCut: false });

function moveClock({ args }: ControlCall): object {
  // `now` wins over `days`, and with neither the call moves by 0 days. Text that is no date gives
  // a NaN time, which is refused before the clock is touched.
  const time = args['now'] ? new Date(args['now'] as string | number) : addDays(Number(args['days'] ?? 0));
  if (Number.isNaN(time.getTime())) refuse('Give `now` as a date and time, or `days` as a number.');
  setClock(time);
  return { now: dateTimeText() };
}

function reset({ args }: ControlCall): void {
  endFaults();
  mendLine();
  clearRequests();
  resetPrinters();
  setClock();
  dropConnections();
  // An empty seed name becomes `undefined`. The data comes last, when faults, line and clock are
  // already back to normal.
  resetData(asText(args['seed']) || undefined);
}

controls({
  'GET ': () => html(readFileSync(join(import.meta.dirname, 'desk.html'), 'utf8')),
  'GET faults': () => faults,
  'POST faults': addFault,
  'DELETE faults': endFaults,
  'GET line': () => line,
  'POST line': mendLine,
  'DELETE line': cutLine,
  'GET clock': () => ({ now: dateTimeText() }),
  'POST clock': moveClock,
  'GET requests': ({ args }) => loggedRequests(asText(args['path'])),
  'DELETE requests': clearRequests,
  'GET outbox': () => outbox.all(),
  'GET table': (call) => (call.subject ? readRows(call) : tableNames()),
  'POST table': changeRows,
  'DELETE table': removeRows,
  'POST play': play,
  'POST reset': reset,
});
