/** Tells this tab's unsaved orders from those of the application's other tabs, which share the record store. */
export const THIS_TAB = crypto.getRandomValues(new Uint32Array(2)).join('-');

const held = new Set<string>();

/**
 * Whether this tab has the say over the unsaved orders of `tab`. Each tab holds a lock of its own name as
 * long as it lives; of one that was closed, reloaded or killed, the first to ask is the heir.
 */
export function claimTab(tab: string): Promise<boolean> {
  // Browsers have no locks for a page without https.
  if (held.has(tab) || !navigator.locks) return Promise.resolve(true);
  return new Promise((resolve) => {
    const keep = (lock: Lock | null) => {
      if (lock) held.add(tab);
      resolve(!!lock);
      return lock && new Promise<never>(() => undefined);
    };
    // Where locks are forbidden, an order restored twice is better than one that is lost.
    navigator.locks.request(`unsaved-orders ${tab}`, { ifAvailable: true }, keep).catch(() => resolve(true));
  });
}
