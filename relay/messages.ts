export type Group = 'veltra' | 'contactless' | 'veltraPG' | 'commonPG';

export interface Message {
  event?: unknown;
  data: Record<string, unknown>;
}

/** A group, and the member of `data` that holds the key of its clients. */
export interface Address {
  group: Group;
  key: string;
}

interface Route {
  to: Address;
  /** Who may send it: a client of that group; with `key`, only the one registered under that member's value. */
  from?: { group: Group; key?: string };
}

export const REGISTRATIONS = new Map<unknown, Address>([
  ['veltra_reg_outlet', { group: 'veltra', key: 'outlet_id' }],
  ['cld_reg_device', { group: 'contactless', key: 'device_id' }],
  ['veltra_reg_pg', { group: 'veltraPG', key: 'cmnpgtransactionid' }],
  ['cmnpg_reg', { group: 'commonPG', key: 'cmnpgtransactionid' }],
]);

const terminals: Address = { group: 'veltra', key: 'outletunkid' };

export const ROUTES = new Map<unknown, Route>([
  ['new_order', { to: terminals }],
  ['order_settlement', { to: terminals }],
  ['updated_order', { to: terminals }],
  ['order_manipulated', { to: terminals, from: terminals }],
  ['order_status_update', { to: { group: 'contactless', key: 'device_id' }, from: { group: 'veltra' } }],
  [
    'cmnpg_res',
    {
      to: { group: 'veltraPG', key: 'cmnpgtransactionid' },
      from: { group: 'commonPG', key: 'cmnpgtransactionid' },
    },
  ],
]);

export const ALLOWED_EVENTS = [...ROUTES.keys(), ...REGISTRATIONS.keys()];

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Nothing for a text that isn't a JSON object with a `data` object. */
export function parseMessage(text: string): Message | undefined {
  try {
    const message: unknown = JSON.parse(text);
    return isRecord(message) && isRecord(message['data']) ? (message as unknown as Message) : undefined;
  } catch {
    return undefined;
  }
}

/** What a client is sent. Nothing for data that are nested too deeply to be written again. */
export function wireForm({ event, data }: Message): string | undefined {
  try {
    return JSON.stringify({ event, data });
  } catch {
    return undefined;
  }
}

const LONGEST_ID = 200;

/** A number and its decimal text are the same id. What is no id gives the empty text, which nobody has. */
export function idOf(value: unknown): string {
  const id = typeof value === 'string' || typeof value === 'number' ? String(value) : '';
  return id.length > LONGEST_ID ? '' : id;
}
