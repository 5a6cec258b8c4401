import { escapeHtml } from '../../core/html.ts';

/** A table for a dialog. Its last row is the one that counts. */
export function reckoning(rows: string[][]): string {
  const cells = (row: string[]) => row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join('');
  return `<table class="reckoning">${rows.map((row) => `<tr>${cells(row)}</tr>`).join('')}</table>`;
}
