/*
 * Runs the back office against a small TCP server that plays a real printer, and checks what
 * reaches it and what the sender is told.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { startBackOffice } from '../../scripts/back-office.js';

it('sends the bytes for a named printer to its address, without the caption', async ({ skip }) => {
  // An address of its own, since the port is fixed and other runs may go on beside this one.
  const address = `127.9.${(process.pid >> 8) & 0xff}.${(process.pid & 0x7f) + 1}`;
  const got: string[] = [];
  const printer = createServer({ allowHalfOpen: true }, (socket) => {
    // The printer answers once the sender has ended, which allowHalfOpen permits; 'paper low' must
    // not show up in the reply.
    socket.on('data', (bytes) => got.push(String(bytes))).on('end', () => socket.end('paper low'));
  });
  await once(printer.listen(9100, address), 'listening').catch(() =>
    skip('This system has one loopback address.'),
  );
  const { url, stop } = await startBackOffice('--seed', 'empty', '--printer', `Kitchen=${address}`);
  onTestFinished(stop);
  const send = async () => {
    // With bytes=4 the body is split: 'dots' goes to the printer, 'caption' does not.
    const reply = await fetch(`${url}/dev/tcp?name=Kitchen&bytes=4`, {
      method: 'POST',
      headers: { origin: url },
      body: 'dotscaption',
    });
    return [reply.status, await reply.text()];
  };

  expect(await send()).toEqual([204, '']);
  expect(got).toEqual(['dots']);
  // Once the server has closed, nothing listens at the address, so the same request gives 502.
  await once(printer.close(), 'close');
  expect(await send()).toEqual([502, '']);
});
