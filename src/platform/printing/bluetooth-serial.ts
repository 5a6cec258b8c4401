import { Injectable } from '@angular/core';
import { within } from './within.ts';

export interface PairedDevice {
  /** Its address. */
  id: string;
  name: string;
}

type Answers<T = unknown> = [success: (result: T) => void, failure: (reason: unknown) => void];

/** What the phone's plugin puts on the window. */
interface SerialPlugin {
  list(...answers: Answers<PairedDevice[]>): void;
  isEnabled(...answers: Answers): void;
  enable(...answers: Answers): void;
  connect(address: string, ports: string[], ...answers: Answers): void;
  write(address: string, port: string, data: ArrayBufferLike, ...answers: Answers): void;
  disconnect(address: string, port: string, ...answers: Answers): void;
}

const SERIAL_PORT = '00001101-0000-1000-8000-00805F9B34FB';
const PATIENCE_MS = 30_000;

/** The plugin never called back. Asked again at once, it would keep the jobs behind waiting as long. */
export class NoAnswer extends Error {
  constructor() {
    super('gives no answer');
  }
}

/** The phone's serial link to paired devices. Anywhere else every call rejects. */
@Injectable({ providedIn: 'root' })
export class BluetoothSerial {
  /** By address. The plugin says only to whoever has connected that a link is lost, and takes bytes for it as before. */
  private readonly links = new Map<string, { lost?: Error }>();

  list(): Promise<PairedDevice[]> {
    return ask<PairedDevice[]>((plugin, answers) => plugin.list(...answers));
  }

  /** Asks the user when Bluetooth is off; rejects when it stays off. */
  async switchOn(): Promise<void> {
    await ask((plugin, answers) => plugin.isEnabled(...answers)).catch(() =>
      ask((plugin, answers) => plugin.enable(...answers)),
    );
  }

  async connect(address: string): Promise<void> {
    const link: { lost?: Error } = {};
    this.links.set(address, link);
    await ask((plugin, [connected, failed]) =>
      plugin.connect(address, [SERIAL_PORT], connected, (reason) => {
        link.lost = new Error(String(reason));
        failed(reason);
      }),
    );
  }

  async write(address: string, bytes: Uint8Array): Promise<void> {
    this.checkLink(address);
    await ask((plugin, answers) => plugin.write(address, SERIAL_PORT, bytes.slice().buffer, ...answers));
  }

  /** Throws when the link was lost after it had been there. */
  checkLink(address: string): void {
    const lost = this.links.get(address)?.lost;
    if (lost) throw lost;
  }

  async disconnect(address: string): Promise<void> {
    await ask((plugin, answers) => plugin.disconnect(address, SERIAL_PORT, ...answers));
  }
}

async function ask<T>(call: (plugin: SerialPlugin, answers: Answers<T>) => void): Promise<T> {
  const plugin = (globalThis as { bluetoothClassicSerial?: SerialPlugin }).bluetoothClassicSerial;
  if (!plugin) throw new Error('This device has no Bluetooth link.');
  const answer = new Promise<{ result: T }>((resolve, reject) => {
    call(plugin, [(result) => resolve({ result }), (reason) => reject(new Error(String(reason)))]);
  });
  const inTime = await within(PATIENCE_MS, answer);
  if (!inTime) throw new NoAnswer();
  return inTime.result;
}
