import type { OrderListRow } from '../../services/order-list/order-list.types.ts';
import { isVoided, keyOf } from './order-summary.rules.ts';

/** The ticked orders of a list. A tick outlives a reload in the background for as long as its order is listed. */
export class OrderSelection {
  /** In list order. */
  rows: OrderListRow[] = [];
  isAll = false;

  private tickable: OrderListRow[] = [];
  private keys = new Set<string>();

  follow(listed: OrderListRow[]): void {
    this.tickable = listed.filter((row) => !isVoided(row));
    this.update();
  }

  has(row: OrderListRow): boolean {
    return this.keys.has(keyOf(row));
  }

  set(row: OrderListRow, ticked: boolean): void {
    if (ticked) this.keys.add(keyOf(row));
    else this.keys.delete(keyOf(row));
    this.update();
  }

  setAll(ticked: boolean): void {
    this.keys = new Set(ticked ? this.tickable.map(keyOf) : []);
    this.update();
  }

  private update(): void {
    this.rows = this.tickable.filter((row) => this.has(row));
    this.keys = new Set(this.rows.map(keyOf));
    this.isAll = this.rows.length > 0 && this.rows.length === this.tickable.length;
  }
}
