import type { Page } from '@playwright/test';

interface List {
  /** In the middle of what is seen of it. */
  x: number;
  y: number;
  /** Where its last entry ends. */
  end: number;
  /** That entry, when something lies on its end. */
  fault?: string;
}

/** Runs in the page: the lists that a finger can reach now. */
const LISTS = `(() => {
  const spotOn = (area) => {
    const { left, right, top, bottom } = area.getBoundingClientRect();
    const [x, from, to] = [(left + right) / 2, Math.max(top, 0), Math.min(bottom, innerHeight)];
    const heights = [0.5, 0.25, 0.75].map((part) => from + (to - from) * part);
    return { x, y: heights.find((y) => area.contains(document.elementFromPoint(x, y))) };
  };
  const lists = [...document.querySelectorAll('.scroll')].map((list) => {
    // Where nothing of it is in sight yet, one swipes what is.
    const { x, y } = [list, list.closest('.page, .pane') ?? list].map(spotOn).find((spot) => spot.y) ?? {};
    const entries = [...list.querySelectorAll('.grid tr, .item, [role=group], button, ion-button, input')].filter((one) => one.offsetHeight > 9);
    const ends = entries.map((one) => one.getBoundingClientRect().bottom);
    const end = Math.max(...ends);
    const last = entries[ends.indexOf(end)];
    if (y === undefined || !last) return;
    const box = last.getBoundingClientRect();
    const isReached = (height) => {
      const hit = document.elementFromPoint((Math.max(box.left, 0) + Math.min(box.right, innerWidth)) / 2, height);
      return !!hit && (last.contains(hit) || (hit.contains(last) && list.contains(hit)));
    };
    // What stands far above the end was in sight on the way. Of a tile higher than the list, the foot is enough.
    const isWhole = end < y || [end - 24, end - 3].every(isReached);
    return { x, y, end, fault: isWhole ? undefined : 'out of reach at the end: ' + last.outerHTML.slice(0, 160) };
  });
  return lists.filter(Boolean);
})()`;

/** Runs in the page, for whoever looks at it next. */
const BACK = "document.querySelectorAll('.scroll, .page, .pane').forEach((one) => (one.scrollTop = 0))";

/** Swipes each list to its end, as a finger does, and returns the last entries that are still out of reach. */
export async function swipeToEnds(page: Page): Promise<string[]> {
  const finger = await page.context().newCDPSession(page);
  const touch = (type: string, x: number, y?: number) =>
    finger.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints: y === undefined ? [] : [{ x, y }],
    });
  const look = async () => {
    // What the finger moved, the page hears of with the next frames.
    for (let frame = 0; frame < 2; frame++)
      await page.evaluate(() => new Promise((heard) => requestAnimationFrame(heard)));
    return page.evaluate<List[]>(LISTS);
  };
  let lists = await look();
  for (const at of lists.keys())
    for (let end = Infinity; lists[at] && lists[at].end !== end; lists = await look()) {
      const { x, y } = lists[at];
      ({ end } = lists[at]);
      await touch('touchStart', x, y);
      for (const way of [40, 2000]) await touch('touchMove', x, y - way);
      await touch('touchEnd', x);
    }
  await finger.detach();
  await page.evaluate(BACK);
  return lists.flatMap(({ fault }) => fault ?? []);
}
