/** One line of the benchmark table. */
export interface Row {
  measured: string;
  value: number;
  /** What the value is compared with, and that thing's value in the same unit. */
  beside?: string;
  besideValue?: number;
  unit: string;
  /** Both are left out where a figure only informs. */
  goal?: string;
  met?: boolean;
}

/** The default export of each `*.bench.ts`. */
export type Benchmark = () => Promise<Row[]>;

/** A time with its goal. */
export function within(measured: string, value: number, goalMs: number): Row {
  return { measured, value, unit: 'ms', goal: `within ${goalMs} ms`, met: value <= goalMs };
}
