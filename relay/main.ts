/*
 * Starts the relay as a process: reads its settings from the environment, gives the HTTP server to
 * `ContactlessRelayServer` and listens, on port 8994 unless told otherwise. Redis and the token
 * check are both optional and depend on which settings are there.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { OpenChannel } from './channel.ts';
import { ContactlessRelayServer, SERVER_TAG } from './contactless-relay-server.ts';
import { logTo } from './log.ts';
import { RedisChannel } from './redis-channel.ts';
import { knownTo } from './token-check.ts';

const { BACK_OFFICE, REDIS_HOST, REDIS_PORT, RELAY_HOST, RELAY_PORT } = process.env;

const redis: OpenChannel = (receive, log) =>
  new RedisChannel(REDIS_HOST || '127.0.0.1', Number(REDIS_PORT || 6379), receive, log);

/** In bytes. What is logged faster than it is read would fill the memory. */
const MOST_UNREAD_LOG = 4_000_000;

/**
 * Text that comes while 4,000,000 bytes or more are unread is dropped, not kept for later.
 */
const log = logTo((text) => process.stdout.writableLength < MOST_UNREAD_LOG && process.stdout.write(text));
const server = createServer();
// One of the two Redis settings is enough; the other takes its default.
new ContactlessRelayServer(server, {
  log,
  openChannel: REDIS_HOST || REDIS_PORT ? redis : undefined,
  admits: BACK_OFFICE ? knownTo(BACK_OFFICE) : undefined,
});
server.on('error', ({ code, message, port }: NodeJS.ErrnoException & { port?: number }) => {
  const isTaken = code === 'EADDRINUSE';
  console.error(isTaken ? `Port ${port} is taken: the demo back office has a relay of its own.` : message);
  process.exit(1);
});
server.listen(Number(RELAY_PORT || 8994), RELAY_HOST, () => {
  const { port } = server.address() as AddressInfo;
  log(SERVER_TAG, `***** Contactless Notification Server listening at port :${port} *****`);
});
