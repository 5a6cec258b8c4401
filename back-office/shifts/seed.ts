import { dateTimeText } from '../core/clock.ts';
import type { Seed } from '../core/seed.ts';
import { startShift, type Opening } from './running-shift.ts';

export function seed(source: Seed): void {
  const running =
    source.section<{ running: { user: string; opening: Opening[] }[] }>('shifts')?.running ?? [];
  for (const { user, opening } of running) startShift(user, user, dateTimeText(), opening);
}
