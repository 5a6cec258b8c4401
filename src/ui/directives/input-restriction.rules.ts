export type InputMode = 'integer' | 'float' | 'percentage' | 'noSpecialChars' | 'noSpace';

/** What a field takes, by the screen keyboard that it brings up. */
export const NUMBER_MODES: Partial<Record<string, InputMode>> = { numeric: 'integer', decimal: 'float' };

const LONGEST_NUMBER = 19;
const PERCENTAGE = /^(100(\.0{0,2})?|\d{0,2}(\.\d{0,2})?)$/;

const PASTES: Partial<Record<string, RegExp>> = {
  integer: /^\d*$/,
  float: /^\d*\.?\d*$/,
  percentage: PERCENTAGE,
  noSpecialChars: /^[A-Za-z\d\u0600-\u06ff]*$/,
};

/** Whether a character may be typed between `before` and `after`, the text on either side of the selection. */
export function acceptsCharacter(mode: string, character: string, before: string, after = ''): boolean {
  const rest = before + after;
  switch (mode) {
    case 'integer':
      return /\d/.test(character) && !(character === '0' && rest === '0');
    case 'float':
      return rest.length < LONGEST_NUMBER && (character === '.' ? !rest.includes('.') : /\d/.test(character));
    case 'percentage':
      return PERCENTAGE.test(before + character + after);
    case 'noSpecialChars':
      return rest === '' || /[\p{L}\d? ]/u.test(character);
    case 'noSpace':
      return character !== ' ';
    default:
      return true;
  }
}

/** Whether a comma in a field of this mode is the decimal point. Elsewhere it groups thousands, and is left out. */
export function commaIsPoint(mode: string, decimalSymbol: string | undefined, language: string): boolean {
  if (mode !== 'float' && mode !== 'percentage') return false;
  return decimalSymbol === ',' || (0.5).toLocaleString(language).includes(',');
}

export const isNumberMode = (mode: string): boolean => ['integer', 'float', 'percentage'].includes(mode);

/** Whether a text may be pasted between `before` and `after`. A number must remain one as a whole. */
export function acceptsPaste(mode: string, text: string, before = '', after = ''): boolean {
  return PASTES[mode]?.test(isNumberMode(mode) ? before + text + after : text) ?? true;
}

/** Whether an amount has no more decimals than its currency. A point always fits: left out, it would make 125 of 12.5. */
export const fitsDecimals = (text: string, decimals: number): boolean =>
  !((text.split('.').at(1)?.length ?? 0) > decimals);

/** Points that only group thousands: further groups, another point or a comma follow. */
const GROUPS = /^\d+(?:\.\d{3}){2,}$|^\d+(?:\.\d{3})+(?=[.,]\d*$)/;
const PERHAPS_A_GROUP = /^\d+\.\d{1,3}$/;

/**
 * "1250,50" for "1.250,50", where the company groups thousands with points. In an amount of money, "1.500" is 1500 where
 * the currency has no three decimals; a weight of 1.500 stays.
 */
export function withoutGroups(text: string, decimals: number): string {
  const isGroup = PERHAPS_A_GROUP.test(text) && !fitsDecimals(text, decimals);
  return isGroup ? text.replace('.', '') : text.replace(GROUPS, (groups) => groups.replaceAll('.', ''));
}
