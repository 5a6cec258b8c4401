/*
 * Tests `claimTab` against the browser's own locks and messages: two claims at once, a lock let go
 * late, and a holder that says it lives.
 */
import { claimTab } from './this-tab.ts';

/** Another page's, until it is let go. */
async function hold(tab: string): Promise<() => void> {
  let letGo = (): void => undefined;
  await new Promise<void>((isHeld) => {
    void navigator.locks.request(`unsaved-orders ${tab}`, () => {
      isHeld();
      return new Promise<void>((end) => (letGo = end));
    });
  });
  // The wait resumes only after the lock's callback has run through, so `letGo` is by now the
  // function that ends the lock.
  return letGo;
}

afterEach(() => vi.useRealTimers());

it('gives a tab that is gone to all who ask for it at once', async () => {
  expect(await Promise.all([claimTab('gone'), claimTab('gone')])).toEqual([true, true]);
});

it('waits for the lock of a page that is being left, however slow the browser is, but for no living tab', async () => {
  const letGo = await hold('leaving');
  setTimeout(letGo, 1200);
  expect(await claimTab('leaving')).toBe(true);

  await hold('living');
  const tab = new BroadcastChannel('tabs');
  tab.onmessage = ({ data }) => tab.postMessage(`${data} lives`);
  // Nobody's patience ends: only the answer can have told.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  expect(await claimTab('living')).toBe(false);
  tab.close();
});
