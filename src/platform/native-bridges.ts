/** What the desktop shell's preload script puts on the window as `desktopShell`. */
export interface ShellBridge {
  send(channel: string, payload: unknown): void;
  /** Returns the function that ends the listening. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
  /** Where a chosen file lies on this computer. */
  pathOf?(file: File): string;
}

const bridges = globalThis as { desktopShell?: ShellBridge; Capacitor?: { isNativePlatform?(): boolean } };

export function shellBridge(): ShellBridge | undefined {
  return bridges.desktopShell;
}

/** Empty where the platform keeps that to itself. */
export function localPathOf(file: File): string {
  return shellBridge()?.pathOf?.(file) ?? (file as { path?: string }).path ?? '';
}

/** True inside the phone app, where the plugins work. Asking loads none of them. */
export function hasPhoneBridge(): boolean {
  return bridges.Capacitor?.isNativePlatform?.() === true;
}
