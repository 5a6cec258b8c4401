/*
 * Compares the encoding of tickets and pictures with that of receipt-printer-encoder, then saves
 * real orders to time the printer's first byte and to see whether the heap grows. The encoder rows
 * run in this process without a browser. The other two get a terminal each, one after the other,
 * and share `printOrder`, which starts from an empty order and no prints and leaves both that way
 * for the next round.
 */
import { expect } from '@playwright/test';
import Encoder from '@point-of-sale/receipt-printer-encoder';
import { lines, openOrderScreen, press } from '../e2e/order-steps.ts';
import { type Printed, tearOff } from '../e2e/print-steps.ts';
import { encodePicture, encodeText } from '../src/platform/printing/esc-pos.ts';
import { median } from './figures.ts';
import { enterLines, SMALL_MENU } from './orders.ts';
import type { Row } from './row.ts';
import { inputOf, Terminal } from './terminal.ts';

const [WIDTH, HEIGHT] = [576, 456];
const SAVES = 7;
const TICKETS = Number(process.env['TICKETS'] ?? 1000);
const COPIES = 50;

/** The median of one call, in ms. */
function timeOf(work: () => unknown): number {
  const times = Array.from({ length: 200 }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  });
  // The first 50 of the 200 runs are dropped, as they are slower until the engine has warmed up to
  // the code.
  return median(times.slice(50));
}

function beside(measured: string, ours: () => unknown, peer: () => unknown): Row {
  const [value, besideValue] = [timeOf(ours), timeOf(peer)];
  // 0.02 ms beside 0.3 ms meets the goal, as 10 x 0.02 = 0.2; 0.04 ms would miss it.
  const goal = { goal: '10 x faster', met: 10 * value <= besideValue };
  return { measured, value, beside: 'receipt-printer-encoder', besideValue, unit: 'ms', ...goal };
}

function encoderRows(): Row[] {
  const text = Array.from(
    { length: 40 },
    (_, line) => `${line + 1} Crème brûlée, large`.padEnd(42) + '12.50',
  );
  // Rows of strokes with white between them, as letters are.
  const isInk = (dot: number) => Math.floor(dot / WIDTH) % 32 < 22 && (dot * 7) % 23 < 6;
  // Four bytes make a dot: `at >> 2` is its number, and the fourth byte, its opacity, stays 255.
  // Dot 0 is ink, so bytes 0 to 2 are 0; dot 1 gives 7 % 23 = 7, so bytes 4 to 7 are all 255.
  const data = Uint8ClampedArray.from({ length: WIDTH * HEIGHT * 4 }, (_, at) =>
    at % 4 < 3 && isInk(at >> 2) ? 0 : 255,
  );
  const picture = { width: WIDTH, height: HEIGHT, data };
  // A new encoder for each call, so that no run builds on the one before; making it counts in the
  // peer's time.
  const peer = () => new Encoder({ imageMode: 'raster', columns: 48 }).initialize();
  return [
    beside(
      'A text ticket of 40 lines as bytes',
      () => encodeText([text]),
      () =>
        text
          .reduce((encoder, line) => encoder.line(line), peer())
          .cut()
          .encode(),
    ),
    beside(
      `A picture of ${WIDTH} x ${HEIGHT} as bytes`,
      () => encodePicture(picture),
      () => peer().image(picture, WIDTH, HEIGHT, 'threshold').cut().encode(),
    ),
  ];
}

/** Saves an order of five lines; gives when the printer had the first byte of the first of its `copies`. */
async function printOrder({ page, office }: Terminal, copies = 1): Promise<number> {
  await enterLines(page, 5);
  await press(page, 'Save');
  await lines(page).first().waitFor({ state: 'detached' });
  // An empty order says nothing about the printer, so the office is asked until exactly `copies`
  // prints are there.
  await expect
    .poll(async () => (await office.demo<Printed[]>('printed')).length, { timeout: 120_000 })
    .toBe(copies);
  const [{ at }] = await office.demo<Printed[]>('printed');
  // Without this the next call would find these prints and take them for its own.
  await tearOff(office);
  return at;
}

async function firstByte(terminal: Terminal): Promise<Row> {
  await openOrderScreen(terminal.page);
  const watch = await terminal.page.evaluateHandle(() => {
    const seen = { tappedAt: 0 };
    // Listening in the capture phase gets the time before the application's own handlers run. It
    // is wall-clock time because it is subtracted from the printer's `at`, which comes from
    // outside the page.
    addEventListener('click', () => (seen.tappedAt = Date.now()), true);
    return seen;
  });
  const waits: number[] = [];
  for (let round = 0; round < SAVES; round++) {
    waits.push((await printOrder(terminal)) - (await watch.evaluate((seen) => seen.tappedAt)));
  }
  const measured = `From the tap on "Save" to the printer's first byte`;
  return { measured, value: median(waits), beside: 'the fixed wait in it', besideValue: 800, unit: 'ms' };
}

async function memory(terminal: Terminal): Promise<Row> {
  // One save now gives 50 prints, so 1,000 tickets take 20 orders.
  await terminal.office.demo('table/print_template', { set: { printingcounter: String(COPIES) } });
  await openOrderScreen(terminal.page);
  const session = await inputOf(terminal.page);
  const heapAfter = async (tickets: number) => {
    for (let printed = 0; printed < tickets; printed += COPIES) await printOrder(terminal, COPIES);
    // Collected first, so that the figure is what is still held and not garbage that merely waits.
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize / 2 ** 20;
  };
  // The first 100 tickets bring the heap to its working size, and growth counts from there: 40 MB
  // before allows 46 MB after.
  const besideValue = await heapAfter(2 * COPIES);
  const value = await heapAfter(TICKETS);
  const goal = { goal: 'within 15 %', met: value <= 1.15 * besideValue };
  return {
    measured: `Memory after ${TICKETS} more tickets`,
    value,
    beside: 'before',
    besideValue,
    unit: 'MB',
    ...goal,
  };
}

export default async (): Promise<Row[]> => [
  ...encoderRows(),
  await Terminal.use(SMALL_MENU, firstByte),
  await Terminal.use(SMALL_MENU, memory),
];
