import { ContactlessRelayServer } from '../../relay/contactless-relay-server.ts';
import { socketServer } from './servers.ts';

socketServer('contactlessNotification', (server, allows) => {
  const relay = new ContactlessRelayServer(server, { log: () => undefined, allows });
  return () => relay.dropAll();
});
