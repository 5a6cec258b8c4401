import { ChangeDetectorRef, inject, NgZone, type OnDestroy, Pipe, type PipeTransform } from '@angular/core';
import { readDate } from '../dates/date-forms.ts';
import type { DateValue } from '../dates/date-time-util.ts';
import type { Numeric } from '../records/values.ts';
import { ageText, elapsedText } from './age-texts.ts';

const REFRESH_MS = 30_000;

/** What is no date comes back as it is. */
@Pipe({ name: 'timeAgo' })
export class TimeAgoPipe implements PipeTransform {
  transform<T extends DateValue>(value: T): T | string {
    if (!value) return value;
    const seconds = Math.floor((Date.now() - readDate(value).getTime()) / 1000);
    return isNaN(seconds) ? value : ageText(seconds);
  }
}

/** The time since a moment given in seconds, such as an order's key. It keeps itself up to date. */
@Pipe({ name: 'elapsedTime', pure: false })
export class ElapsedTimePipe implements PipeTransform, OnDestroy {
  private readonly view = inject(ChangeDetectorRef);
  private readonly zone = inject(NgZone);
  private timer?: ReturnType<typeof setTimeout>;

  transform(since: Numeric | null | undefined): string {
    if (!Number(since)) return '';
    // A pending timer is left alone: it fires sooner than a new one would, and this runs at every check.
    this.timer ??= this.zone.runOutsideAngular(() => setTimeout(() => this.refresh(), REFRESH_MS));
    return elapsedText(Math.round(Math.abs(Date.now() / 1000 - Number(since))));
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }

  private refresh(): void {
    this.timer = undefined;
    this.zone.run(() => this.view.markForCheck());
  }
}
