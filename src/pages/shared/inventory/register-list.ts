import { sameId, type Id } from '../../../core/records/values.ts';
import { searchable } from '../../../core/search-text.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import type { RegisterRow, StatusFilter } from './register-definition.ts';

export interface StatusChoice extends StatusFilter {
  /** The status of the rows that it keeps; "VOIDED" keeps the voided whatever theirs. */
  keeps?: string;
}

export function statusChoices(statuses: Record<string, string>): StatusChoice[] {
  const named = Object.entries({ ...statuses, VOIDED: 'Voided' }).map(([keeps, value]) => ({ keeps, value }));
  return [{ value: 'All' }, ...named].map((choice, at) => ({ id: String(at), ...choice }));
}

export const statusOfRow = (row: RegisterRow): string => (isLive(row) ? (row.status ?? '') : 'VOIDED');

/** The rows of a register as the status filter, the search and the ticks leave them. */
export class RegisterList {
  shown: RegisterRow[] = [];
  /** In the order of their ticking. */
  ticked: RegisterRow[] = [];
  private rows: RegisterRow[] = [];

  /** The one whose detail is shown. */
  get currentId(): Id | undefined {
    return this.ticked.at(-1)?.id;
  }

  get allTicked(): boolean {
    return this.ticked.length > 0 && this.ticked.length === this.shown.filter(isLive).length;
  }

  fill(rows: RegisterRow[], { keeps }: StatusChoice): void {
    this.shown = this.rows = rows.filter((row) => !keeps || statusOfRow(row) === keeps);
    this.ticked = [];
  }

  /** Ticked rows stay in sight, behind those that were found. */
  search(text: string): void {
    const wanted = searchable(text);
    const fits = ({ number, party, time, status, amount, keywords = [] }: RegisterRow) =>
      [number, party, time, status, amount, ...keywords].some((field) => searchable(field).includes(wanted));
    const isTicked = (row: RegisterRow) => this.ticked.includes(row);
    this.shown = wanted
      ? [...this.rows.filter((row) => !isTicked(row) && fits(row)), ...this.rows.filter(isTicked)]
      : this.rows;
  }

  has(id: Id): boolean {
    return this.rows.some((row) => sameId(row.id, id));
  }

  remove(gone: RegisterRow[]): void {
    this.rows = this.rows.filter((row) => !gone.includes(row));
    this.shown = this.shown.filter((row) => !gone.includes(row));
  }

  toggle(row: RegisterRow): void {
    const others = this.ticked.filter((other) => other !== row);
    this.ticked = others.length < this.ticked.length ? others : [...others, row];
  }

  /** The one in the pane stays the last. */
  tickAll(isTicked: boolean): void {
    const more = this.shown.filter((row) => isLive(row) && !this.ticked.includes(row));
    this.ticked = isTicked ? [...more.reverse(), ...this.ticked] : [];
  }
}
