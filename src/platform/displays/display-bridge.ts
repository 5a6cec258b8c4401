// Without a shell or a phone's sockets, the displays are the test devices of the server that `npm start` runs.
import { post } from '../printing/printer-bridge.ts';

let last: Promise<unknown> = Promise.resolve();

/** Whether the display took it. Messages arrive in the order of the calls. */
export function sendToTestDisplay(
  message: { display: 'customer' | 'pole' } & Record<string, unknown>,
): Promise<boolean> {
  const body = new Blob([JSON.stringify(message)]);
  return (last = last
    .then(() => post('display', body))
    .then(
      () => true,
      () => false,
    ));
}
