import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { Layers } from '../modal/layers.ts';

export interface ShortcutEntry {
  /** The group. */
  label: string;
  operationlabel: string;
  /** As the desktop shell understands it. */
  key: string;
  /** Published on `electron:shortcutpress`. */
  operation: string;
}

const SHORTCUTS: readonly ShortcutEntry[] = [
  { label: 'ShortKeys', operationlabel: 'Save Order', key: 'Ctrl+S', operation: 'saveorder' },
];

/** The desktop's keyboard shortcuts, and the names of the open modals, which their listeners heed. */
@Injectable({ providedIn: 'root' })
export class ShortcutService {
  readonly listOfShortcut = SHORTCUTS;
  /** One name for each open modal, oldest first. */
  modelOpenCloseStatus: string[] = [];

  private readonly eventListener = inject(EventBus);
  private readonly desktopShell = inject(DesktopShell);
  private readonly layers = inject(Layers);
  private readonly zone = inject(NgZone);
  private stopListening?: () => void;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.stopListening?.());
  }

  init(): void {
    if (!AppPlatform.isDesktop || this.stopListening) return;
    this.stopListening = this.desktopShell.send('shortcut-list', SHORTCUTS)
      ? this.desktopShell.on<string>('onshortcut', (operation) => this.publish(operation))
      : this.listenToKeys();
  }

  setOpenCloseModelFlag([{ component, isopen }]: { component: string; isopen: boolean }[]): void {
    const index = this.modelOpenCloseStatus.indexOf(component);
    if (isopen) this.modelOpenCloseStatus.push(component);
    else if (index >= 0) this.modelOpenCloseStatus.splice(index, 1);
  }

  /** For the desktop build in a plain browser, where no shell reports them. */
  private listenToKeys(): () => void {
    const listener = (event: KeyboardEvent) => {
      const shortcut = SHORTCUTS.find(({ key }) => key === combinationOf(event));
      if (!shortcut) return;
      event.preventDefault();
      if (!event.repeat) this.zone.run(() => this.publish(shortcut.operation));
    };
    this.zone.runOutsideAngular(() => addEventListener('keydown', listener));
    return () => removeEventListener('keydown', listener);
  }

  /** A loader blocks shortcuts as it blocks taps, or an order could be saved twice. */
  private publish(operation: string): void {
    if (!this.layers.top?.busy) this.eventListener.publish('electron:shortcutpress', operation);
  }
}

function combinationOf({ ctrlKey, metaKey, altKey, shiftKey, key = '' }: KeyboardEvent): string {
  const held = [(ctrlKey || metaKey) && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift'];
  return [...held.filter(Boolean), key.toUpperCase()].join('+');
}
