import type { BackButtonEvent } from '@ionic/core';
import { hasPhoneBridge } from './native-bridges.ts';

/** Just above Ionic's own overlays, and so before the side menu and the page stack. */
const PRIORITY = 101;

type CloseWatcherClass = new (options: { signal: AbortSignal }) => EventTarget;

/** Takes the phone's back button, which would otherwise leave the page, until `signal` is aborted. */
export function takeBackButton(pressed: () => void, signal: AbortSignal): void {
  const claim = (event: Event) => (event as BackButtonEvent).detail.register(PRIORITY, pressed);
  document.addEventListener('ionBackButton', claim, { signal });
  if (!hasPhoneBridge()) watchInBrowser(pressed, signal);
}

/** A browser tells of the button through a watcher, which serves for one press. */
function watchInBrowser(pressed: () => void, signal: AbortSignal): void {
  const { CloseWatcher } = globalThis as { CloseWatcher?: CloseWatcherClass };
  if (!CloseWatcher || signal.aborted) return;
  new CloseWatcher({ signal }).addEventListener('close', () => {
    pressed();
    watchInBrowser(pressed, signal);
  });
}
