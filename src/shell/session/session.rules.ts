import type { GeneralConfig } from '../../core/records/session-records.ts';

const DEFAULT_SYNC_MINUTES = 4;
const MAX_SYNC_MINUTES = 10;

export function syncMinutes(setting: string | null): number {
  const minutes = Number(setting);
  return minutes > 0 ? Math.min(minutes, MAX_SYNC_MINUTES) : DEFAULT_SYNC_MINUTES;
}

/** Whether the back office has moved on from the working date that this terminal has stored. */
export function isDayClosed({ workingdate }: GeneralConfig, currentDate: string | undefined): boolean {
  return !!workingdate && !!currentDate && currentDate.slice(0, 10) > workingdate.slice(0, 10);
}

export type StartLink = { page: 'LoginPage'; id: string } | { page: 'ResetPasswordPage'; data: string };

/** What the address after "#" asks for; nothing for an ordinary start. */
export function startLink(hash: string): StartLink | undefined {
  const [, route, rest] = /^#\/(login|reset-password)\/([^?]*)/.exec(hash) ?? [];
  if (!route || (route === 'login' && !rest)) return undefined;
  const value = decoded(rest);
  return route === 'login' ? { page: 'LoginPage', id: value } : { page: 'ResetPasswordPage', data: value };
}

/** A link that a mail program has cut short is for the back office to refuse. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
