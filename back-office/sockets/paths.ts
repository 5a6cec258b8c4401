import { controls } from '../core/controls.ts';
import './cloud-print.ts';
import './presence.ts';
import './relay.ts';
import { dropConnections, socketPorts } from './servers.ts';

controls({
  'GET sockets': () => socketPorts,
  'DELETE sockets': dropConnections,
});
