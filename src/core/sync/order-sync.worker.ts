import type { OrdersWanted, ServiceMessage, WorkerMessage } from './sync-messages.ts';
import { OrderSyncWorker } from './sync-run.ts';

const send = (message: WorkerMessage | OrdersWanted) => postMessage(message);

/** Requests for orders are answered in their order. */
const awaited: ((sentForms: string) => void)[] = [];

function askForOrders(keys: string[]): Promise<string> {
  send({ action: 'sendOrders', keys });
  return new Promise((resolve) => awaited.push(resolve));
}

addEventListener('message', ({ data: message }: MessageEvent<ServiceMessage>) => {
  if (message.action === 'startProcess') void new OrderSyncWorker(message.data, send, askForOrders).run();
  else if (message.action === 'orders') awaited.shift()?.(message.data);
  else send({ action: 'no-action', data: 'no action was performed' });
});
