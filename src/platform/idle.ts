/** Runs `work` when no tap and no frame is waiting, and after `timeout` ms at the latest. Safari can't tell when. */
export function whenIdle(work: () => void, timeout: number): void {
  if (typeof requestIdleCallback === 'undefined') setTimeout(work);
  else requestIdleCallback(work, { timeout });
}
