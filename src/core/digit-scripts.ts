const ZERO_OF_SCRIPT: Partial<Record<string, number>> = { Persian: 0x6f0, Arabic: 0x660 };
const OTHER_DIGITS = /(?=[\u0100-\uffff])\p{Nd}/gu;
/** As Arabic and Japanese keyboards type it. */
const OTHER_POINTS = /[\u066b\u3002\uff0e\uff61]/g;

/** The text with its digits in "Persian" or "Arabic"; any other script leaves them. */
export function inScript(text: string | number, script = ''): string {
  const zero = ZERO_OF_SCRIPT[script];
  return zero
    ? String(text).replace(/\d/g, (digit) => String.fromCharCode(zero + Number(digit)))
    : String(text);
}

/** What was typed for a number, with 0 to 9 in place of any other script's digits, and with its decimal point. */
export function asNumberText(typed: string): string {
  return typed.replace(OTHER_POINTS, '.').replace(OTHER_DIGITS, (digit) => {
    // The ten digits of a script begin at a multiple of 16, or 6 behind one.
    const code = digit.codePointAt(0)!;
    const start = code - (code % 16);
    const isFirst = /\p{Nd}/u.test(String.fromCodePoint(start));
    return String(code - start - (isFirst ? 0 : 6));
  });
}
