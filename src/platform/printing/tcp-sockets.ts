import { Injectable } from '@angular/core';
import { hasPhoneBridge } from '../native-bridges.ts';
import { inBase64 } from './esc-pos.ts';
import { connectOnPhone } from './phone-connection.ts';
import { NotReached, sendOverBridge } from './printer-bridge.ts';

export interface TcpConnection {
  /** `caption` says what a picture shows, for a test printer. */
  send(bytes: Uint8Array, caption?: string): Promise<void>;
  close(): Promise<void>;
}

/** Sockets to printers: the phone's own, or in a browser the bridge, which connects when it sends. */
@Injectable({ providedIn: 'root' })
export class TcpSockets {
  /** Rejects with `NotReached`, as does `send` over the bridge. */
  async connect(ip: string, port: number): Promise<TcpConnection> {
    if (!hasPhoneBridge()) {
      return {
        send: (bytes, caption) => sendOverBridge({ ip }, bytes, caption),
        close: () => Promise.resolve(),
      };
    }
    const { TcpSocket, DataEncoding } = await import('capacitor-tcp-socket');
    const client = await connectOnPhone(ip, port).catch((error: unknown) => {
      throw new NotReached(error);
    });
    return {
      send: (bytes) => TcpSocket.send({ client, data: inBase64(bytes), encoding: DataEncoding.BASE64 }),
      close: async () => void (await TcpSocket.disconnect({ client })),
    };
  }
}
