import { inject, NgZone } from '@angular/core';
import type { ManagerOptions, Socket } from 'socket.io-client';

/** By event. `connect` comes at every connection, the first and each later one; `disconnect` when one is lost. */
export type SocketHandlers = Record<string, (payload: never) => unknown>;

/** News older than this would only mislead. */
const WORTH_SENDING_MS = 10_000;

/** One Socket.IO connection that comes back by itself. Made where `inject` works. */
export class SocketLink {
  private readonly zone = inject(NgZone);
  private socket?: Socket;
  /** Counts `open` and `close`, so that an opening which was overtaken gives up. */
  private turn = 0;
  private readonly waiting = new Set<() => void>();

  get connected(): boolean {
    return this.socket?.connected ?? false;
  }

  async open(url: string, handlers: SocketHandlers, options: Partial<ManagerOptions> = {}): Promise<void> {
    this.hangUp();
    const turn = this.turn;
    const { io } = await import('socket.io-client');
    if (turn !== this.turn) return;
    // Heartbeats and attempts to reconnect change nothing on the screen.
    const socket = this.zone.runOutsideAngular(() => io(url, { ...options, forceNew: true }));
    this.socket = socket;
    for (const [event, handle] of Object.entries(handlers))
      socket.on(event, (payload) => void this.zone.runGuarded(() => handle(payload as never)));
    // After the handler that signs in, because the server must know who is speaking.
    socket.on('connect', () => this.waiting.forEach((proceed) => proceed()));
  }

  close(): void {
    this.hangUp();
    this.waiting.clear();
  }

  /** Whether the connection is there, or comes within `ms`. */
  ready(ms: number): Promise<boolean> {
    if (this.connected) return Promise.resolve(true);
    return new Promise((resolve) => {
      const end = (connected: boolean) => {
        clearTimeout(timer);
        this.waiting.delete(proceed);
        resolve(connected);
      };
      const proceed = () => end(true);
      const timer = this.zone.runOutsideAngular(() => setTimeout(end, ms, false));
      this.waiting.add(proceed);
    });
  }

  /** Without a connection the message waits a few seconds for one. False when it was dropped. */
  async send(event: string, ...payload: unknown[]): Promise<boolean> {
    if (!this.connected && !(await this.ready(WORTH_SENDING_MS))) return false;
    return !!this.socket?.emit(event, ...payload);
  }

  /** The next `answerEvent` after the question; undefined when none comes within `ms`. */
  ask<Answer>(event: string, payload: unknown, answerEvent: string, ms: number): Promise<Answer | undefined> {
    return new Promise((resolve) => {
      const end = (answer?: Answer) => {
        clearTimeout(timer);
        this.socket?.off(answerEvent, end);
        resolve(answer);
      };
      const timer = setTimeout(end, ms);
      void this.ready(ms).then((ready) => ready && this.socket?.on(answerEvent, end).emit(event, payload));
    });
  }

  /** After a sleep a connection may be dead, and not know it yet. False when there has been none. */
  renew(): boolean {
    return !!this.socket?.disconnect().connect();
  }

  private hangUp(): void {
    this.turn++;
    this.socket?.off().disconnect();
    this.socket = undefined;
  }
}
