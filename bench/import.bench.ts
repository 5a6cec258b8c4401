/*
 * Times an Excel file of 10,000 rows from its upload until the import shows the first rows of its
 * table. The time is taken before "Next" is pressed; what follows only makes sure that the import
 * gets through the whole file and counts every row as invalid.
 */
import writeExcelFile from 'write-excel-file/node';
import { COUNT_COLUMNS, openCountImport, upload } from '../e2e/report-steps.ts';
import { button } from '../e2e/steps.ts';
import { paintedAt, watchFor } from './first-paint.ts';
import type { Row } from './row.ts';
import { Terminal } from './terminal.ts';

const ROWS = 10_000;
const SHOWN_MS = 2000;

export default (): Promise<Row[]> =>
  Terminal.use(['--history', '0'], async ({ page }) => {
    await page.addInitScript(`globalThis.PLATFORM = 'web'`);
    const rows = Array.from({ length: ROWS }, (_, row) => [`Item ${row}`, row, 'piece', 0.4]);
    const file = await writeExcelFile([COUNT_COLUMNS, ...rows]).toBuffer();
    await openCountImport(page);

    await page.evaluate(watchFor, 'import tbody tr');
    // Taken before the upload, so handing the file over is part of the measured time.
    const chosenAt = await page.evaluate(() => performance.now());
    await upload(page, file);
    const value = (await paintedAt(page)) - chosenAt;

    await button(page.locator('import'), 'Next').click();
    // Waits for progress above zero: "1 / 10000" matches, "0 / 10000" doesn't.
    await page.getByText(new RegExp(`[1-9]\\d* / ${ROWS}`)).waitFor();
    await page.getByText(`${ROWS} invalid`).waitFor({ timeout: 60_000 });
    const measured = '10,000 imported rows are read and shown';
    return [{ measured, value, unit: 'ms', goal: `within ${SHOWN_MS} ms`, met: value <= SHOWN_MS }];
  });
