import type { Admits } from './contactless-relay-server.ts';
import type { Message } from './messages.ts';

const AT_A_TIME = 10;
/** So long, a no keeps its place taken: however fast the answers come, strangers get ten in a second. */
const REST_MS = 1000;
const MOST_KNOWN = 10_000;
/** In characters. A terminal says an outlet, a token and who is signed in. */
const LONGEST_REGISTRATION = 10_000;

/** Anybody can register, and without end. The back office might then refuse the whole restaurant. */
export function fewAtATime(admits: Admits): Admits {
  /** Registrations that were good. Their terminals come first, whoever else waits. */
  const known = new Set<string>();
  const returning: (() => void)[] = [];
  const strangers: (() => void)[] = [];
  let asking = 0;
  let resting = 0;

  function proceed(): void {
    while (asking < AT_A_TIME) {
      const isFree = asking + resting < AT_A_TIME;
      const begin = returning.shift() ?? (isFree ? strangers.shift() : undefined);
      if (!begin) return;
      asking++;
      begin();
    }
  }

  function rest(): void {
    resting++;
    setTimeout(() => {
      resting--;
      proceed();
    }, REST_MS).unref();
  }

  async function ask(data: Message['data'], registration: string): Promise<boolean> {
    let isGood = false;
    try {
      isGood = await admits(data);
      known.delete(registration);
      if (isGood) known.add(registration);
      const [oldest] = known;
      if (known.size > MOST_KNOWN) known.delete(oldest);
      return isGood;
    } finally {
      if (!isGood) rest();
    }
  }

  return async (data, isThere = () => true) => {
    const registration = JSON.stringify(data);
    if (registration.length > LONGEST_REGISTRATION) return false;
    await new Promise<void>((begin) => {
      (known.has(registration) ? returning : strangers).push(begin);
      proceed();
    });
    try {
      return isThere() && (await ask(data, registration));
    } finally {
      asking--;
      proceed();
    }
  };
}
