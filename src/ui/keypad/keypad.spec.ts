import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keypads } from '../../pages/kit/kit-samples.ts';
import { button, outcome, prepareKit, shown, textsOf } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../modal/modal.service.ts';
import { CodeReader } from './code-reader.service.ts';
import type { KeypadReport } from './keypad-params.ts';
import { KeypadComponent } from './keypad.component.ts';

const open = (mode: string) => outcome(TestBed.inject(ModalService).openKeypadModal(keypads[mode]));

/** Between two keys of a hand. */
const pause = () => new Promise((done) => setTimeout(done, 120));

beforeEach(prepareKit);

it('takes 7 and 00 over the initial 5', async () => {
  const ended = open('Quantity');
  await expect.element(page.getByRole('dialog', { name: 'Quantity' })).toMatchTextContent('from 1 to 999');
  for (const key of ['7', '00', 'Enter']) await button(key).click();
  expect(await ended).toEqual({ result: { action: 'qty', value: '700' } });
});

it('sells by amount from the hardware keyboard', async () => {
  const ended = open('By weight');
  await shown('keypad');
  await userEvent.keyboard('{Tab}{Tab}{Tab}50{Enter}');
  expect(await ended).toEqual({ result: { action: 'qty', value: '0.2500' } });
});

it('stays open on a value out of range, ignores a point that it does not offer, and closes on Escape', async () => {
  const ended = open('Seat');
  await shown('keypad');
  await userEvent.keyboard('1.20');
  await pause();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => textsOf('.has-error .entry')).toEqual(['120']);
  await userEvent.keyboard('{Escape}');
  expect(await ended).toEqual({ rejected: undefined });
});

/** Keys with times of their own, 5 ms apart as a reader types them, however long the screen takes for each. */
function scan(code: string, pace = 5): void {
  const start = performance.now();
  const target = document.activeElement ?? document.body;
  [...code, 'Enter'].forEach((key, index) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    Object.defineProperty(event, 'timeStamp', { value: start + index * pace });
    const isTyped = target.dispatchEvent(event) && key.length === 1;
    if (isTyped && target instanceof HTMLInputElement)
      target.setRangeText(key, target.selectionStart ?? 0, target.selectionEnd ?? 0, 'end');
  });
}

it('takes no barcode for a weight', async () => {
  const ended = open('By weight');
  await shown('keypad');
  await userEvent.keyboard('2');
  await pause();
  scan('833');
  await expect.poll(() => textsOf('.weighing span')).toEqual(['2', '400.0000']);
  await pause();
  await userEvent.keyboard('{Enter}');
  expect(await ended).toEqual({ result: { action: 'qty', value: '2' } });
});

it('takes the weight of a scale, and for a PIN no barcode', async () => {
  const weighed = open('By weight');
  await shown('keypad');
  scan('0.45');
  expect(await weighed).toEqual({ result: { action: 'qty', value: '0.45' } });
  const signed = open('PIN');
  await shown('keypad');
  scan('5000112637922');
  await pause();
  scan('0042');
  expect(await signed).toEqual({ result: { action: 'pin', value: '0042' } });
});

it('leaves an amount as it was when somebody scans into it, and takes what a hand or a scale types', async () => {
  TestBed.inject(CodeReader);
  const field = document.createElement('input');
  field.inputMode = 'decimal';
  document.body.append(field);
  onTestFinished(() => field.remove());
  const entered: string[] = [];
  field.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter') entered.push(field.value);
  });
  field.value = '1';
  field.select();
  scan('5000112637922');
  expect(field.value).toBe('1');
  await pause();
  await userEvent.keyboard('5');
  expect(field.value).toBe('5');
  for (const [typed, pace] of [
    ['12500000', 70],
    ['0012.450', 5],
  ] as const) {
    await pause();
    field.select();
    scan(typed, pace);
  }
  expect(entered).toEqual(['12500000', '0012.450']);
});

it('never puts a PIN on the screen', async () => {
  const ended = open('PIN');
  await shown('keypad');
  await userEvent.keyboard('0042');
  await expect.poll(() => textsOf('.entry')).toEqual(['••••']);
  await userEvent.keyboard('{Enter}');
  expect(await ended).toEqual({ result: { action: 'pin', value: '0042' } });
});

it('reports every key when it is placed in a screen, but not while a dialog covers it', async () => {
  const fixture = TestBed.createComponent(KeypadComponent);
  const reports: KeypadReport[] = [];
  Object.assign(fixture.componentInstance, keypads['Seat']).onEnter.subscribe((report) =>
    reports.push(report),
  );
  fixture.detectChanges();

  const covering = open('Tip');
  await shown('keypad.dialog');
  await userEvent.keyboard('9{Enter}');
  await covering;
  await userEvent.keyboard('04{Enter}');

  expect(reports).toEqual([
    { action: 'seat', value: '0', error: true, next: false },
    { action: 'seat', value: '4', error: false, next: false },
    { action: 'seat', value: '4' },
  ]);
});
