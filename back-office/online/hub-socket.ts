import type { IncomingMessage } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { outlets } from '../company/tables.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { socketServer } from '../sockets/servers.ts';

const LARGEST_MESSAGE = 10_000;

/** The hub id for which each terminal has registered. */
const terminals = new Map<WebSocket, string>();

socketServer('morvelNotification', (server, allows) => {
  const verifyClient = ({ req }: { req: IncomingMessage }) => allows(req);
  const hub = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE, verifyClient });
  server.on('upgrade', (request, socket, head) => hub.handleUpgrade(request, socket, head, serve));
  return () => hub.clients.forEach((client) => client.terminate());
});

function serve(socket: WebSocket): void {
  socket.on('message', (bytes: Buffer) => {
    const { event, outlet_id } = asFields(parsed(bytes.toString()));
    if (event === 'reg_outlet' && outlet_id) terminals.set(socket, asText(outlet_id));
  });
  socket.on('close', () => terminals.delete(socket));
  socket.on('error', () => socket.terminate());
}

/** Tells the terminals of an outlet. It goes out after the running request, whatever becomes of that: call it last. */
export function notifyOutlet(outletunkid: string, event: string, data: object): void {
  const [hubId, message] = [outlets.get(outletunkid)?.morvel_ref_id, JSON.stringify({ event, data })];
  setImmediate(() => terminals.forEach((registered, socket) => registered === hubId && socket.send(message)));
}
