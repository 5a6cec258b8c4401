import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { OpenChannel } from './channel.ts';
import { ContactlessRelayServer, SERVER_TAG } from './contactless-relay-server.ts';
import { logTo } from './log.ts';
import { RedisChannel } from './redis-channel.ts';

const { REDIS_HOST, REDIS_PORT, RELAY_HOST, RELAY_PORT } = process.env;

const redis: OpenChannel = (receive, log) =>
  new RedisChannel(REDIS_HOST || '127.0.0.1', Number(REDIS_PORT || 6379), receive, log);

const log = logTo((text) => process.stdout.write(text));
const server = createServer();
new ContactlessRelayServer(server, { log, openChannel: REDIS_HOST || REDIS_PORT ? redis : undefined });
server.listen(Number(RELAY_PORT || 8994), RELAY_HOST, () => {
  const { port } = server.address() as AddressInfo;
  log(SERVER_TAG, `***** Contactless Notification Server listening at port :${port} *****`);
});
