import { outlets, users, type Outlet, type User } from '../company/tables.ts';
import type { Unwrapped } from './call.ts';
import { workingDate } from './clock.ts';
import { hasRight, isApproved, loginOfToken, type Login } from './login.ts';
import { Refusal, refuse } from './refusal.ts';
import { transaction } from './store.ts';
import { asText, type Fields } from './values.ts';

export { refuse };

/** What an entry's `run` gets. */
export interface Call extends Unwrapped {
  /** The whole request body, with the identity fields and `workingdate`. */
  readonly body: Fields;
  /** Missing on open paths without a token. */
  readonly login: Login | undefined;
  /** Where the caller reached this server, such as "http://localhost:8990". */
  readonly origin: string;
  /** The token's user. Reading it refuses the call when there is none. */
  readonly user: User;
  /** The outlet named in the arguments or the body, else the sign-in's. Refuses like `user`. */
  readonly outlet: Outlet;
  /** The working date of that outlet. */
  readonly day: string;
  /** An argument as text; empty when it is missing. */
  text(name: string): string;
}

type Right = string | readonly string[];

export interface Entry {
  run(call: Call): unknown;
  /** The success word, letter for letter; "success" unless given. */
  ok?: string;
  /** Privilege codes of which one is enough. A function may answer that none is needed. */
  right?: Right | ((call: Call) => Right | undefined);
  /** The manager approval that replaces the missing right. */
  approval?: string;
  /** Works without a token. */
  open?: boolean;
  /** A repeat would do harm: the application sends it once (`src/core/api/once.ts`), and nothing here remembers it. */
  once?: boolean;
  /** The result is the whole reply. */
  bare?: boolean;
}

const entries = new Map<string, Entry>();
const reportedMissing = new Set<string>();

/** Registers endpoints. A name that starts with "/" is an address outside the API and matches by its end. */
export function paths(added: Record<string, Entry>): void {
  for (const [path, entry] of Object.entries(added)) {
    if (entries.has(path)) throw new Error(`The path ${path} is registered twice.`);
    entries.set(path, entry);
  }
}

export const registry = (): ReadonlyMap<string, Entry> => entries;

export interface Request extends Unwrapped {
  body: Fields;
  token: string;
  origin: string;
}

/** Carries out one request in one transaction and gives the reply. */
export function answer(request: Request): unknown {
  const entry = entries.get(request.path);
  if (!entry) return missing(request.path);
  const found = loginOfToken(request.token);
  const login = (found?.onlyFor ?? request.path) === request.path ? found : undefined;
  if (!login && !entry.open) return { error: 'invalid_token' };

  const call = callOf(request, login);
  try {
    return transaction(() => run(entry, call));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { status: 'error', statusCode: 400, message: error.message, ...error.fields };
  }
}

function missing(path: string): object {
  if (!reportedMissing.has(path)) console.warn(`No entry for the path ${JSON.stringify(path)}`);
  reportedMissing.add(path);
  return { status: 'error', statusCode: 404, message: `The demo back office has no path ${path}.` };
}

function run(entry: Entry, call: Call): unknown {
  const right = typeof entry.right === 'function' ? entry.right(call) : entry.right;
  const allowed =
    !right || hasRight(call.user, right) || (entry.approval && isApproved(call.login, entry.approval));
  if (!allowed) refuse("You don't have permission to do this.", { statusCode: 403 });
  const result = entry.run(call);
  return entry.bare
    ? result
    : { status: entry.ok ?? 'success', statusCode: 200, message: '', ...(result ?? {}) };
}

function callOf({ path, args, data, fromWorker, body, origin }: Request, login: Login | undefined): Call {
  const text = (name: string) => asText(args[name]);
  let user: User | undefined;
  return {
    path,
    args,
    data,
    fromWorker,
    body,
    login,
    origin,
    text,
    get user() {
      user ??= users.get(login?.user);
      return user ?? refuse('This user is not known.');
    },
    get outlet() {
      const id = text('outletunkid') || text('outletid') || asText(body['outletunkid']) || login?.outlet;
      return outlets.get(id) ?? refuse('This outlet is not known.');
    },
    get day() {
      return workingDate(this.outlet);
    },
  };
}
