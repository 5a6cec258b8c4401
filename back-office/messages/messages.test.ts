/*
 * Tests guest notifications and e-invoices through the terminal's calls, reading the results from
 * the demo's outbox and tables. Both tests take the first stored order, and both compare the
 * outbox as a whole, so each needs an outbox without messages of the other.
 */
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--history', '0');

const send = (operation: string, data: unknown) =>
  terminal.post(`servicecontroller/${operation}`, { data: JSON.stringify(data) });

beforeEach(() => terminal.login('manager'));

it('addresses guest messages from their order', async () => {
  const [{ foliounkid }] = await terminal.demo('table/folio');
  // The messages below carry no address, so the ones expected in the outbox can only come from
  // here.
  const guestdata = { email: 'ann@mail.example', mobile: '2025550100' };
  await terminal.demo('table/folio', { where: { foliounkid }, set: { guestdata } });
  const messages = ['EMAIL', 'SMS'].map((notificationthrough) => ({
    notificationthrough,
    linkmasterunkid: foliounkid,
    request: 'Thank you',
  }));

  await send('sendNotification', messages);
  expect(await terminal.demo('outbox')).toMatchObject([
    { channel: 'EMAIL', to: guestdata.email, text: 'Thank you' },
    { channel: 'SMS', to: guestdata.mobile, text: 'Thank you' },
  ]);
});

it('reports an e-invoice only with its receipt number, keeps the answer, and cancels it', async () => {
  const [{ foliounkid }] = await terminal.demo('table/folio');
  // Without `receiptno` the report is an error and leaves no message in the outbox, as the list at
  // the end shows.
  expect(await send('sendportaldata', { guestdata: { foliounkid } })).toMatchObject({ status: 'error' });
  const guestdata = { foliounkid, receiptno: 'R7', gstin_number: 'GB1' };
  const invoice = await send('sendportaldata', { guestdata });
  expect(invoice).toMatchObject({ result: 'R7', data: { status: 'success' } });
  // Checks just the length, 64 characters.
  const FISCAL = { irn: expect.stringMatching(/^.{64}$/) as string };
  const stored = await terminal.demo(`table/folio?foliounkid=${String(foliounkid)}`);
  expect(stored).toMatchObject([{ guestdata: { FISCAL } }]);
  await send('docancelirn', { foliounkids: ['5', '6'] });
  expect(await terminal.demo('outbox')).toMatchObject([
    { text: 'Receipt R7 for GB1' },
    { text: 'Orders 5, 6' },
  ]);
});
