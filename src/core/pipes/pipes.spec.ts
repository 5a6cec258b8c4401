/*
 * Tests the pipes, mostly by calling `transform` on instances made by hand. The elapsed time needs
 * a real component, since its pipe injects Angular services and lives on change detection and
 * destruction. The date and currency tests first store the settings that their pipes depend on.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StorageService } from '../records/storage.service.ts';
import { elapsedText } from './age-texts.ts';
import { ElapsedTimePipe, TimeAgoPipe } from './age.pipes.ts';
import { AppDatePipe, AppUtcDateTimePipe } from './date.pipes.ts';
import { CurrencyDecimalPipe, FixedDecimalPipe } from './decimal.pipes.ts';
import { GroupByPipe, PropertyFilterPipe } from './list.pipes.ts';

const MINUTE = 60;
const HOUR = 3600;
const DAY = 86_400;

@Component({
  selector: 'app-order-card',
  imports: [ElapsedTimePipe],
  template: '{{ opened | elapsedTime }}',
  changeDetection: ChangeDetectionStrategy.Eager,
})
class OrderCard {
  /**
   * Text, as an order's key may be. Thirty seconds is below the limit of 45, so the card starts
   * with "a few seconds".
   */
  opened = String(Math.floor(Date.now() / 1000) - 30);
}

describe('pipes', () => {
  const storage = new StorageService();
  // Runs after a failed test too, so a faked clock can't leak into the next one.
  afterEach(() => vi.useRealTimers());

  it('show dates by the stored patterns, and server times in the company’s zone', () => {
    storage.addRaw('js-date-format', 'MMM-dd-yy');
    storage.addRaw('js-date-time-format', 'dd/MM/yyyy hh:mm:ss aa');
    storage.addRaw('js-timezone', 'Asia/Kolkata');
    expect(['2024-03-04 10:20:30', '', 'soon'].map((value) => new AppDatePipe().transform(value))).toEqual([
      'Mar-04-24',
      '',
      '',
    ]);
    // Kolkata is 5:30 ahead of UTC, so 20:00 becomes 01:30 on the following day.
    expect(new AppUtcDateTimePipe().transform('2024-03-04 20:00:00')).toBe('05/03/2024 01:30:00 AM');
  });

  // Zero is an amount and gets its decimals; only the empty text stays empty. Parsing stops at the
  // first character that is no part of a number, so "12.5 kg" counts as 12.5.
  it('show decimals', () => {
    const fixed = new FixedDecimalPipe();
    expect([
      fixed.transform('3.14159', 3),
      fixed.transform(0),
      fixed.transform('12.5 kg'),
      fixed.transform(''),
    ]).toEqual(['3.142', '0.00', '12.50', '']);
    storage.add('currencySetting', { sign: '', placement: '1', decimalpoint: '3' });
    expect(new CurrencyDecimalPipe().transform(10)).toBe('10.000');
  });

  it.each([
    [-100, 'Just now'],
    [28, 'Just now'],
    [90, '1 minute ago'],
    [3 * DAY, '3 days ago'],
    [8 * DAY, '1 week ago'],
    [400 * DAY, '1 year ago'],
  ])('call %i seconds "%s"', (seconds, text) => {
    expect(new TimeAgoPipe().transform(Date.now() - seconds * 1000)).toBe(text);
  });

  // The values lie near the limits: 23.5 hours round to 24 and so become "a day", and 1000 / 365 =
  // 2.74 rounds to 3 years.
  it.each([
    [50, 'a minute'],
    [10 * MINUTE, '10 Min'],
    [59.5 * MINUTE, '00:59 Hr'],
    [65 * MINUTE, '01:05 Hr'],
    [23.5 * HOUR, 'a day'],
    [10 * DAY, '10 days'],
    [40 * DAY, 'a month'],
    [200 * DAY, '7 months'],
    [400 * DAY, 'a year'],
    [1000 * DAY, '3 years'],
  ])('call an order of %i seconds "%s"', (seconds, text) => {
    expect(elapsedText(seconds)).toBe(text);
  });

  it('keep an elapsed time up to date with one timer, which ends with the screen', () => {
    // `Date` is faked along with the timers, so that the measured time moves on when they are
    // advanced.
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
    const card = TestBed.createComponent(OrderCard);
    const element = card.nativeElement as HTMLElement;
    card.autoDetectChanges();
    expect(element.textContent).toBe('a few seconds');
    vi.advanceTimersByTime(10 * MINUTE * 1000 + 5000);
    // At the last refresh about 30 + 600 seconds have passed. That is 10.5 minutes, right where
    // rounding turns from 10 to 11, so both are accepted.
    expect(element.textContent).toMatch(/^1[01] Min$/);
    card.destroy();
    vi.advanceTimersByTime(1000);
    // One second is too short for a waiting 30-second refresh to fire; had `ngOnDestroy` not
    // cleared it, it would still be counted.
    expect(vi.getTimerCount()).toBe(0);
  });

  // "constructor" stands for keys that plain objects inherit. The numbers move to the front, the
  // other kinds keep their order.
  it('group and filter', () => {
    const jobs = ['NETWORK', '2', 'constructor', '1', 'NETWORK'].map((kind) => ({ kind }));
    const groups = new GroupByPipe().transform(jobs, 'kind');
    expect(groups.map(({ key, value }) => `${key}:${value.length}`)).toEqual([
      '1:1',
      '2:1',
      'NETWORK:2',
      'constructor:1',
    ]);

    const rows = [{ name: 'KEBAB' }, { code: 'ab1' }, { name: 'Soup' }, {}];
    // "aB" is found in the name of the first row and the code of the second, whatever the case.
    expect(TestBed.inject(PropertyFilterPipe).transform(rows, { name: 'aB', code: 'aB' })).toEqual(
      rows.slice(0, 2),
    );
  });
});
