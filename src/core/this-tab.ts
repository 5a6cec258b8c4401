/** Marks what this tab alone works on: the record store, with unsaved orders and payments under way, is all tabs'. */
export const THIS_TAB = crypto.getRandomValues(new Uint32Array(2)).join('-');

const LOCK = 'unsaved-orders ';
/** A living tab answers at once, unless it is busy or shows a dialog of the browser's own. */
const PATIENCE_MS = 5000;
const held = new Set<string>();
const asked = new Map<string, Promise<boolean>>();
let otherPages: BroadcastChannel | undefined;

/**
 * Whether this tab has the say over what `tab` was working on. Each tab holds a lock of its own name as
 * long as it lives; of one that was closed, reloaded or killed, the first to ask is the heir.
 */
export function claimTab(tab: string): Promise<boolean> {
  // Browsers have no locks for a page without https.
  if (held.has(tab) || !navigator.locks) return Promise.resolve(true);
  // Unsaved orders, prints and notes of one tab are taken up side by side: a second request would find the lock gone.
  const answer = asked.get(tab) ?? ask(tab).finally(() => asked.delete(tab));
  asked.set(tab, answer);
  return answer;
}

/** Of a page that is gone, the browser may be slow to hand on the lock. Only one that lives says so. */
async function ask(tab: string): Promise<boolean> {
  const channel = (otherPages ??= listen());
  const asking = new AbortController();
  const giveUp = () => asking.abort();
  const hear = ({ data }: MessageEvent) => data === `${tab} lives` && giveUp();
  channel.addEventListener('message', hear);
  const patience = setTimeout(giveUp, PATIENCE_MS);
  channel.postMessage(tab);
  try {
    return await new Promise((resolve) => {
      const keep = () => {
        held.add(tab);
        resolve(true);
        return new Promise<never>(() => undefined);
      };
      const { signal } = asking;
      // Where locks are forbidden, an order restored twice is better than one that is lost.
      navigator.locks.request(LOCK + tab, { signal }, keep).catch(() => resolve(!signal.aborted));
    });
  } finally {
    clearTimeout(patience);
    channel.removeEventListener('message', hear);
  }
}

/** Answers for this tab and for those whose heir it is. */
function listen(): BroadcastChannel {
  const channel = new BroadcastChannel('tabs');
  channel.addEventListener('message', ({ data }: MessageEvent<string>) => {
    if (data === THIS_TAB || held.has(data)) channel.postMessage(`${data} lives`);
  });
  return channel;
}

/** The application's other tabs that still live, with those whose heirs they are. */
export async function otherTabs(): Promise<string[]> {
  const { held: names = [] } = (await navigator.locks?.query()) ?? {};
  const tabs = names.flatMap(({ name }) => (name?.startsWith(LOCK) ? name.slice(LOCK.length) : []));
  return tabs.filter((tab) => !held.has(tab));
}
