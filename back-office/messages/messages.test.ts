import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--history', '0');

const send = (operation: string, data: unknown) =>
  terminal.post(`servicecontroller/${operation}`, { data: JSON.stringify(data) });

beforeEach(() => terminal.login('manager'));

it('addresses guest messages from their order', async () => {
  const [{ foliounkid }] = await terminal.demo('table/folio');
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

it('reports an e-invoice only with its receipt number, and its cancellation', async () => {
  expect(await send('sendportaldata', { guestdata: {} })).toMatchObject({ status: 'error' });
  const invoice = await send('sendportaldata', { guestdata: { receiptno: 'R7', gstin_number: 'GB1' } });
  expect(invoice).toMatchObject({ result: 'R7', data: { status: 'success' } });
  await send('docancelirn', { foliounkids: ['5', '6'] });
  expect(await terminal.demo('outbox')).toMatchObject([
    { text: 'Receipt R7 for GB1' },
    { text: 'Orders 5, 6' },
  ]);
});
