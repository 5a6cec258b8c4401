import { TestBed } from '@angular/core/testing';
import { DeviceService } from '../core/device/device.service.ts';
import { CentralizeOrderService } from '../core/network/centralize-order.service.ts';
import type { LoginResult, OutletRow, TerminalRow } from '../core/records/session-records.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { isNonZero } from '../core/records/values.ts';
import { AuthService } from '../services/session/auth.service.ts';
import { enabledOutlets } from '../services/session/outlet.rules.ts';

export const DEMO_COMPANY = '10001';
export const DEMO_PASSWORD = 'demo-pass';

/** Each by its id or a part of its name; the first that is offered when left out. */
export interface SignInPlace {
  outlet?: string;
  terminal?: string;
}

/**
 * A whole login of a demo user, without the pages: afterwards the record store and the databases are as
 * the first page finds them. Set up the TestBed before, if at all. No event is published.
 */
export async function signIn(username = 'manager', place: SignInPlace = {}): Promise<LoginResult> {
  const auth = TestBed.inject(AuthService);
  const storage = TestBed.inject(StorageService);

  const reply = await auth.doLogin({
    username,
    password: DEMO_PASSWORD,
    hotelcode: DEMO_COMPANY,
    mode: '1',
    authtype: 'NORMAL',
  });
  if (reply.code !== 200 || !reply.acid) throw new Error(`${username} was refused: ${JSON.stringify(reply)}`);
  storage.addRaw('acid', reply.acid);

  const login = (await auth.getPrivilege()).data;
  if (!login) throw new Error(`${username} has no privileges`);
  login.langdata = await auth.getLanguageLabels(login.companycode, login.userunkid, login.language);
  auth.saveDetailsInStorage(login);
  if (isNonZero(login.operationbyshift)) storage.addAll({ shiftData: login.shiftdata });

  const lists = await auth.getUsersOutlets(login.userunkid, login.sysdefined);
  Object.assign(login, lists);
  const { outletunkid, mapped_terminals } = pickOutlet(enabledOutlets(lists.outlet), place.outlet);
  const offered = lists.terminal.filter(
    (row) => !mapped_terminals || mapped_terminals.split(',').includes(row.terminalunkid),
  );
  const { terminalunkid } = pickTerminal(offered, place.terminal);
  await auth.enterOutlet(login, { outletunkid, terminalunkid, redirect: 'ordersummary' });

  storage.add('islogin', true);
  TestBed.inject(CentralizeOrderService).askConfirmation('init');
  const [registration] = await Promise.all([
    TestBed.inject(DeviceService).registerDevice('app_init', true),
    auth.storeRatePlans(),
  ]);
  if (registration && registration !== 'registered')
    throw new Error(`The device's registration: ${registration}`);
  return login;
}

function pickOutlet(rows: OutletRow[], wanted = ''): OutletRow {
  const outlet =
    rows.find((row) => row.outletunkid === wanted) ?? rows.find((row) => row.outlet_name.includes(wanted));
  if (!outlet) throw new Error(`The user has no outlet "${wanted}"`);
  return outlet;
}

function pickTerminal(rows: TerminalRow[], wanted = ''): TerminalRow {
  const terminal =
    rows.find((row) => row.terminalunkid === wanted) ??
    rows.find((row) => row.terminal_name.includes(wanted));
  if (!terminal) throw new Error(`The outlet has no terminal "${wanted}"`);
  return terminal;
}
