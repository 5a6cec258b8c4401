/*
 * Measures how long one line takes to move to the other pane of the split editor, in an order of
 * 100 lines. The order is enlarged in the back office first and opened from the floor only then,
 * so that the editor gets the long version. The median of nine moves is held against the goal.
 */
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import { actOn, openFloor } from '../e2e/floor-steps.ts';
import { NO_HISTORY, pick } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { median } from './figures.ts';
import { timeTap } from './first-paint.ts';
import { type Row, within } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const [LINES, MOVES, GOAL_MS] = [100, 9, 50];

/** From the tap on a row's arrow until the row is painted in the other pane. */
async function moving({ page, office }: Terminal): Promise<number[]> {
  const running = await office.demo<OrderRecord[]>('table/folio?state=running');
  // The floor finds the order by its table's name, so it must have one. If no order fits, the
  // destructuring throws.
  const { guestdata, orderdata } = running.find(
    (order) => order.guestdata.table_name && !order.paymentdata.length,
  )!;
  // Repeats the order's own lines: of three, index 4 copies the second. Each copy needs its own
  // name, by which the moves below find it.
  const lines = Array.from({ length: LINES }, (_, index) => ({
    ...orderdata[index % orderdata.length],
    foliodetailunkid: `${900_000 + index}`,
    product_name: `Dish ${index}`,
  }));
  await office.demo('table/folio', {
    where: { foliounkid: guestdata.foliounkid },
    set: { orderdata: lines },
  });
  await openFloor(page, office, 'manager');
  await actOn(page, guestdata.table_name, 'Split');
  await pick(page, 'Split by quantity');
  await button(page.getByRole('alertdialog'), 'Split').tap();

  const samples = [];
  for (let index = 0; index < MOVES; index++) {
    await pause(500);
    // A new dish each round, as the last one is already on the right. The whole label is compared,
    // so `Dish 1` does not match `Dish 10`.
    const row = `[role=group][aria-label="Dish ${index}"]`;
    samples.push(await timeTap(page.locator(`.left ${row} .move`), `.right ${row}`));
  }
  return samples;
}

export default async function split(): Promise<Row[]> {
  const value = median(await Terminal.use(NO_HISTORY, moving));
  const measured = `A move in the split editor, ${LINES} lines`;
  return [within(measured, value, GOAL_MS)];
}
