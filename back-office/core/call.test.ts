/*
 * Checks that `unwrap` finds the same inner path and arguments whatever transport form a request
 * came in. The first table goes through the forms one by one, the second looks at data that must
 * arrive as it was sent, and at who sent it.
 */
import { unwrap } from './call.ts';

const json = JSON.stringify;
const [GET, POST] = ['servicecontroller/doGet', 'servicecontroller/doPost'];

// The columns are a name, the outer path, the body, and the expected path and arguments. Worth
// keeping are the odd cases: "%26" and "%2B" are decoded only after the query is split, a second
// "?" belongs to the value, and null or broken JSON gives empty arguments instead of an error.
it.each([
  ['direct', 'authentication/linkstatus', { urlData: 'x' }, 'authentication/linkstatus', { urlData: 'x' }],
  [
    'direct with JSON text',
    'servicecontroller/sendtermscopy',
    { data: json({ email: 'a' }) },
    'servicecontroller/sendtermscopy',
    { email: 'a' },
  ],
  [
    'direct with an empty url',
    'servicecontroller/getAppLinks',
    { url: '' },
    'servicecontroller/getAppLinks',
    {},
  ],
  ['get', GET, { url: 'a/b?x=1&y=a%26b%2Bc' }, 'a/b', { x: '1', y: 'a&b+c' }],
  ['get with a second "?"', GET, { url: 'a/b?x=why?' }, 'a/b', { x: 'why?' }],
  ['post', POST, { url: 'a/b', data: json({ x: 1 }) }, 'a/b', { x: 1 }],
  ['post with a slash and a query', POST, { url: '/a/b?y=2', data: json({ x: 1 }) }, 'a/b', { x: 1, y: '2' }],
  ['post without data', POST, { url: 'a/b', data: 'null' }, 'a/b', {}],
  ['post with broken data', POST, { url: 'a/b', data: '{"x' }, 'a/b', {}],
  ['array post', 'servicecontroller/postArrayData', { url: 'a/b', data: json({ x: 1 }) }, 'a/b', { x: 1 }],
  [
    'void',
    'servicecontroller/voidorder',
    { url: 'order/void', data: json({ x: 1 }) },
    'order/void',
    { x: 1 },
  ],
  ['combo', 'servicecontroller/doGetCombo', { url: 'a/b', language: '0' }, 'a/b', { language: '0' }],
  ['hotel', 'pms/pms_request', { operation: 'roomlist', authcode: 'k' }, 'pms:roomlist', { authcode: 'k' }],
  [
    'posting',
    'pms/commonposing',
    { data: json({ operation: 'chargepost', pms_code: 2 }) },
    'posting:chargepost',
    { pms_code: 2 },
  ],
  [
    'loyalty',
    'loyalty_service',
    { operation: 'send_otp', merchant_id: 'm', json: json({ points: 5 }) },
    'loyalty:send_otp',
    { merchant_id: 'm', points: 5 },
  ],
  [
    'hub, wrapped',
    'morvel/exec_2',
    { url: 'listorder', data: json({ data: { page: 1 }, authcode: 'k' }) },
    'hub:listorder',
    { page: 1, authcode: 'k' },
  ],
  [
    'hub, flat',
    'morvel/exec',
    { url: 'editstockitem', data: json({ page: 1, authcode: 'k' }) },
    'hub:editstockitem',
    { page: 1, authcode: 'k' },
  ],
])('unwraps the form: %s', (_, outer, body, path, args) => {
  // A partial match: fields of the envelope that stay among the arguments, such as `operation`,
  // don't fail a case.
  expect(unwrap(outer, body)).toMatchObject({ path, args, fromWorker: false });
});

// One list and one map of orders, since both must pass unchanged. Only the `sync/` path counts as
// the background worker.
it.each([
  ['servicecontroller/syncdata', [{ operation: 'No Sale' }], false],
  ['sync/orders', { 17: { guestdata: {} } }, true],
])('hands on what %s carries without the envelope', (outer, data, fromWorker) => {
  // Here `data` is compared in full, so a `url` or `userunkid` that slipped in from the envelope
  // would fail the test.
  expect(unwrap(outer, { url: 'order/saveall', userunkid: '7', data: json(data) })).toEqual(
    expect.objectContaining({ data, fromWorker }),
  );
});
