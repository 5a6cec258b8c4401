import type { OrdersWanted, ServiceMessage, SyncStart, WorkerMessage } from './sync-messages.ts';

const LAST_MESSAGES = new Set(['removeOrderFromLocal', 'syncFinished', 'error']);

/** The UI thread's part in a run. */
export interface WorkerHost {
  /** Called while the worker loads. */
  prepare(): Promise<SyncStart>;
  /** JSON text of these orders' sent forms, by key, once it is on the disk that they are being sent. */
  sentForms(keys: string[]): Promise<string>;
  apply(message: WorkerMessage): Promise<void>;
}

/**
 * Runs a new worker and has its messages applied, one after the other. Ends, with the worker stopped and
 * nothing left being applied, after the last message; fails with the host, with the worker or on `signal`.
 */
export async function runWorker(host: WorkerHost, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  const worker = new Worker(new URL('./order-sync.worker', import.meta.url), { type: 'module' });
  const post = (message: ServiceMessage) => worker.postMessage(message);
  const prepared = host.prepare();
  let applied = Promise.resolve();
  try {
    await new Promise<void>((resolve, reject) => {
      worker.addEventListener('message', ({ data: message }: MessageEvent<WorkerMessage | OrdersWanted>) => {
        if (message.action === 'sendOrders') {
          // Not behind the writes that are being applied: the next push waits for it.
          host
            .sentForms(message.keys)
            .then((data) => post({ action: 'orders', data }))
            .catch(reject);
          return;
        }
        applied = applied.then(() => host.apply(message));
        applied.catch(reject);
        if (LAST_MESSAGES.has(message.action)) resolve();
      });
      worker.addEventListener('error', (event) => {
        event.preventDefault();
        reject(new Error(`The sync worker failed: ${event.message || 'it could not be loaded'}`));
      });
      signal.addEventListener('abort', () => reject(signal.reason));
      prepared.then((data) => post({ action: 'startProcess', data })).catch(reject);
    });
  } finally {
    worker.terminate();
    // A hotel posting that is under way must be over before the next run begins.
    await prepared.catch(() => undefined);
    await applied;
  }
}
