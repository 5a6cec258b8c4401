export type Log = (tag: string, message: string) => void;

const TAG_WIDTH = 8;

/** Writes a turn's lines together: a delivery is one line, and a write for each would cost more than it. */
export function logTo(write: (text: string) => unknown): Log {
  let lines = '';
  let time = '';
  const flush = () => {
    write(lines);
    lines = '';
  };
  return (tag, message) => {
    if (!lines) {
      time = new Date().toString();
      setImmediate(flush);
    }
    lines += `[${tag.toUpperCase().padEnd(TAG_WIDTH).slice(0, TAG_WIDTH)}]:[${time}] - ${message}\n`;
  };
}

/** A client's text as part of a line: short, and unable to begin a line of its own. */
export const printable = (value: unknown): string =>
  typeof value === 'string' ? value.slice(0, 80).replace(/\p{Cc}/gu, '?') : `(${typeof value})`;
