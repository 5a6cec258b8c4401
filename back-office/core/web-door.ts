import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Content } from './files.ts';

/*
 * Terminals do their reports and their inventory in the web build. Tabs of one origin share the record store, so that
 * build is served on a port of its own: the same back office and the same files, but for the platform's setting.
 */

export const WEB_PLATFORM = new Content('text/javascript', "globalThis.PLATFORM = 'web';\n");

let port: number | undefined;

export async function openWebDoor(server: Server, host: string | undefined): Promise<void> {
  await once(server.listen(0, host), 'listening');
  ({ port } = server.address() as AddressInfo);
}

/** For a caller who reached the back office at `origin`; nothing when there is no application to serve. */
export const webOrigin = (origin: string): string | undefined =>
  port ? `http://${new URL(origin).hostname}:${port}` : undefined;

/** A file of the application from the development server; nothing when that has none or isn't running. */
export async function developmentFile(
  server: string,
  { pathname, search }: URL,
): Promise<Content | undefined> {
  const reply = await fetch(`${server}${pathname}${search}`).catch(() => undefined);
  return reply?.ok
    ? new Content(reply.headers.get('content-type') ?? '', Buffer.from(await reply.arrayBuffer()))
    : undefined;
}
