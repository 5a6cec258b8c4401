import { inject, Injectable, NgZone } from '@angular/core';
import { DesktopShell } from '../desktop-shell.ts';
import { hasPhoneBridge } from '../native-bridges.ts';
import { connectOnPhone } from '../printing/phone-connection.ts';
import { sendToTestDisplay } from './display-bridge.ts';

export interface DisplayEvents {
  connected(): void;
  received(text: string): void;
  /** The attempt has failed, or the connection has ended. */
  lost(): void;
}

export interface DisplayConnection {
  send(text: string): void;
  /** No event comes after it. */
  close(): void;
}

const READ_WAIT_S = 1;
/** On iOS a read holds up the plugin's other calls, so it mustn't be reading all the time. */
const READ_EVERY_MS = 2000;

/** One TCP connection to a customer display: through the desktop shell, the phone's plugin, or else the bridge. */
@Injectable({ providedIn: 'root' })
export class DisplaySocket {
  private readonly shell = inject(DesktopShell);
  private readonly zone = inject(NgZone);

  open(ip: string, port: number, listener: DisplayEvents): DisplayConnection {
    const ending = new AbortController();
    const { signal } = ending;
    const tell = (event: () => void) => void (signal.aborted || this.zone.run(event));
    const events: DisplayEvents = {
      connected: () => tell(() => listener.connected()),
      received: (text) => tell(() => listener.received(text)),
      lost: () => tell(() => listener.lost()),
    };
    const road = hasPhoneBridge() ? overPhone : overBridge;
    const send = this.shell.available
      ? this.overShell(ip, port, events, signal)
      : this.zone.runOutsideAngular(() => road(ip, port, events, signal));
    return { send, close: () => ending.abort() };
  }

  private overShell(
    ip: string,
    port: number,
    events: DisplayEvents,
    signal: AbortSignal,
  ): (text: string) => void {
    let isUp = false;
    const lost = () => {
      isUp = false;
      events.lost();
    };
    const stops = [
      this.shell.on('cds-connected', () => {
        isUp = true;
        events.connected();
      }),
      this.shell.on<{ message: ArrayLike<number> }>('cds-new-message', ({ message }) =>
        events.received(new TextDecoder().decode(new Uint8Array(message))),
      ),
      this.shell.on('cds-connection-error', lost),
      // Until then it is the end of the connection before, which may have been to the same display.
      this.shell.on('cds-connection-closed', () => isUp && lost()),
    ];
    signal.addEventListener('abort', () => {
      for (const stop of stops) stop();
      if (isUp) this.shell.send('close-cds-connection');
    });
    this.shell.send('connect-cds-server', { ip, port });
    return (data) => void this.shell.send('cds-message', { data });
  }
}

/** The plugin has no event for received data: it is asked. */
function overPhone(
  ipAddress: string,
  port: number,
  events: DisplayEvents,
  signal: AbortSignal,
): (text: string) => void {
  const opened = import('capacitor-tcp-socket').then(async ({ TcpSocket }) => ({
    TcpSocket,
    client: await connectOnPhone(ipAddress, port),
  }));
  const listen = async () => {
    const { TcpSocket, client } = await opened;
    try {
      events.connected();
      while (!signal.aborted) {
        const { result } = await TcpSocket.read({ client, expectLen: 1024, timeout: READ_WAIT_S });
        if (result) events.received(result);
        await new Promise((resolve) => setTimeout(resolve, READ_EVERY_MS));
      }
    } finally {
      await TcpSocket.disconnect({ client });
    }
  };
  const lost = () => events.lost();
  listen().catch(lost);
  return (data) => void opened.then(({ TcpSocket, client }) => TcpSocket.send({ client, data })).catch(lost);
}

/** A display that has gone is noticed at the next message. */
function overBridge(ip: string, port: number, events: DisplayEvents): (text: string) => void {
  const send = (data?: string) => sendToTestDisplay({ display: 'customer', ip, port, data });
  void send().then((there) => (there ? events.connected() : events.lost()));
  return (data) => void send(data).then((shown) => shown || events.lost());
}
