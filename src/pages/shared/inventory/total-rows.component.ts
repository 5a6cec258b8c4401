/*
 * Shows label and figure of each row it is given, and an input where the row has `enter`. Typing
 * only widens the field; the entry goes to `commit` on Enter and when the field loses focus. The
 * grid fills four rows downwards before it starts another column, so a fifth row stands beside the
 * first. On a narrow upright screen the grand row moves to a fifth line across both columns.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { InputRestrictionDirective } from '../../../ui/directives/input-restriction.directive.ts';
import { SelectTextDirective } from '../../../ui/directives/select-text.directive.ts';
import { commit, fieldWidth, type TotalRow } from './grid.ts';

/** The sums of a document, with the fields for its own discount and adjustment where it has them. */
@Component({
  selector: 'total-rows',
  imports: [InputRestrictionDirective, SelectTextDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'totals' },
  template: `
    @for (row of rows; track row) {
      <p class="total" [class.grand]="row.grand">
        {{ row.label }}
        <span>
          @if (row.enter) {
            @if (row.sign; as sign) {
              <button class="icon-btn" [title]="sign.label" (click)="sign.flip()">{{ sign.text() }}</button>
            }
            <input
              #cell
              selectText
              class="cell"
              inputmode="decimal"
              autocomplete="off"
              appInputRestriction="float"
              [attr.aria-label]="row.label"
              [style.inline-size]="fieldWidth(row.text())"
              [value]="row.text()"
              (input)="cell.style.inlineSize = fieldWidth(cell.value)"
              (keydown.enter)="commit(cell, row, undefined)"
              (blur)="commit(cell, row, undefined)"
            />
          } @else {
            {{ row.text() }}
          }
        </span>
      </p>
    }
  `,
  styles: `
    :host(.totals) {
      display: grid;
      /* A long sum takes room from the other column */
      grid: repeat(4, auto) / auto-flow minmax(min-content, 1fr);
      column-gap: var(--s6);
    }
    @media (max-width: 991px) and (orientation: portrait) {
      /* Two long sums don't fit beside each other */
      .grand {
        grid-area: 5 / 1 / auto / span 2;
      }
    }
    span {
      display: flex;
    }
    .icon-btn {
      font-weight: 700;
      color: var(--go);
    }
    /* Its figure ends where the others do */
    .cell {
      min-inline-size: 84px;
      margin-inline-end: calc(-1 * var(--s2));
      color: var(--ink);
    }
  `,
})
export class TotalRowsComponent {
  /**
   * Rows are tracked by identity. A new object for the same row makes Angular build its line and
   * field again, which loses the focus and what was being typed, so an owner should hand over the
   * same objects while their `text` gives the changing figures.
   */
  @Input({ required: true }) rows: TotalRow[] = [];

  /**
   * A template sees only the members of its class, so the imported functions are handed on here.
   */
  protected readonly commit = commit;
  protected readonly fieldWidth = fieldWidth;
}
