import { inject, NgZone } from '@angular/core';
import { parseJson } from '../../core/records/values.ts';
import type { ChannelNotice } from './online-topics.ts';

export interface SocketMessage {
  event?: string;
  data?: unknown;
}

interface Listener {
  /** `again`: after the line had been lost. */
  opened(again: boolean): void;
  /** Outside Angular's zone: whoever can reach the server can send without end, and the screen would be checked each time. */
  received(message: SocketMessage): void;
  lost(notice: ChannelNotice): void;
}

const RETRIES = 3;
const RETRY_STEP_S = 10;

/**
 * A WebSocket that is tried again after 10, 20 and 30 seconds, and then every 30, when it also offers a reload. Made
 * where `inject` works.
 */
export class NoticeSocket {
  private readonly address: () => string;
  private readonly listener: Listener;
  private readonly zone = inject(NgZone);
  private socket?: WebSocket;
  private losses = 0;
  private retry?: ReturnType<typeof setTimeout>;

  constructor(address: () => string, listener: Listener) {
    this.address = address;
    this.listener = listener;
  }

  start(): void {
    this.stop();
    this.connect();
  }

  stop(): void {
    this.losses = 0;
    this.hangUp();
  }

  /** Tries at once, if the line is lost. */
  revive(): void {
    if (this.losses) this.connect();
  }

  /** False while it isn't open. */
  send(message: object): boolean {
    if (this.socket?.readyState !== WebSocket.OPEN) return false;
    this.socket.send(JSON.stringify(message));
    return true;
  }

  private hangUp(): void {
    clearTimeout(this.retry);
    if (this.socket) Object.assign(this.socket, { onopen: null, onmessage: null, onclose: null }).close();
    this.socket = undefined;
  }

  private connect(): void {
    this.hangUp();
    const socket = (this.socket = new WebSocket(this.address()));
    socket.onopen = () => {
      const again = this.losses > 0;
      this.losses = 0;
      this.listener.opened(again);
    };
    this.zone.runOutsideAngular(() => {
      socket.onmessage = ({ data }) => {
        const message = parseJson<SocketMessage>(String(data));
        if (typeof message === 'object') this.listener.received(message);
      };
    });
    // However it ends: a server that restarts says good-bye politely.
    socket.onclose = () => this.onLoss();
  }

  /** Goes on trying under the card that offers a reload: an outage may last as long as it likes. */
  private onLoss(): void {
    this.losses++;
    const retryingIn = Math.min(this.losses, RETRIES) * RETRY_STEP_S;
    this.retry = setTimeout(() => this.connect(), retryingIn * 1000);
    if (this.losses <= RETRIES) {
      this.listener.lost({
        type: 'socket_connection_closed',
        data: { retryingIn },
        retryNow: () => this.revive(),
      });
    } else if (this.losses === RETRIES + 1) {
      this.listener.lost({ type: 'ask_system_reload', data: {}, reloadSystem: () => location.reload() });
    }
  }
}
