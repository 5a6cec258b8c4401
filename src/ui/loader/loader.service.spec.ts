/*
 * Checks the loader by what the user meets: which element a tap would hit, and which text is on
 * the screen. The tests open and close loaders in overlapping order, since the service keeps two
 * lists of waits but draws a single shield. The last one sets that shield against a dialog, above
 * or beneath which it has to lie.
 */
import { TestBed } from '@angular/core/testing';
import { userEvent } from 'vitest/browser';
import { AlertService } from '../alert/alert.service.ts';
import { button, prepareKit, shown, textsOf } from '../../testing/dialog-gestures.ts';
import { LoaderService } from './loader.service.ts';

let loader: LoaderService;
const underTheFinger = () => document.elementFromPoint(5, 5);

beforeEach(async () => {
  await prepareKit();
  loader = TestBed.inject(LoaderService);
});

it('blocks taps at once and appears after 300 ms', () => {
  loader.showLoader();
  const shield = underTheFinger() as HTMLElement;
  expect(shield).toHaveClass('loader');
  const opacityAt = (ms: number) => {
    // Setting the clock of the animations spares the test the wait and any dependence on timing.
    for (const animation of shield.getAnimations()) animation.currentTime = ms;
    return getComputedStyle(shield).opacity;
  };
  expect([opacityAt(290), opacityAt(310)]).toEqual(['0', '1']);
});

it('shows one for all, closes the oldest first, and keeps the sync check apart', () => {
  // Closing with nothing open must leave no debt that would swallow the next loader.
  loader.closeLoader();
  loader.showLoader();
  loader.showLoader('Printing...');
  loader.closeLoader();
  loader.closeProcessLoader();
  expect(textsOf('.loader')).toEqual(['Printing...']);
  loader.showProcessLoader();
  loader.closeLoader();
  loader.closeLoader();
  expect(textsOf('.loader')).toEqual(['Checking for orders to sync...']);
  loader.closeProcessLoader();
  expect(textsOf('.loader')).toEqual([]);
});

it('lets a question asked meanwhile be answered, except while that dialog is at work itself', async () => {
  loader.showLoader();
  const answer = TestBed.inject(AlertService).askConfirmation({ primaryButton: 'Yes' });
  await shown('alert-modal');
  // This second loader is newer than the question and covers it. When the work ends, the newest
  // place is given up, and the shield is beneath the dialog again, though a loader is still open.
  await loader.during(async () => {
    expect(underTheFinger()).toHaveClass('loader');
    await userEvent.keyboard('{Enter}');
  });
  await button('Cancel').click();
  expect(await answer).toBe(false);
  expect(underTheFinger()).toHaveClass('loader');
});
