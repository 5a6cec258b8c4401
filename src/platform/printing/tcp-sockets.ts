import { Injectable } from '@angular/core';
import { hasPhoneBridge } from '../native-bridges.ts';
import { sendOverBridge } from './printer-bridge.ts';

export interface TcpConnection {
  /** `caption` says what a picture shows, for a test printer. */
  send(bytes: Uint8Array, caption?: string): Promise<void>;
  close(): Promise<void>;
}

/** Sockets to printers: the phone's own, or in a browser the bridge, which connects when it sends. */
@Injectable({ providedIn: 'root' })
export class TcpSockets {
  async connect(ip: string, port: number): Promise<TcpConnection> {
    if (!hasPhoneBridge()) {
      return {
        send: (bytes, caption) => sendOverBridge({ ip }, bytes, caption),
        close: () => Promise.resolve(),
      };
    }
    const { TcpSocket, DataEncoding } = await import('capacitor-tcp-socket');
    const { client } = await TcpSocket.connect({ ipAddress: ip, port });
    if (client < 0) throw new Error(`No connection to ${ip}`);
    return {
      send: (bytes) => TcpSocket.send({ client, data: inBase64(bytes), encoding: DataEncoding.BASE64 }),
      close: async () => void (await TcpSocket.disconnect({ client })),
    };
  }
}

const inBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
