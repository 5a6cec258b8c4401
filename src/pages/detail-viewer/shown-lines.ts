import { isLive } from '../../order/engine/line-facts.ts';
import type { Flag } from '../../order/engine/order-record.ts';

/** Copies of one list of an order, of which those that were live at the opening are shown and may be voided. */
export class ShownLines<Line extends { void?: Flag }> {
  readonly items: Line[];

  private readonly all: Line[];
  private readonly voidBefore: Line[];
  private readonly atOpening: string;

  constructor(lines: readonly Line[] = []) {
    this.all = structuredClone([...lines]);
    this.items = this.all.filter(isLive);
    this.voidBefore = this.all.filter((line) => !isLive(line));
    this.atOpening = JSON.stringify(this.items);
  }

  takeOut(line: Line): void {
    const index = this.items.indexOf(line);
    if (index >= 0) this.items.splice(index, 1);
  }

  /** The whole list in its old order: earlier voids must still reach the back office. */
  result(): { data: Line[]; isChanged: boolean } {
    return {
      data: this.all.filter((line) => this.items.includes(line) || this.voidBefore.includes(line)),
      isChanged: JSON.stringify(this.items) !== this.atOpening,
    };
  }
}
