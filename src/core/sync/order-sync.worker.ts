import type { StartMessage, WorkerMessage } from './sync-messages.ts';
import { OrderSyncWorker } from './sync-run.ts';

const send = (message: WorkerMessage) => postMessage(message);

addEventListener('message', ({ data: message }: MessageEvent<StartMessage>) => {
  if (message.action === 'startProcess') void new OrderSyncWorker(message.data, send).run();
  else send({ action: 'no-action', data: 'no action was performed' });
});
