/*
 * Measures how soon a ledger of 5,000 rows is painted after its reply, as the median of five
 * openings. The demo office is told beforehand to give a prepared reply, once for each round.
 * Every round opens the same account and leaves it with "Cancel", so that the next starts without
 * the table.
 */
import { button } from '../e2e/steps.ts';
import { landOn, openFromMenu } from '../e2e/summary-steps.ts';
import { median } from './figures.ts';
import { paintedAt, repliedAt, watchFor } from './first-paint.ts';
import { type Row, within } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const [ROWS, ROUNDS, GOAL_MS] = [5000, 5, 200];
const PATH = 'cashiering/list';

async function drawing({ page, office }: Terminal): Promise<number[]> {
  const row = {
    Tran_Datetime: '2026-01-01 12:00',
    Master_Name: 'On account',
    Description: 'On account||',
    Credit: '0',
    Debit: '12.5',
    isvoid: '0',
    is_grn: '0',
    Tran_Type: 'POSTING',
  };
  // Rows differ in id and balance only: the first has 0, the last 4,999 × 12.5 = 62,487.5.
  const data = Array.from({ length: ROWS }, (_, id) => ({
    ...row,
    foliodetailunkid: id,
    Balance: id * 12.5,
  }));
  await office.demo('faults', {
    path: PATH,
    kind: 'reply',
    reply: { data, balance: ROWS * 12.5 },
    times: ROUNDS,
  });
  await landOn(page, office, '0');
  await openFromMenu(page, 'Account lookup');

  const samples = [];
  for (let round = 0; round < ROUNDS; round++) {
    await pause(500);
    // Leaves `repliedAt` no reply of an earlier round to find.
    await page.evaluate(() => performance.clearResourceTimings());
    await page.evaluate(watchFor, 'page-cashering tbody tr');
    await button(page, 'Harbour Law').tap();
    samples.push((await paintedAt(page)) - (await repliedAt(page, PATH)));
    await button(page, 'Cancel').tap();
  }
  return samples;
}

export default async (): Promise<Row[]> => [
  within('A ledger of 5,000 rows, after the reply', median(await Terminal.use([], drawing)), GOAL_MS),
];
