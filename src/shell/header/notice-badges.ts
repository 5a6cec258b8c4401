/*
 * Keeps the two header flags in step with one stored record under `KEY`, which holds the notice
 * types and both flags. Most events end in `store`, which merges a change into that record and
 * reads the fields back from it, so the flags outlive a restart of the page.
 */
import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Numeric } from '../../core/records/values.ts';

/** Every other type of notice is a complaint from a marketplace. */
export const RELEASE_NOTES = 1;
const KEY = 'complaint-notification';

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** A complaint of this type has come in, or was dealt with elsewhere. */
    'complain-notification': Numeric;
    'delete-morvel-complaints': Numeric;
    'app:complaintblink-notification': boolean;
    'delivery-status-update': { type: Numeric; status: boolean };
  }
}

/** The dots for unread release notes and open complaints. It listens also while no header is shown. */
@Injectable({ providedIn: 'root' })
export class NoticeBadges {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);

  isNewAnnouncment = false;
  isNewComplaint = false;

  /**
   * The stored state is read at once and again at each login, since the record may have changed in
   * between.
   */
  constructor() {
    const events = this.eventListener;
    this.read();
    events.subscribe('user:loggedin', () => this.read());
    events.subscribe('app:user-notification', (types) => this.userNotification(types.map(Number)));
    events.subscribe('complain-notification', (type) => this.setComplaint(type, true));
    events.subscribe('delete-morvel-complaints', (type) => this.setComplaint(type, false));
    // Sets the field alone and leaves the record as it was, so the next `read` puts the stored
    // value back.
    events.subscribe('app:complaintblink-notification', (open) => (this.isNewComplaint = open));
  }

  markReleaseNotesRead(): void {
    this.store({ isNewAnnouncment: false });
  }

  private userNotification(types: number[]): void {
    this.store({ isNewAnnouncment: types.includes(RELEASE_NOTES), ...withTypes(types) });
  }

  /**
   * The type is taken out of the list before it is added, so a repeated complaint stays a single
   * entry. With [1, 4] stored, another 4 gives [1, 4] again; its removal gives [1], and the
   * complaint dot goes out because only release notes are left.
   */
  private setComplaint(type: Numeric, status: boolean): void {
    if (status && Number(type) === RELEASE_NOTES) return;
    const others = this.storage.read(KEY)?.notification_type?.filter((known) => known !== Number(type)) ?? [];
    this.store(withTypes(status ? [...others, Number(type)] : others));
    this.eventListener.publish('delivery-status-update', { type, status });
  }

  /**
   * Keys missing from `change` keep their stored value.
   */
  private store(change: { isNewAnnouncment?: boolean; isNewComplaint?: boolean }): void {
    this.storage.add(KEY, { ...this.storage.read(KEY), ...change });
    this.read();
  }

  private read(): void {
    const stored = this.storage.read(KEY);
    this.isNewAnnouncment = !!stored?.isNewAnnouncment;
    this.isNewComplaint = !!stored?.isNewComplaint;
  }
}

function withTypes(types: number[]) {
  return { notification_type: types, isNewComplaint: types.some((type) => type !== RELEASE_NOTES) };
}
