let lastChangeCode = 0;

/** 16 digits: the time in milliseconds, then a random part. Only ever compared for equality. */
export function changeCode(milliseconds: number): number {
  const random = String(1 + Math.floor(Math.random() * 1000)).padStart(3, '0');
  const code = Number(`${milliseconds}${random}`.slice(0, 16));
  // The back office knows unsaved parts by their codes, and one tap makes many within a millisecond.
  const taken = code <= lastChangeCode && lastChangeCode - code < 100_000;
  return (lastChangeCode = taken ? lastChangeCode + 1 : code);
}

let lastOrderKey = 0;

/** The clock in seconds, moved on when that second has been given out already, now or up to `given`. */
export function newOrderKey(given = 0): string {
  lastOrderKey = Math.max(Math.floor(Date.now() / 1000), lastOrderKey + 1, given + 1);
  return String(lastOrderKey);
}

/** `crypto.randomUUID` is missing on pages served over plain http. */
export function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(36));
  return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place, at: number) =>
    (place === 'x' ? bytes[at] & 15 : (bytes[at] & 3) | 8).toString(16),
  );
}
