export type InputMode = 'integer' | 'float' | 'percentage' | 'noSpecialChars' | 'noSpace';

const LONGEST_NUMBER = 19;
const PERCENTAGE = /^(100(\.0{0,2})?|\d{0,2}(\.\d{0,2})?)$/;

const PASTES: Partial<Record<string, RegExp>> = {
  integer: /^\d*$/,
  float: /^(-?\d+\.\d+)?$/,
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

export function acceptsPaste(mode: string, text: string): boolean {
  return PASTES[mode]?.test(text) ?? true;
}
