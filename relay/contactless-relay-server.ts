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
/** Of a client's messages that the channel hasn't taken. While there are more, nothing is read from it. */
const MOST_UNSENT = 200;
/** Read in a second from whoever isn't a terminal: more than a phone or a payment page has to say. */
const MOST_OF_STRANGERS = 20;
/** Every so many characters count as one more of them. */
const USUAL_LENGTH = 100_000;

export interface RelayOptions {
  log: Log;
  openChannel?: OpenChannel;
  heartbeatMs?: number;
  /** Whether a connection is taken; every one, unless given. */
  allows?: (request: IncomingMessage) => boolean;
  /** Whether a terminal's registration is; every one, unless given. */
  admits?: Admits;
}

/** `data` are those of the registration. Once its client is gone, nobody needs the answer. */
export type Admits = (data: Message['data'], isThere?: () => boolean) => Promise<boolean>;

interface Client {
  socket: WebSocket;
  isAlive: boolean;
  /** What it has sent while it is held: a pause of the socket lets through what had arrived. */
  waiting: string[];
  unsent: number;
  /** How many of its messages were taken in this second. */
  taken: number;
  /** From the question whether this is a terminal, until it is one. What comes for it meanwhile waits. */
  verdict?: Promise<boolean>;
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
  private readonly admits?: Admits;

  constructor(
    server: Server,
    { log, openChannel = inProcessChannel, heartbeatMs = 30_000, allows, admits }: RelayOptions,
  ) {
    this.log = log;
    this.admits = admits;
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
    const client: Client = { socket, isAlive: true, waiting: [], unsent: 0, taken: 0 };
    this.clients.add(client);
    socket
      .on('message', (bytes: RawData) => {
        client.waiting.push((bytes as Buffer).toString());
        this.proceed(client);
      })
      .on('pong', () => (client.isAlive = true))
      .on('error', (error) => this.log(SERVER_TAG, `Connection refused: ${error.message}`))
      .on('close', () => {
        this.clients.delete(client);
        this.unregister(client);
        this.log(SERVER_TAG, 'User disconnected');
      });
  }

  /** Reads from the client only as fast as what it sends can be dealt with. */
  private proceed(client: Client): void {
    while (client.waiting.length && !isHeld(client)) this.take(client, client.waiting.shift()!);
    const { socket } = client;
    if (isHeld(client) === socket.isPaused) return;
    if (socket.isPaused) socket.resume();
    else socket.pause();
  }

  private take(client: Client, text: string): void {
    if (!client.taken) {
      setTimeout(() => {
        client.taken = 0;
        this.proceed(client);
      }, 1000).unref();
    }
    client.taken += 1 + Math.floor(text.length / USUAL_LENGTH);
    const message = parseMessage(text);
    if (!message) return;
    this.log('NOTIFY', printable(message.event));
    this.log('allowedEvents', ALLOWED_LIST);
    const registration = REGISTRATIONS.get(message.event);
    if (registration) this.register(client, registration, message);
    else if (!ROUTES.has(message.event)) this.log('NOTIFY', 'Message event invalid or unknown');
    else if (maySend(client, message)) this.publish(client, text);
    else this.log('NOTIFY', 'Message refused: its sender is not registered for it');
  }

  private publish(client: Client, text: string): void {
    client.unsent++;
    this.channel.publish(text, () => {
      if (client.unsent-- === MOST_UNSENT) this.proceed(client);
    });
  }

  private register(client: Client, { group, key }: Address, { data }: Message): void {
    const id = idOf(data[key]);
    if (!id) return;
    this.unregister(client);
    client.registered = { group, id, outlet_id: printable(idOf(data['outlet_id'])) };
    const others = this.byKey.get(keyOf(group, id)) ?? new Set();
    this.byKey.set(keyOf(group, id), others.add(client));
    if (group !== 'veltra' || !this.admits) return;
    const isThere = () => client.socket.readyState === WebSocket.OPEN;
    client.verdict = this.judge(client, this.admits(data, isThere));
  }

  /** Who isn't a terminal is cut off, so that a real one notices, and tries again. */
  private async judge(client: Client, asked: Promise<boolean>): Promise<boolean> {
    let problem = 'the back office does not know its token';
    const isGood = await asked.catch((error: unknown) => {
      problem = `the back office could not be asked (${printable(String(error))})`;
      return false;
    });
    if (isGood) {
      client.verdict = undefined;
      this.proceed(client);
    } else {
      this.log('NOTIFY', `Registration refused: ${problem}`);
      client.socket.terminate();
    }
    return isGood;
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
    for (const client of receivers) {
      if (client.verdict) void client.verdict.then((isGood) => isGood && this.send(client, bytes, line));
      else this.send(client, bytes, line);
    }
  }

  private send({ socket, registered }: Client, bytes: Buffer, line: string): void {
    if (socket.bufferedAmount > MOST_UNREAD) socket.terminate();
    if (socket.readyState !== WebSocket.OPEN) return;
    socket.send(bytes, { binary: false });
    this.log('NOTIFY', line + registered?.outlet_id);
  }

  private checkPulses(): void {
    for (const client of this.clients) {
      // Its answer to the last ping is among what isn't read.
      if (client.socket.isPaused) continue;
      if (client.isAlive) client.socket.ping();
      else client.socket.terminate();
      client.isAlive = false;
    }
  }
}

function isHeld({ verdict, unsent, taken, registered }: Client): boolean {
  const mayHurry = registered?.group === 'veltra';
  return !!verdict || unsent >= MOST_UNSENT || (taken >= MOST_OF_STRANGERS && !mayHurry);
}

function maySend({ registered }: Client, { event, data }: Message): boolean {
  const from = ROUTES.get(event)?.from;
  if (!from) return true;
  return registered?.group === from.group && (!from.key || registered.id === idOf(data[from.key]));
}
