/*
 * Reads and writes workbooks by running short Python scripts with openpyxl. Cells travel as JSON
 * and the workbook's bytes through stdin or stdout, so no file is needed. A script that fails
 * makes `execFileSync` throw.
 */
import { execFileSync, spawnSync } from 'node:child_process';

// Spreadsheets as a program that is not ours reads and writes them.

const PYTHON = '/usr/bin/python3';

/**
 * Only the first sheet is read. A formula comes back as its text, not its result, because
 * `load_workbook` is called without `data_only`.
 */
const READ = `import io, json, openpyxl, sys
sheet = openpyxl.load_workbook(io.BytesIO(sys.stdin.buffer.read())).worksheets[0]
cell = lambda c: {'formula': c.value} if c.data_type == 'f' else {'date': c.value.isoformat()} if c.is_date else c.value
print(json.dumps([[cell(c) for c in row] for row in sheet.iter_rows()]))`;

const WRITE = `import datetime, io, json, openpyxl, sys
book, file = openpyxl.Workbook(), io.BytesIO()
for row in json.load(sys.stdin):
    book.active.append([datetime.datetime.fromisoformat(c['date']) if isinstance(c, dict) else c for c in row])
book.save(file)
sys.stdout.buffer.write(file.getvalue())`;

export type Cell = string | number | null | { date: string } | { formula: string };

export const hasOpenpyxl = (): boolean => spawnSync(PYTHON, ['-c', 'import openpyxl']).status === 0;

export const readWorkbook = (input: Buffer): Cell[][] =>
  JSON.parse(execFileSync(PYTHON, ['-c', READ], { input, encoding: 'utf8' })) as Cell[][];

export const writeWorkbook = (rows: Cell[][]): Buffer =>
  execFileSync(PYTHON, ['-c', WRITE], { input: JSON.stringify(rows) });
