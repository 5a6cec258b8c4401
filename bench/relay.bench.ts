/*
 * Floods two relay instances on one Redis with orders and compares the deliveries per second with
 * those of a plain fan-out under the same load. Each outlet has ten sockets, five on either
 * instance, so every order has receivers on both and should arrive ten times. The count of lost
 * deliveries rests on that number.
 */
import type { WebSocket } from 'ws';
import { connect, startRedis, startRelay } from '../relay/servers.fixture.ts';
import { median } from './figures.ts';
import type { Row } from './row.ts';

const OUTLETS = 200;
const TERMINALS = 10;
const MESSAGES = 20_000;
const IN_FLIGHT = 800;
const ROUNDS = 3;
const GIVE_UP_MS = 60_000;

/** Sends as fast as the deliveries come in; resolves with the number of those that did. */
function flood(sockets: WebSocket[], messages: number): Promise<number> {
  const remark = 'x'.repeat(450);
  let [sent, delivered] = [0, 0];
  const send = () => {
    const data = { outletunkid: sent % OUTLETS, remark };
    // 7 shares no factor with 2,000, so all sockets take their turn at sending, and both instances
    // get orders. The sender need not belong to the outlet: message 1 is for outlet 1 but leaves
    // from socket 7, which is registered for outlet 0.
    sockets[(sent++ * 7) % sockets.length].send(JSON.stringify({ event: 'new_order', data }));
  };
  return new Promise((resolve) => {
    // If deliveries are lost the full count is never reached; after a minute the promise gives
    // what did arrive, so a loss becomes a figure instead of a hang.
    const timer = setTimeout(() => resolve(delivered), GIVE_UP_MS);
    const count = () => {
      // Ten deliveries make up one message, so every tenth releases a new one. That keeps about
      // 800 under way, however fast the relay is.
      if (++delivered % TERMINALS === 0 && sent < messages) send();
      if (delivered < messages * TERMINALS) return;
      clearTimeout(timer);
      resolve(delivered);
    };
    // The same sockets serve two floods, and the counter of the first must not run on in the
    // second.
    for (const socket of sockets) socket.removeAllListeners('message').on('message', count);
    while (sent < IN_FLIGHT) send();
  });
}

async function measure(program?: string): Promise<{ rate: number; lost: number }> {
  const redis = await startRedis();
  const relays = [await startRelay(redis, program), await startRelay(redis, program)];
  const sockets: WebSocket[] = [];
  try {
    for (let n = 0; n < OUTLETS * TERMINALS; n++) {
      const outlet_id = Math.floor(n / TERMINALS);
      sockets.push(await connect(relays[n % 2].port, 'veltra_reg_outlet', { outlet_id }));
    }
    // 5,000 messages to warm up, left out of the rate.
    await flood(sockets, MESSAGES / 4);
    const start = performance.now();
    const delivered = await flood(sockets, MESSAGES);
    return { rate: (1000 * delivered) / (performance.now() - start), lost: MESSAGES * TERMINALS - delivered };
  } finally {
    for (const socket of sockets) socket.terminate();
    await Promise.all([...relays, redis].map((server) => server.kill()));
  }
}

export default async function relay(): Promise<Row[]> {
  const [ours, plain] = [[], []] as Awaited<ReturnType<typeof measure>>[][];
  // The two programs take turns, so that a slow spell of the machine does not fall on one alone.
  for (let round = 0; round < ROUNDS; round++) {
    ours.push(await measure());
    plain.push(await measure('bench/plain-fan-out.ts'));
  }
  const [value, besideValue] = [ours, plain].map((runs) => median(runs.map(({ rate }) => rate)));
  const lost = ours.reduce((sum, run) => sum + run.lost, 0);
  return [
    {
      measured: 'Deliveries to 2,000 connections, two instances',
      value,
      beside: 'a plain fan-out',
      besideValue,
      unit: '/s',
      goal: '80 % of its speed',
      met: value >= 0.8 * besideValue,
    },
    { measured: 'Deliveries lost', value: lost, unit: '', goal: 'none', met: lost === 0 },
  ];
}
