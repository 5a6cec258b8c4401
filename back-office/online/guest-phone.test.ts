/*
 * Tests that a guest's two orders at one table end up in one running folio when terminals need not
 * confirm them.
 */
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--history', '0');

it("stores a guest's order and his addition at once where no terminal has to confirm them", async () => {
  await terminal.demo('play', { as: 'guest', do: 'enable' });
  // Enabling sets this to '1', so the change has to come after it.
  const other = { orderconfirmusingterminal: '0' };
  await terminal.demo('table/outlet', { set: { outletconfiglist: { other } } });
  const order = () => terminal.demo('play', { as: 'guest', do: 'order', place: 'Table 7' });
  const { foliounkid } = (await order()) as unknown as Record<string, string>;
  // The same number shows that the second order joined the first.
  expect(await order()).toMatchObject({ foliounkid });
  expect(await terminal.demo(`table/folio?foliounkid=${foliounkid}`)).toMatchObject([
    { state: 'running', guestdata: { ordertype: 'DINEIN' }, orderdata: [{ quantity: 4 }, { quantity: 2 }] },
  ]);
});
