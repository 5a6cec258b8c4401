type Answer = (result?: unknown) => void;

const ANSWER_MS = 10;

/**
 * Behaves as the phone's Bluetooth plugin does: a device has one link, which a second `connect` ends; a lost link is
 * told to whoever has connected, while bytes for it are taken as before.
 */
export class BluetoothPlugin {
  /** What came over each link, as text. */
  readonly received: string[] = [];
  private readonly links = new Map<string, { at: number; failed: Answer }>();

  isEnabled(success: Answer): void {
    success(true);
  }

  connect(address: string, _: string[], success: Answer, failed: Answer): void {
    this.lose(address);
    setTimeout(() => {
      this.links.set(address, { at: this.received.push('') - 1, failed });
      success();
    }, ANSWER_MS);
  }

  write(address: string, _: string, data: ArrayBuffer, success: Answer): void {
    const link = this.links.get(address);
    if (link) this.received[link.at] += String.fromCharCode(...new Uint8Array(data));
    setTimeout(success);
  }

  disconnect(address: string, _: string, success: Answer): void {
    this.lose(address);
    success();
  }

  lose(address: string): void {
    const link = this.links.get(address);
    this.links.delete(address);
    setTimeout(() => link?.failed('Device connection was lost'), ANSWER_MS);
  }
}
