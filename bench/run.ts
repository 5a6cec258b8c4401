// npm run bench [name ...]: runs every `name.bench.ts` of this folder, or the named ones, one after another.
import { readdirSync } from 'node:fs';
import type { Benchmark, Row } from './row.ts';

const SUFFIX = '.bench.ts';
/**
 * `print.bench.ts` becomes `print`, while helpers such as `row.ts` lack the suffix and drop out.
 */
const all = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith(SUFFIX))
  .map((file) => file.slice(0, -SUFFIX.length));
const names = process.argv.length > 2 ? process.argv.slice(2) : all;

/**
 * A wrong name ends the run before anything is measured, with code 2; code 1 stands for a missed
 * goal or a failed benchmark.
 */
const unknown = names.filter((name) => !all.includes(name));
if (unknown.length > 0) {
  console.error(`No such benchmark: ${unknown.join(', ')}. There are: ${all.join(', ')}.`);
  process.exit(2);
}

function cells(name: string, row: Row): string[] {
  const figure = (value: number) =>
    `${value.toLocaleString('en', { maximumSignificantDigits: 3 })} ${row.unit}`;
  const beside = [row.beside, row.besideValue === undefined ? '' : figure(row.besideValue)].filter(Boolean);
  // Stays empty for a missing value and also for 0, by which nothing can be divided. 150 beside
  // 100 gives `1.50`.
  const ratio = row.besideValue ? (row.value / row.besideValue).toFixed(2) : '';
  // Two cells in either case, so that each line has the seven columns of the heading.
  const verdict = row.goal ? [row.goal, row.met ? 'yes' : 'NO'] : ['', ''];
  return [name, row.measured, figure(row.value), beside.join(': '), ratio, ...verdict];
}

const table = [['', 'measured', 'value', 'beside', 'ratio', 'goal', 'met']];
for (const name of names) {
  // Goes to stderr, which keeps it out of a table redirected from stdout.
  console.error(`Measuring: ${name}`);
  try {
    const { default: run } = (await import(`./${name}${SUFFIX}`)) as { default: Benchmark };
    const rows = await run();
    table.push(...rows.map((row) => cells(name, row)));
    // Compares with `false` because a row that only informs has no `met` and must not fail the
    // run. Setting the code without exiting lets the other benchmarks finish and the table appear.
    if (rows.some((row) => row.met === false)) process.exitCode = 1;
  } catch (error) {
    console.error(`The benchmark "${name}" failed:`, error);
    process.exitCode = 1;
  }
}

const widths = table[0].map((_, column) => Math.max(...table.map((line) => line[column].length)));
for (const line of table)
  console.log(
    line
      .map((cell, column) => cell.padEnd(widths[column]))
      .join('  ')
      .trimEnd(),
  );
