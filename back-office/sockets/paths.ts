/*
 * Offers the socket ports as data and as a script, and a way to drop the connections; importing
 * cloud-print.ts is what attaches its listeners.
 */
import { controls } from '../core/controls.ts';
import { Content } from '../core/files.ts';
import './cloud-print.ts';
import './presence.ts';
import './relay.ts';
import { dropConnections, socketPorts, socketPortsScript } from './servers.ts';

controls({
  'GET sockets': () => socketPorts,
  'GET sockets.js': () => new Content('text/javascript', socketPortsScript()),
  'DELETE sockets': dropConnections,
});
