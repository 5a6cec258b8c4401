/*
 * Checks what each `ApiService` operation puts on the wire: address, body and headers, and for
 * some what comes back. Every test runs against a fresh spy on `fetch`. A test that queues a reply
 * with `answer` before it calls stays off the network, and `lastRequest` and `lastBody` then read
 * the recorded call. Where nothing is queued, the spy passes the call on to the `fetch` it wraps,
 * which the picture and the record tests rely on.
 */
import { TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';
import { backOfficeUrl } from '../../testing/back-office.ts';
import { dateText } from '../dates/date-forms.ts';
import { StorageService } from '../records/storage.service.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';
import { ApiService } from './api.service.ts';

const OWN = { note: 'mine' };
/**
 * Storage holds no company, user or device here, so those members are undefined and
 * `JSON.stringify` drops them; only these three remain.
 */
const IDENTITY = { app_name: 'veltra', platform: 'electron', dataversion: 'v53' };
const SERVICE = '/v53/sl/service/index.php/';

let API: ApiService;
let fetched: MockInstance<typeof fetch>;

/**
 * Cuts off the host so that expectations name paths alone, and wraps the headers so that lookups
 * ignore letter case.
 */
function lastRequest() {
  const [url, init = {}] = fetched.mock.lastCall!;
  return { ...init, url: (url as string).replace(backOfficeUrl, ''), headers: new Headers(init.headers) };
}
const lastBody = () => JSON.parse(lastRequest().body as string) as unknown;
/**
 * Serves one call only, since the body of a `Response` can be read just once.
 */
const answer = (body: string, status = 200) => fetched.mockResolvedValueOnce(new Response(body, { status }));

beforeEach(() => {
  API = TestBed.inject(ApiService);
  // Stored so that the later checks mean something: the device call must leave this token out, and
  // the spreadsheet form must carry it.
  TestBed.inject(StorageService).addRaw('acid', 'token');
  fetched = vi.spyOn(globalThis, 'fetch');
});
afterEach(() => vi.restoreAllMocks());

// Rows marked `dated` also expect today's `workingdate`. `as const` keeps the names literal, so
// that `API[operation]` type-checks.
it.each([
  ['doSyncOrder', 'servicecontroller/syncdata', 'dated'],
  ['doPostArray', 'servicecontroller/postArrayData', 'dated'],
  ['doVoidOrder', 'servicecontroller/voidorder', ''],
  ['doSyncPost', 'sync/post', ''],
  ['sendNotification', 'servicecontroller/sendNotification', ''],
  ['doGetCombo', 'servicecontroller/doGetCombo', ''],
  ['doGetHtmlReport', 'servicecontroller/gethtmlreport', ''],
  ['doGetHtmlData', 'servicecontroller/getHtmlData', ''],
  ['doGetMRT', 'servicecontroller/getMrt', ''],
  ['doMail', 'servicecontroller/sendmail', ''],
  ['doTNCMail', 'servicecontroller/sendtermscopy', ''],
  ['eInvoicePortal', 'servicecontroller/sendportaldata', ''],
  ['cancelirnrequest', 'servicecontroller/docancelirn', ''],
  ['doLoyaltyReq', 'loyalty_service', ''],
  ['morvel', 'morvel/exec', ''],
  ['morvel2', 'morvel/exec_2', ''],
] as const)('%s posts to %s %s', async (operation, path, dated) => {
  answer('{}');
  const added = dated ? { workingdate: dateText(new Date()) } : {};
  await API[operation](OWN);
  expect([lastRequest().url, lastBody()]).toEqual([SERVICE + path, { ...OWN, ...IDENTITY, ...added }]);
});

// The `report/any` row shows the JSON text in `data` unpacked into the body itself, while the last
// row keeps it as text and repeats its inner path after `?p=`.
it.each<[string, () => unknown, object]>([
  ['servicecontroller/getAppLinks', () => API.doGetLink(), { url: '' }],
  ['servicecontroller/getHelpCenterLink', () => API.doGetHelpCenter(), { url: '' }],
  ['servicecontroller/sendreports', () => API.doSendDaycloseReport(OWN), { url: '', data: OWN }],
  ['report/any', () => API.doPostJDE({ url: 'report/any', data: JSON.stringify(OWN) }), OWN],
  [
    'servicecontroller/doPost?p=order/getindexdbdata',
    () => API.getOrderDBData([], 'Bar'),
    { url: 'order/getindexdbdata', data: '{"orderdata":[],"outletname":"Bar"}' },
  ],
])('makes the body for %s', async (path, call, body) => {
  vi.spyOn(console, 'info').mockReturnValue();
  answer('{}');
  await call();
  expect([lastRequest().url, lastBody()]).toEqual([SERVICE + path, { ...body, ...IDENTITY }]);
});

it.each([
  ['webLogin', '/app/cloudPOS/sl/ext/index.php/processlogin'],
  ['ExternalPMS', '/ext/v1/pms_process'],
] as const)('%s goes to %s without identity, also while an update is forced', async (operation, address) => {
  Object.assign(globalThis, { PLATFORM: 'android' });
  // With this notice in force `prepareHit` would answer by itself without calling `fetch`, so a
  // recorded request proves that these two go round that gate.
  AppUpdateInfo.isUpdateAvailable({ available: true, force: true });
  answer('{}');
  await API[operation](OWN);
  expect([lastRequest().url, lastBody()]).toEqual([address, OWN]);
});

it('takes the tax export as bytes', async () => {
  answer('PK');
  const zip = await API.doExportGstReport(OWN);
  expect(new TextDecoder().decode(zip as ArrayBuffer)).toBe('PK');
  // `Headers` joins differently spelt duplicates with a comma, so an exact match also rules out a
  // JSON type sent alongside.
  expect(lastRequest().headers.get('content-type')).toBe('application/zip');
});

it('fetches a picture, and fails on one that is missing', async () => {
  expect((await API.getImage('/outlets/brindlecove.svg')).type).toBe('image/svg+xml');
  await expect(API.getImage('nothing.png')).rejects.toMatchObject({ status: 404 });
});

it('talks to a device without token or cookies, once', async () => {
  const request = { method: 'POST', url: `${backOfficeUrl}/printer`, params: { text: 'a&b', copies: 2 } };
  answer('<done/>');
  expect(await API.makeXHRRequest(request)).toBe('<done/>');
  expect(lastRequest()).toMatchObject({ body: 'text=a%26b&copies=2', credentials: 'omit' });
  expect(lastRequest().headers.has('acid')).toBe(false);

  answer('', 503);
  // A 503 is an answer, not silence, so it isn't tried again: two calls in all, one for each
  // request.
  await expect(API.makeXHRRequest(request)).rejects.toMatchObject({ status: 503 });
  expect(fetched).toHaveBeenCalledTimes(2);
});

it('asks for a spreadsheet by a form that carries the token and does not stay', () => {
  const submit = vi.spyOn(HTMLFormElement.prototype, 'submit').mockReturnValue();
  API.export({ name: '"><b>' }, 'sales');
  // The mocked `submit` keeps its `this`, so the form can still be read after it has left the
  // page.
  const form = submit.mock.contexts[0] as HTMLFormElement;
  expect(form).toMatchObject({ method: 'post', isConnected: false });
  expect(form.action).toBe(`${backOfficeUrl}${SERVICE}servicecontroller/xlsexport`);
  // The quote and brackets must arrive unchanged, which they would not if the fields were pasted
  // together as markup.
  expect(Object.fromEntries(new FormData(form))).toMatchObject({
    data: JSON.stringify({ name: '"><b>' }),
    op: 'sales',
    acid: 'token',
  });
});

it('offers a record as a file', async () => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  API.saveJsonToFile(OWN, 'orders.json');
  const link = click.mock.contexts[0] as HTMLAnchorElement;
  // The blob address can still be fetched because `offerFile` revokes it only after a minute.
  expect([link.download, await (await fetch(link.href)).json()]).toEqual(['orders.json', OWN]);
});
