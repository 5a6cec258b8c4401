import { company, outlets } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { logins } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, parsed } from '../core/values.ts';
import { fiscalEntries } from '../gateway/fiscal-printer.ts';
import { asStored } from '../printers/browser-devices.ts';
import './displays.ts';
import './peripherals.ts';
import { BLANK_TERMINAL, devices, terminalRow, terminals, type Device, type Terminal } from './tables.ts';

const OUTLET_CHANGE_MS = 30_000;
const PRINT_SETTING = /^(printonsave_|printguestcheck_|printonsettle_|printonvoid_|logo_path$)/;

function newDevice(uuid: string, user: string): Device {
  return devices.add({
    device_UUID: uuid,
    user,
    isactive: company().allowNewDevices,
    device_prefix: `D${devices.all().length + 1}`,
    next_counter: 1,
    print_via_cloudserver: '0',
    cloudserver_terminalunkid: '',
    push_reg_id: '',
    last_update: dateTimeText(),
  });
}

/** The lock screen asks without a token: it learns the state of a known device and changes nothing. */
function register(call: Call): object {
  const uuid = call.text('uuid') || refuse('The device has no id.');
  const known = devices.find({ device_UUID: uuid });
  if (!call.login) return { data: { ...(known ?? refuse('Please log in first.')), is_new: 0 } };

  const outlet = outlets.get(call.text('outletunkid') || call.login.outlet);
  const device = devices.save({
    ...(known ?? newDevice(uuid, call.login.user)),
    user: call.login.user,
    device_name: call.text('devicename'),
    appversion: call.text('appversion'),
    app_order_prefix: outlet?.order_prefix ?? '',
    useoutletprefix: outlet?.useoutletprefix ?? '0',
  });
  logins.save({ ...call.login, device: device.appdeviceunkid, deviceName: call.text('devicename') });
  return { data: { ...device, is_new: known ? 0 : 1 } };
}

const deviceOf = (call: Call) =>
  devices.get(call.text('appdeviceunkid')) ?? refuse('This device is not known.');

/**
 * The report names the last number used. A late one never sets the counter back, and `last_update` stays:
 * a later one would make the device drop the numbers it has taken since.
 */
function updateCounter(call: Call): void {
  const device = deviceOf(call);
  const lastUsed = Number(call.text('next_counter')) || 0;
  devices.save({ ...device, next_counter: Math.max(Number(device.next_counter), lastUsed + 1) });
}

/** A device also signs out when it changes its outlet, just after fetching that one's data; then its token goes on. */
function leave({ login }: Call): void {
  if (!login) return;
  const changesOutlet = Date.now() - (login.movedAt ?? 0) < OUTLET_CHANGE_MS;
  logins.save({ ...login, left: !changesOutlet, movedAt: undefined, approvals: {} });
}

/** The registration is taken back after the sign-out, so that alone needs no token. */
function registerForPush(call: Call): void {
  const push_reg_id = call.text('registration_id');
  if (push_reg_id && !call.login) refuse('Please log in again.');
  devices.save({ ...deviceOf(call), push_reg_id });
}

const terminalOf = (call: Call) =>
  terminals.get(call.text('terminalunkid')) ?? refuse('This terminal is not known.');

function printSettingsOf(call: Call): Terminal['printSettings'] {
  return Object.fromEntries(Object.entries(call.args).filter(([name]) => PRINT_SETTING.test(name)));
}

function addTerminal(call: Call): object {
  const terminal_name = call.text('terminalname').trim() || refuse('A terminal needs a name.');
  if (terminals.all().some((other) => other.terminal_name.toLowerCase() === terminal_name.toLowerCase())) {
    refuse('Record already exists', { status: 'Duplicate' });
  }
  const deviceuuid = call.text('deviceuuid');
  const own = {
    terminal_name,
    deviceuuid,
    devicelist: fiscalEntries(),
    printSettings: printSettingsOf(call),
  };
  return { data: terminalRow(terminals.add({ ...BLANK_TERMINAL, ...own })) };
}

function editTerminal(call: Call): void {
  const terminal = terminalOf(call);
  const list = parsed(call.args['devicelist']);
  terminals.save({
    ...terminal,
    terminal_name: call.text('terminalname') || terminal.terminal_name,
    devicelist: Array.isArray(list)
      ? list.map((one) => asStored(asFields(one), terminal.devicelist))
      : terminal.devicelist,
    printSettings: { ...terminal.printSettings, ...printSettingsOf(call) },
  });
}

/** The terminal bound to the device, else the one that it has worked on before. */
function deviceTerminal(call: Call): object {
  const deviceuuid = call.text('deviceuuid');
  const terminal =
    (deviceuuid ? terminals.find({ deviceuuid }) : undefined) ?? terminals.get(call.text('terminalunkid'));
  return { data: terminal ? terminalRow(terminal) : '' };
}

for (const controller of ['appdevice', 'terminalapp']) {
  paths({
    [`${controller}/getdeviceinfo`]: { open: true, run: register },
    [`${controller}/updatecounter`]: { run: updateCounter },
    [`${controller}/registerdeviceforpush`]: { open: true, run: registerForPush },
    // Open, so that a sign-out with an ended token doesn't start another one.
    [`${controller}/logout`]: { open: true, run: leave },
  });
}

paths({
  'terminalapp/add': { ok: 'Success', once: true, run: addTerminal },
  'terminalapp/edit': { ok: 'Success', run: editTerminal },
  'terminal/edit': { ok: 'Success', run: editTerminal },
  'terminalapp/getdeviceterminal': { ok: 'Success', run: deviceTerminal },
  'terminalapp/getTerminal': { ok: 'Success', run: (c) => ({ data: terminalRow(terminalOf(c)) }) },
});
