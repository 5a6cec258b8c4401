import { io, type Socket } from 'socket.io-client';
import { onTestFinished } from 'vitest';

/** Somebody else on one of the socket servers, until the test ends. */
export async function otherTerminal(url: string): Promise<Socket> {
  const socket = io(url, { forceNew: true });
  onTestFinished(() => void socket.disconnect());
  await heard(socket, 'connect');
  return socket;
}

export const heard = <T>(socket: Socket, event: string) =>
  new Promise<T>((resolve) => socket.once(event, resolve));
