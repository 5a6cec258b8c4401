import { Turns } from './turns.ts';

/** Whoever is there answers or refuses sooner. */
const SILENCE_MS = 1000;
const REST_MS = 30_000;

const turns = new Turns();
/** By address: until when nobody asks again. */
const silent = new Map<string, number>();

/**
 * The phone's plugin connects on the one thread that serves all plugins, so an address where nobody answers holds up
 * Bluetooth, the databases and every other printer. It is left alone for a while.
 */
export const connectOnPhone = (ipAddress: string, port: number): Promise<number> =>
  turns.take('the thread', async () => {
    const start = performance.now();
    if (start < (silent.get(ipAddress) ?? 0)) throw new Error(`${ipAddress} gave no answer a moment ago`);
    const { TcpSocket } = await import('capacitor-tcp-socket');
    try {
      const { client } = await TcpSocket.connect({ ipAddress, port });
      if (client >= 0) return client;
      throw new Error(`No connection to ${ipAddress}`);
    } catch (error) {
      const now = performance.now();
      if (now - start > SILENCE_MS) silent.set(ipAddress, now + REST_MS);
      throw error;
    }
  });
