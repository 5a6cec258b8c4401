import { NotReached } from './printer-bridge.ts';

/** Most printers serve one connection at a time, and refuse any other while they print. */
const PAUSES_MS = [500, 1000, 2000];

/** Tries again while the printer refuses the connection. What may have got bytes is never sent again. */
export async function whenFree(send: () => Promise<void>): Promise<void> {
  for (const pause of PAUSES_MS) {
    try {
      return await send();
    } catch (error) {
      if (!(error instanceof NotReached)) throw error;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
  return send();
}
