import type { Locator, Page } from '@playwright/test';

declare global {
  /** By the page's own clock. */
  var paintedAt: Promise<number>;
}

/** Runs in the page: notes when the first frame has been drawn in which `selector` is in sight, with no loader up. */
export function watchFor(selector: string): void {
  globalThis.paintedAt = new Promise((resolve) => {
    const covered = '.loader, .ion-page-invisible, ion-modal.overlay-hidden';
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now());
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector) || document.querySelector(covered)) return;
      observer.disconnect();
      // A new observer reports within the next frame; a message sent from there arrives after its paint.
      const frame = new ResizeObserver(() => port2.postMessage(frame.disconnect()));
      frame.observe(document.documentElement);
    });
    observer.observe(document, { childList: true, subtree: true, attributeFilter: ['class'] });
  });
}

export const paintedAt = (page: Page): Promise<number> => page.evaluate(() => globalThis.paintedAt);

/** When the last byte of the latest reply from that address came. */
export function repliedAt(page: Page, address: string): Promise<number> {
  return page.evaluate((part) => {
    const request = performance.getEntriesByType('resource').findLast(({ name }) => name.includes(part));
    return (request as PerformanceResourceTiming).responseEnd;
  }, address);
}

/** From a tap on `control` until `selector` is painted. */
export async function timeTap(control: Locator, selector: string): Promise<number> {
  const page = control.page();
  await page.evaluate(watchFor, selector);
  const tap = await page.evaluateHandle(() => ({
    at: new Promise<number>((resolve) =>
      addEventListener('click', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true }),
    ),
  }));
  await control.tap();
  return (await paintedAt(page)) - (await tap.evaluate(({ at }) => at));
}

export const TILE = 'order-area .tile';
