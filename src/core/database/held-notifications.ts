import { NotificationEvent } from '../enumerations.ts';
import type { LocalStore } from './local-store.ts';

/** A guest message that was kept while offline. */
export interface NotificationEntry {
  guestunkid?: string;
  eventname: string;
  messagebody?: string | null;
  linkmasterunkid?: string;
  request?: string;
}

const UNKNOWN_EVENT = 0;

export function notificationKey({ guestunkid, eventname }: NotificationEntry): string {
  const events: Record<string, number | undefined> = NotificationEvent;
  return `${guestunkid ?? ''}_${events[eventname] ?? UNKNOWN_EVENT}`;
}

/** Guest messages that wait for their order to reach the back office. */
export class HeldNotifications {
  private readonly store: LocalStore;

  constructor(store: LocalStore) {
    this.store = store;
  }

  /** Appends the entries to those under the key of the first. */
  async add(entries: readonly NotificationEntry[]): Promise<void> {
    if (!entries.length) return;
    const key = notificationKey(entries[0]);
    await this.store.change<NotificationEntry[]>('notification', [key], (stored) => [
      [key, [...(stored.get(key) ?? []), ...entries]],
    ]);
  }

  async all(): Promise<NotificationEntry[]> {
    return (await this.store.read<NotificationEntry[]>('notification')).flat();
  }

  remove(key: string): Promise<void> {
    return this.store.change('notification', [key], () => [[key, undefined]]);
  }
}
