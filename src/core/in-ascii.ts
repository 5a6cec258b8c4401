/**
 * JSON or JavaScript text with every other letter escaped. A single one would make a long text twice as large in
 * memory, and several times as slow to read.
 */
export function inAscii(text: string): string {
  const escape = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;
  return text.replace(/[\u0080-\uffff]/g, escape);
}
