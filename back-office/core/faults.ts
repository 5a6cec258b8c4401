import type { ServerResponse } from 'node:http';

export const FAULT_KINDS = ['delay', 'hold', 'lose-request', 'lose-reply', 'http', 'reply', 'twice'] as const;

/** A failure that a test has ordered for the next answers of a path. */
export interface Fault {
  /** An inner path, an outside address such as "/torv", or "*". */
  path: string;
  kind: (typeof FAULT_KINDS)[number];
  times: number;
  /** So many matching requests pass unharmed first. */
  skip?: number;
  /** Only for this login name or user id. */
  user?: string;
  ms?: number;
  /** Of the kind `http`; 500 unless given. */
  status?: number;
  /** The body of the kinds `reply` and `http`. */
  reply?: unknown;
}

export const faults: Fault[] = [];

const held = new Set<() => void>();

/** For the kind `hold`. */
export const faultsEnded = (): Promise<void> => new Promise((goOn) => held.add(goOn));

export function endFaults(): void {
  faults.length = 0;
  for (const goOn of held) goOn();
  held.clear();
}

/** Cut, nothing passes between the terminals and the back office. Printers are on the restaurant's own network. */
export const line = { isCut: false };

export function takeFault(path: string, userNames: readonly string[]): Fault | undefined {
  if (line.isCut) return { path, kind: 'lose-request', times: 1 };
  return useUp((f) => [path, '*'].includes(f.path) && (!f.user || userNames.includes(f.user)));
}

/** Of a device in the restaurant, which the line doesn't concern. */
export const takeDeviceFault = (device: string): Fault | undefined => useUp(({ path }) => path === device);

/** One turn of the first fault that fits. */
function useUp(fits: (fault: Fault) => boolean): Fault | undefined {
  const fault = faults.find(fits);
  if (!fault) return undefined;
  if (fault.skip) {
    fault.skip--;
    return undefined;
  }
  if (--fault.times <= 0) faults.splice(faults.indexOf(fault), 1);
  return fault;
}

/** A connection that closes without a byte makes a browser repeat the request by itself, unseen by the page. */
export function cut(response: ServerResponse): void {
  response.socket?.end('connection lost\r\n');
}
