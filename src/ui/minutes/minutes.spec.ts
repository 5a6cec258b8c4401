/*
 * Opens the two minutes dialogs through `ModalService` and works them as a user would, by typing,
 * pressing keys and clicking. Each test keeps the promise from the opening call and awaits it only
 * after saving, because it settles when the dialog closes.
 */
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { button, prepareKit, shown } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../modal/modal.service.ts';
import { PreparationTimeComponent } from './preparation-time.component.ts';
import { RangeTimerComponent } from './range-timer.component.ts';

async function readWarning(message: string): Promise<void> {
  await expect.element(page.getByRole('alertdialog')).toMatchTextContent(message);
  await button('OK').click();
}

beforeEach(prepareKit);

describe('the range timer', () => {
  const open = () =>
    TestBed.inject(ModalService).openSmallModal(RangeTimerComponent, { title: 'Delivery Time', minValue: 0 });

  it('refuses 200 and nothing, and takes 17', async () => {
    const minutes = open();
    // Both rounds use the same dialog: a refused value only brings up a warning and leaves it
    // open.
    for (const [typed, warning] of [
      ['200', 'Enter delivery time between 15 to 180'],
      ['', 'Please select delivery time'],
    ]) {
      await page.getByRole('textbox').fill(typed);
      await button('Save').click();
      await readWarning(warning);
    }
    await page.getByRole('textbox').fill('17');
    await button('Save').click();
    expect(await minutes).toBe('17');
  });

  it('slides in steps from 30', async () => {
    const minutes = open();
    await shown('range-timer');
    // Tab goes from the text field to the slider, where one press adds a step of 15 to the initial
    // 30.
    await userEvent.keyboard('{Tab}{ArrowRight}');
    await expect.element(page.getByRole('textbox')).toHaveValue('45');
    await button('Save').click();
    expect(await minutes).toBe(45);
  });
});

describe('the preparation time', () => {
  const open = () => TestBed.inject(ModalService).openSmallModal(PreparationTimeComponent);

  // Typing 30 passes through a valid 3 and then exceeds 25, so the field falls back to 15. The
  // arrow cases stop at the limits 25 and 0.
  it.each([
    ['', '15'],
    ['07', '7'],
    ['30', '15'],
    ['x', '15'],
    ['24{ArrowUp}{ArrowUp}', '25'],
    ['1{ArrowDown}{ArrowDown}', '0'],
  ])('after "%s" is %s', async (keys, expected) => {
    const minutes = open();
    await shown('range-slider');
    await userEvent.keyboard(`${keys}{Enter}`);
    expect(await minutes).toBe(expected);
  });

  it('is not saved empty', async () => {
    const minutes = open();
    await page.getByRole('textbox').clear();
    await button('Save').click();
    await readWarning('Enter the preparation time');
    // The emptied field counts as 0 here, so one step gives 1.
    await button('One minute more').click();
    await button('Save').click();
    expect(await minutes).toBe('1');
  });
});
