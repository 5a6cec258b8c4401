import { dateTimeText } from './clock.ts';
import { Content } from './files.ts';
import { isFields } from './values.ts';

export interface LoggedRequest {
  time: string;
  path: string;
  /** The address after "index.php/". */
  outer: string;
  /** The unwrapped arguments: a record, a map of orders or a list. */
  args: unknown;
  /** The request body without its `data`. */
  body: unknown;
  /** Login name of the token's user. */
  user: string;
  fault?: string;
  answer?: unknown;
}

const KEPT = 500;
const SECRET = /pass(word)?$|^(acid|key|token|swipeToken|pin|userpin|urlData|url_data)$/i;

const log: LoggedRequest[] = [];

export function logRequest(request: Omit<LoggedRequest, 'time'>): LoggedRequest {
  const logged = { time: dateTimeText(), ...request, args: masked(request.args), body: masked(request.body) };
  if (log.push(logged) > KEPT) log.shift();
  return logged;
}

/** Oldest first. */
export function loggedRequests(path?: string): LoggedRequest[] {
  return log.filter((r) => !path || r.path === path).map((r) => ({ ...r, answer: masked(r.answer) }));
}

export function clearRequests(): void {
  log.length = 0;
}

function masked(value: unknown): unknown {
  if (value instanceof Content) return value.type;
  if (Array.isArray(value)) return value.map(masked);
  if (!isFields(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [name, inner && SECRET.test(name) ? '***' : masked(inner)]),
  );
}
