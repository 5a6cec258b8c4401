/*
 * Shows a difference as a word and an amount without its sign. Above zero the word says that money
 * is missing, below zero that there is too much, and at zero the amount stands alone.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { FixedDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import type { Numeric } from '../../../core/records/values.ts';
import { TextPipe } from '../../../core/texts/text.ts';

/** Expected less counted, in words: its sign alone tells nobody whether money is missing. */
@Component({
  selector: 'shift-variance',
  imports: [FixedDecimalPipe, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    @if (+value > 0) {
      <small class="missing">{{ 'shiftmanagement.lbl_missing' | text }}</small>
    } @else if (+value < 0) {
      <small>{{ 'shiftmanagement.lbl_too_much' | text }}</small>
    }
    {{ size | fixedDecimal: digits }}
  `,
  styles: `
    small {
      display: block;
      font-size: var(--text-xs);
      font-weight: 600;
    }

    .missing {
      color: var(--wait);
    }
  `,
})
export class VarianceComponent {
  @Input({ required: true }) value: Numeric = 0;
  @Input({ required: true }) digits = 2;

  /**
   * The word already tells the direction, so the sign is dropped: 100 expected and 90 counted give
   * 10 with "missing", 100 and 105 give 5 with "too much". Number() is there because the value may
   * come as text.
   */
  protected get size(): number {
    return Math.abs(Number(this.value));
  }
}
