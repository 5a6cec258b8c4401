/** A barcode reader types faster than this; a hand seldom does. */
const MAX_GAP_MS = 100;

type Key = Pick<KeyboardEvent, 'key' | 'timeStamp' | 'repeat'>;

/**
 * Collects what a barcode reader types. It goes by the keys' own times, not by a timer, so that a busy
 * screen can't tear a code apart.
 */
export class KeyBuffer {
  private code = '';
  private lastKeyAt = 0;

  /** The code that this key completes, if it is the Enter at the end of one. */
  take({ key, timeStamp, repeat }: Key): string | undefined {
    if (repeat || timeStamp - this.lastKeyAt >= MAX_GAP_MS) this.clear();
    this.lastKeyAt = timeStamp;
    if (key !== 'Enter') {
      // Shift, Caps Lock and their like have names, and type nothing.
      if (key.length === 1) this.code += key;
      return undefined;
    }
    const { code } = this;
    this.clear();
    return code.trim() ? code : undefined;
  }

  /** The last key may be the first of a code. */
  get isStarting(): boolean {
    return this.code.length === 1;
  }

  /** More than one key has come at a reader's speed. */
  get isReading(): boolean {
    return this.code.length > 1;
  }

  clear(): void {
    this.code = '';
  }
}
