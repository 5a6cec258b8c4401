import { execFileSync } from 'node:child_process';
import { globSync, readFileSync } from 'node:fs';
import { goesOutOnce } from '../../src/core/api/once.ts';
import { unwrap } from './call.ts';
import { loadDomains } from './domains.ts';
import { registry } from './paths.ts';

const CONTROLLERS = `accountlookup appdevice authentication cashiering combolist contactless currency customerlookup dayclose
  delivery email fiscal folio frontservice integration_settings inv_\\w+ itemlookup languageservice morvel
  notificationsettings order pms reason report servicecontroller shiftmanagement sync terminal terminalapp tranlock
  user usernotification`;
const PATH_TEXT = new RegExp(`(?<=['"\`]/?)(${CONTROLLERS.split(/\s+/).join('|')})/\\w+(?=['"\`?])`, 'g');

/** The client has an operation for these, but no screen uses it yet. */
const NOT_CALLED_YET = ['gethtmlreport', 'sendreports'].map((name) => `servicecontroller/${name}`);
/** Named only as a path that travels without the identity fields. */
const NEVER_CALLED = ['authentication/login'];

it('has an entry for every path that the application names', () => {
  const table = execFileSync(process.execPath, ['back-office/main.ts', '--paths'], { encoding: 'utf8' });
  const registered = table.split('\n').map((line) => line.split(' ')[0]);
  const sources = globSync('src/**/*.ts').filter(
    (file) => !/\.(spec|test)\.ts$|[\\/]testing[\\/]/.test(file),
  );
  const named = new Set(sources.flatMap((file) => readFileSync(file, 'utf8').match(PATH_TEXT) ?? []));
  const isTunnel = (path: string) => unwrap(path, {}).path !== path;

  expect(named).toContain('frontservice/getFrontData');
  const known = [...registered, ...NOT_CALLED_YET, ...NEVER_CALLED];
  expect([...named].filter((path) => !known.includes(path) && !isTunnel(path))).toEqual([]);
  expect(NOT_CALLED_YET.filter((path) => registered.includes(path))).toEqual([]);
});

it('the application sends once just what must not be done twice', async () => {
  await loadDomains();
  const operations = ['pms/pms_request', 'pms/commonposing', 'loyalty_service', 'morvel/exec_2'];
  const isSentOnce = (path: string) => {
    const [kind, operation] = path.split(':');
    const service =
      operation && operations.find((outer) => unwrap(outer, { operation }).path.startsWith(kind));
    return service
      ? goesOutOnce(service, { operation })
      : goesOutOnce('servicecontroller/doPost', { url: path });
  };
  for (const [path, { once = false }] of registry()) {
    // A hotel's reads share their service with its postings.
    expect([path, isSentOnce(path)]).toEqual([path, once || /^(pms|posting):/.test(path)]);
  }
});
