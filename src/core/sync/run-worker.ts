import type { StartMessage, SyncStart, WorkerMessage } from './sync-messages.ts';

const LAST_MESSAGES = new Set(['removeOrderFromLocal', 'syncFinished', 'error']);

/**
 * Runs a new worker and hands its messages to `apply`, one after the other. Ends, with the worker stopped and
 * nothing left being applied, after the last message; fails with `apply`, with the worker or on `signal`.
 */
export async function runWorker(
  start: SyncStart,
  apply: (message: WorkerMessage) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  signal.throwIfAborted();
  const worker = new Worker(new URL('./order-sync.worker', import.meta.url), { type: 'module' });
  let applied = Promise.resolve();
  try {
    await new Promise<void>((resolve, reject) => {
      worker.addEventListener('message', ({ data: message }: MessageEvent<WorkerMessage>) => {
        applied = applied.then(() => apply(message));
        applied.catch(reject);
        if (LAST_MESSAGES.has(message.action)) resolve();
      });
      worker.addEventListener('error', (event) => {
        event.preventDefault();
        reject(new Error(`The sync worker failed: ${event.message || 'it could not be loaded'}`));
      });
      signal.addEventListener('abort', () => reject(signal.reason));
      worker.postMessage({ action: 'startProcess', data: start } satisfies StartMessage);
    });
  } finally {
    worker.terminate();
    await applied;
  }
}
