import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server as SocketIo } from 'socket.io';
import { AppEnvironment, type SocketName } from '../../src/core/app-environment.ts';

/** Whether a connection may be opened: pages of other sites are kept out. */
export type Gate = (request: IncomingMessage) => boolean;
/** Takes over an HTTP server, and answers with the way to drop all its connections. `api` is the back office's. */
type Attach = (server: Server, allows: Gate, api: string) => () => void;

const USUAL_PORT = 8990;
/** Below the ports that the system hands out, in blocks of eight. */
const SPARE = { first: 10_000, blocks: 2699 };
/** An order with its pictures, or a long report. */
const LARGEST_MESSAGE = 20_000_000;

const declared = new Map<SocketName, Attach>();
const drops: (() => void)[] = [];

/** Where each server listens, once they have been started. */
export const socketPorts: Partial<Record<SocketName, number>> = {};
/** For the start page, beside `environment.js`. */
export const socketPortsScript = (): string => `globalThis.socketPorts = ${JSON.stringify(socketPorts)};\n`;

/** Declares a server that starts and stops with the back office. */
export function socketServer(name: SocketName, attach: Attach): void {
  declared.set(name, attach);
}

export function socketIoServer(name: SocketName): SocketIo {
  const io = new SocketIo({ serveClient: false });
  socketServer(name, (server, allows) => {
    io.attach(server, {
      cors: { origin: true },
      maxHttpBufferSize: LARGEST_MESSAGE,
      allowRequest: (request, answer) => answer(null, allows(request)),
    });
    // Closed below the protocol, like a lost line: clients come back by themselves.
    return () => io.sockets.sockets.forEach((socket) => socket.conn.close(true));
  });
  return io;
}

/** A port that follows from the back office's own, so that terminals find it again after a restart. */
function portBeside(officePort: number, name: SocketName): number {
  const usual = AppEnvironment.SOCKET_PORTS[name];
  if (officePort === USUAL_PORT) return usual;
  return SPARE.first + (officePort % SPARE.blocks) * 8 + usual - USUAL_PORT;
}

export async function startSocketServers(office: AddressInfo, allows: Gate): Promise<void> {
  const host = /^(::|0\.0\.0\.0)$/.test(office.address) ? 'localhost' : office.address;
  const api = `http://${host.includes(':') ? `[${host}]` : host}:${office.port}/index.php/`;
  for (const [name, attach] of declared) {
    const server = createServer();
    const listen = (port: number) => once(server.listen(port, office.address), 'listening');
    drops.push(attach(server, allows, api));
    await listen(portBeside(office.port, name)).catch(() => listen(0));
    socketPorts[name] = (server.address() as AddressInfo).port;
  }
}

export function dropConnections(): void {
  for (const drop of drops) drop();
}
