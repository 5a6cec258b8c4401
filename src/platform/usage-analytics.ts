import { Injectable } from '@angular/core';
import { settings } from './settings.ts';

export interface UsageSession {
  companyId: string;
  companyName: string;
  platform: string;
  userId: string;
  appVersion: string;
}

/** Hands usage events to the `recordUsage` setting; without that setting nothing is recorded. */
@Injectable({ providedIn: 'root' })
export class UsageAnalytics {
  trackSession(session: UsageSession): void {
    record('session', session);
  }

  trackEvent(category: string, action: string, label: string): void {
    record('event', { category, action, label });
  }
}

function record(kind: 'session' | 'event', details: object): void {
  try {
    settings.recordUsage?.(kind, details);
  } catch (error) {
    // Somebody else's script: it must never stop an order.
    console.warn('Usage was not recorded', error);
  }
}
