import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import type { Numeric } from '../../../core/records/values.ts';
import { type TextKey, TextPipe } from '../../../core/texts/text.ts';

export type Figure = [caption: TextKey, value: Numeric];

/** What is known of a shift, a figure a row. The last of the balances stands out. */
@Component({
  selector: 'shift-figures',
  imports: [TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    @for (figures of [facts, balances]; track $index) {
      @if (figures.length) {
        <div>
          @for (figure of figures; track figure[0]) {
            <p class="total" [class.grand]="$last && figures === balances">
              {{ figure[0] | text }}
              <span [title]="figure[1]">{{ figure[1] }}</span>
            </p>
          }
        </div>
      }
    }
  `,
  styles: `
    div + div {
      margin-block-start: var(--s2);
      padding-block-start: var(--s2);
      border-block-start: 1px solid var(--line);
    }
    .total:not(.grand) {
      min-block-size: var(--s6);
    }
    span {
      color: var(--ink);
    }
  `,
})
export class ShiftFiguresComponent {
  @Input({ required: true }) facts: Figure[] = [];
  /** Empty for a user who may not see them. */
  @Input({ required: true }) balances: Figure[] = [];
}
