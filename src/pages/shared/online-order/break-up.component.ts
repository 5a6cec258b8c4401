/*
 * Prints the money rows of an order in the sequence given, without working anything out. A row's
 * `look` decides whether it is emphasised, struck through or preceded by a minus.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import type { BreakUpRow } from './break-up.rules.ts';

@Component({
  selector: 'break-up',
  imports: [CurrencyDecimalPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  styles: `
    :host {
      display: block;
      padding-block: var(--s2);
      border-block-start: 1px solid var(--line);
    }

    .struck {
      text-decoration: line-through;
    }
  `,
  template: `
    @for (row of rows; track $index) {
      <p class="total" [class.grand]="row.look === 'grand'">
        {{ row.label }}
        <span [class.struck]="row.look === 'struck'">
          {{ row.look === 'deducted' ? '-' : '' }}{{ row.value | currencyDecimal }}
        </span>
      </p>
    }
  `,
})
export class BreakUpComponent {
  /**
   * A `deducted` value must come unsigned, since the template adds the minus: 30 is shown as a
   * deduction of 30.
   */
  @Input({ required: true }) rows: BreakUpRow[] = [];
}
