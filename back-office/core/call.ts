import { asFields, asText, isFields, parsed, type Fields } from './values.ts';

/** A request with its transport form taken off. */
export interface Unwrapped {
  /** The inner path, the name of an entry. */
  path: string;
  /** The arguments by name; empty when they came as a list. */
  args: Fields;
  /** The arguments as they came: a record, a map of orders or a list. */
  data: unknown;
  /** Sent by the background worker, which brings what was saved offline. */
  fromWorker: boolean;
}

const TUNNELS = new Set(
  ['doGet', 'doPost', 'postArrayData', 'syncdata', 'voidorder'].map((name) => `servicecontroller/${name}`),
);
const COMBO_TUNNEL = 'servicecontroller/doGetCombo';
const WORKER_TUNNELS = new Set(['sync/post', 'sync/orders']);
const OPERATION_PREFIXES = new Map([
  ['pms/pms_request', 'pms:'],
  ['pms/commonposing', 'posting:'],
  ['loyalty_service', 'loyalty:'],
  ['morvel/exec', 'hub:'],
  ['morvel/exec_2', 'hub:'],
]);

const trimmed = (path: string) => path.replace(/^\/+|\/+$/g, '');

/** The only place that knows the tunnels. `outer` is the address after "index.php/". */
export function unwrap(outer: string, body: Fields): Unwrapped {
  const path = trimmed(outer);
  const inner = parsed(body['data']);

  if (WORKER_TUNNELS.has(path) || TUNNELS.has(path) || path === COMBO_TUNNEL) {
    const [url, ...rest] = asText(body['url']).split('?');
    const query = Object.fromEntries(new URLSearchParams(rest.join('?')));
    const args = { ...(path === COMBO_TUNNEL ? body : {}), ...query, ...asFields(inner) };
    return {
      path: trimmed(url),
      args,
      data: isFields(inner) || Array.isArray(inner) ? inner : args,
      fromWorker: WORKER_TUNNELS.has(path),
    };
  }

  const args = { ...body, ...asFields(inner) };
  const prefix = OPERATION_PREFIXES.get(path);
  if (!prefix) return { path, args, data: Array.isArray(inner) ? inner : args, fromWorker: false };

  // The hub's records may be wrapped once more; the loyalty provider's always are.
  const flat = { ...args, ...asFields(parsed(asFields(inner)['data'] ?? args['json'])) };
  const operation = asText(args['operation'] ?? args['opr'] ?? args['op'] ?? args['url']);
  return { path: prefix + operation, args: flat, data: flat, fromWorker: false };
}
