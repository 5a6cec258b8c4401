const ZERO_OF_SCRIPT: Partial<Record<string, number>> = { Persian: 0x6f0, Arabic: 0x660 };

/** The text with its digits in "Persian" or "Arabic"; any other script leaves them. */
export function inScript(text: string | number, script = ''): string {
  const zero = ZERO_OF_SCRIPT[script];
  return zero
    ? String(text).replace(/\d/g, (digit) => String.fromCharCode(zero + Number(digit)))
    : String(text);
}
