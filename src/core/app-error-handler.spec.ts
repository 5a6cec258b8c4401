/*
 * Checks that whatever reaches the error handler closes the loader, that only a reason with
 * content is reported, and that rejections outside Angular's zone reach the given callback.
 */
import { ErrorHandler, NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { LoaderService } from '../ui/loader/loader.service.ts';
import { takeStrayRejections } from './app-error-handler.ts';

describe('AppErrorHandler', () => {
  afterEach(() => vi.restoreAllMocks());

  it.each([
    ['an error', new Error('broken'), 1],
    ['a refusal that nobody caught', { status: 'error' }, 1],
    ['a dismissed dialog', undefined, 0],
    ['a dialog closed with false', false, 0],
  ])('%s: %o closes a loader and is reported %i times', (_, reason, times) => {
    // The console is silenced as well as watched, so expected errors don't clutter the test
    // output.
    const reported = vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
    const closed = vi.spyOn(TestBed.inject(LoaderService), 'closeLoader');

    TestBed.inject(ErrorHandler).handleError(reason);

    expect(reported).toHaveBeenCalledTimes(times);
    expect(closed).toHaveBeenCalledOnce();
  });

  it('hears of a promise that rejects outside the zone', async () => {
    const failure = new Error('broken');
    // The callback has to be in place before the timer fires, or the rejection would pass unheard.
    const heard = new Promise((resolve) => takeStrayRejections(resolve));
    TestBed.inject(NgZone).runOutsideAngular(() => setTimeout(() => void Promise.reject(failure)));
    expect(await heard).toBe(failure);
  });
});
