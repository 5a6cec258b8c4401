import { ContactlessRelayServer } from '../../relay/contactless-relay-server.ts';
import { knownTo } from '../../relay/token-check.ts';
import { socketServer } from './servers.ts';

socketServer('contactlessNotification', (server, allows, api) => {
  const relay = new ContactlessRelayServer(server, { log: () => undefined, allows, admits: knownTo(api) });
  return () => relay.dropAll();
});
