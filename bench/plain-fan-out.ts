// The least that two servers on one Redis can do for the relay's main job, with the same log lines.
import { Redis } from 'ioredis';
import { type WebSocket, WebSocketServer } from 'ws';
import { logTo } from '../relay/log.ts';
import { ALLOWED_EVENTS } from '../relay/messages.ts';

const { REDIS_HOST, REDIS_PORT, RELAY_HOST, RELAY_PORT } = process.env;
const log = logTo((text) => process.stdout.write(text));
/**
 * Serialised once, because it is logged with each message.
 */
const allowed = JSON.stringify(ALLOWED_EVENTS);
/**
 * Two connections, because one that has subscribed can no longer publish.
 */
const [publisher, subscriber] = [1, 2].map(() => new Redis(Number(REDIS_PORT), REDIS_HOST!));
/**
 * Holds the sockets of this process only; orders go through Redis to reach those of the other one.
 */
const outlets = new Map<number, WebSocket[]>();
const read = (text: string) =>
  JSON.parse(text) as { event: string; data: { outlet_id: number; outletunkid: number } };

new WebSocketServer({ host: RELAY_HOST, port: Number(RELAY_PORT) }).on('connection', (socket) => {
  socket.on('message', (bytes: Buffer) => {
    const text = bytes.toString();
    const { event, data } = read(text);
    log('NOTIFY', event);
    log('allowedEvents', allowed);
    // An order is not delivered here. It comes back from Redis to each subscriber, this process
    // included, and each then serves its own sockets. Whatever is not an order counts as a
    // registration.
    if (event === 'new_order') publisher.publish('orders', text).catch(console.error);
    else outlets.set(data.outlet_id, [...(outlets.get(data.outlet_id) ?? []), socket]);
  });
});

subscriber.on('message', (channel: string, text: string) => {
  log('REDIS', `***** Redis new message received from channel: ${channel} *****`);
  log('REDIS', '***** scanning all clients and sending *****');
  const { event, data } = read(text);
  // Made once for all sockets of the outlet. `binary: false` is needed for a text frame, since a
  // Buffer would otherwise go out as a binary one.
  const bytes = Buffer.from(text);
  for (const socket of outlets.get(data.outletunkid) ?? []) {
    socket.send(bytes, { binary: false });
    log('NOTIFY', `Sending Notification Event: ${event} to veltra, outlet ${data.outletunkid}`);
  }
});
await subscriber.subscribe('orders');
log('REDIS', 'Redis client connected');
