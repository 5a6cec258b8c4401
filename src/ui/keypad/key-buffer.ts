/** A barcode reader types faster than this; a hand seldom does. */
export const MAX_GAP_MS = 100;
const SHORTEST_CODE = 3;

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

  /** How many keys have come at a reader's speed. */
  get length(): number {
    return this.code.length;
  }

  clear(): void {
    this.code = '';
  }
}

/** A quick hand types short ones with Enter right behind, a scale a weight with its point, and one key "000". */
export const mayBeNumber = (code: string): boolean =>
  code.trim().length < SHORTEST_CODE || /^\s*(\d*[.,]\d+|0+)\s*$/.test(code);
