import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { type RawData, WebSocket, WebSocketServer } from 'ws';
import { type Channel, inProcessChannel, type OpenChannel } from './channel.ts';
import { type Log, printable } from './log.ts';
import {
  type Address,
  ALLOWED_EVENTS,
  type Group,
  idOf,
  type Message,
  parseMessage,
  REGISTRATIONS,
  ROUTES,
  wireForm,
} from './messages.ts';

export const SERVER_TAG = 'RELAY';
const HEALTH_PATH = '/qnu/healthcheck8994';
const ALLOWED_LIST = JSON.stringify(ALLOWED_EVENTS);
/** Several times the record of a banquet's order. */
const LARGEST_MESSAGE = 2_000_000;
/** A client that leaves more bytes unread is cut off; it connects again and reloads what waits. */
const MOST_UNREAD = 2 * LARGEST_MESSAGE;

export interface RelayOptions {
  log: Log;
  openChannel?: OpenChannel;
  heartbeatMs?: number;
  /** Whether a connection is taken; every one, unless given. */
  allows?: (request: IncomingMessage) => boolean;
}

interface Client {
  socket: WebSocket;
  isAlive: boolean;
  /** From the registration on. A later one replaces it. */
  registered?: { group: Group; id: string; outlet_id: string };
}

const keyOf = (group: Group, id: string) => `${group} ${id}`;

/** Where terminals, guests' phones and payment pages meet. It serves on `server`, which its owner opens. */
export class ContactlessRelayServer {
  private readonly clients = new Set<Client>();
  private readonly byKey = new Map<string, Set<Client>>();
  private readonly log: Log;
  private readonly channel: Channel;
  private readonly heartbeat: NodeJS.Timeout;

  constructor(
    server: Server,
    { log, openChannel = inProcessChannel, heartbeatMs = 30_000, allows }: RelayOptions,
  ) {
    this.log = log;
    this.channel = openChannel((text) => this.deliver(text), log);
    this.heartbeat = setInterval(() => this.checkPulses(), heartbeatMs).unref();
    const sockets = new WebSocketServer({
      noServer: true,
      maxPayload: LARGEST_MESSAGE,
      clientTracking: false,
    });
    server.on('request', (request, response) => this.answer(request, response));
    server.on('upgrade', (request, socket, head) => {
      if (allows?.(request) === false) socket.destroy();
      else sockets.handleUpgrade(request, socket, head, (client) => this.admit(client));
    });
  }

  /** Cuts every connection, as a crash would. */
  dropAll(): void {
    for (const { socket } of this.clients) socket.terminate();
  }

  close(): void {
    clearInterval(this.heartbeat);
    this.channel.close();
    this.dropAll();
  }

  private answer({ method, url }: IncomingMessage, response: ServerResponse): void {
    if (method !== 'GET' || url?.split('?')[0] !== HEALTH_PATH) return void response.writeHead(404).end();
    this.log(SERVER_TAG, 'Blank Path Connection');
    response.writeHead(200, { 'content-type': 'text/plain' }).end('hi from contactless');
  }

  private admit(socket: WebSocket): void {
    const client: Client = { socket, isAlive: true };
    this.clients.add(client);
    socket
      .on('message', (bytes: RawData) => this.take(client, (bytes as Buffer).toString()))
      .on('pong', () => (client.isAlive = true))
      .on('error', (error) => this.log(SERVER_TAG, `Connection refused: ${error.message}`))
      .on('close', () => {
        this.clients.delete(client);
        this.unregister(client);
        this.log(SERVER_TAG, 'User disconnected');
      });
  }

  private take(client: Client, text: string): void {
    const message = parseMessage(text);
    if (!message) return;
    this.log('NOTIFY', printable(message.event));
    this.log('allowedEvents', ALLOWED_LIST);
    const registration = REGISTRATIONS.get(message.event);
    if (registration) this.register(client, registration, message);
    else if (!ROUTES.has(message.event)) this.log('NOTIFY', 'Message event invalid or unknown');
    else if (maySend(client, message)) this.channel.publish(text);
    else this.log('NOTIFY', 'Message refused: its sender is not registered for it');
  }

  private register(client: Client, { group, key }: Address, { data }: Message): void {
    const id = idOf(data[key]);
    if (!id) return;
    this.unregister(client);
    client.registered = { group, id, outlet_id: printable(idOf(data['outlet_id'])) };
    const others = this.byKey.get(keyOf(group, id)) ?? new Set();
    this.byKey.set(keyOf(group, id), others.add(client));
  }

  private unregister(client: Client): void {
    if (!client.registered) return;
    const key = keyOf(client.registered.group, client.registered.id);
    const all = this.byKey.get(key);
    if (all?.delete(client) && !all.size) this.byKey.delete(key);
  }

  private deliver(text: string): void {
    const message = parseMessage(text);
    const to = ROUTES.get(message?.event)?.to;
    if (!message || !to) return;
    this.log('REDIS', '***** scanning all clients and sending *****');
    const receivers = this.byKey.get(keyOf(to.group, idOf(message.data[to.key])));
    const form = receivers && wireForm(message);
    if (!form) return;
    const bytes = Buffer.from(form);
    const line = `Sending Notification Event: ${printable(message.event)} to ${to.group}, outlet `;
    for (const { socket, registered } of receivers) {
      if (socket.bufferedAmount > MOST_UNREAD) socket.terminate();
      if (socket.readyState !== WebSocket.OPEN) continue;
      socket.send(bytes, { binary: false });
      this.log('NOTIFY', line + registered?.outlet_id);
    }
  }

  private checkPulses(): void {
    for (const client of this.clients) {
      if (client.isAlive) client.socket.ping();
      else client.socket.terminate();
      client.isAlive = false;
    }
  }
}

function maySend({ registered }: Client, { event, data }: Message): boolean {
  const from = ROUTES.get(event)?.from;
  if (!from) return true;
  return registered?.group === from.group && (!from.key || registered.id === idOf(data[from.key]));
}
