const NON_ASCII = String.raw`\u00a0-\ud7ff\uf900-\ufdcf\ufdf0-\uffef`;

const ATOM = String.raw`[a-z\d!#$%&'*+\-/=?^_\x60{|}~${NON_ASCII}]+`;
const FOLD = String.raw`(?:(?:[ \t]*\r\n)?[ \t]+)?`;
const PLAIN = String.raw`[\x01-\x08\x0b\x0c\x0e-\x1f\x21\x23-\x5b\x5d-\x7f${NON_ASCII}]`;
const ESCAPED = String.raw`\\[\x01-\x09\x0b-\x7f${NON_ASCII}]`;
const LOCAL_PART = String.raw`${ATOM}(?:\.${ATOM})*|"(?:${FOLD}(?:${PLAIN}|${ESCAPED}))*${FOLD}"`;

// A label may hold dots, so all labels before the last match as one; repeating it would take exponential time.
const label = (end: string) => String.raw`[${end}](?:[a-z\d._~\-${NON_ASCII}]*[${end}])?`;
const DOMAIN = String.raw`${label(`a-z0-9${NON_ASCII}`)}\.${label(`a-z${NON_ASCII}`)}`;

const EMAIL = new RegExp(`^(?:${LOCAL_PART})@${DOMAIN}$`, 'i');

/** Guests' addresses may be in any script. */
export function isGuestEmail(address: string): boolean {
  return EMAIL.test(address);
}
