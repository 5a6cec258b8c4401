/*
 * Shows a list of shares under a heading, with one progress bar per row. It holds no state beyond
 * its inputs: the rows are mapped to the bar's fields in the template, and the kind decides about
 * the total and the pictures.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { ProgressBarComponent } from '../../ui/progress-bar/progress-bar.component.ts';
import { NO_SHARES } from './dashboard.rules.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/** A list with a bar of its own for each row. */
@Component({
  selector: 'share-bars',
  imports: [ProgressBarComponent, SignedAmountPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'card' },
  styles: '.stack { padding: 0 var(--s4) var(--s4); }',
  template: `
    <div class="card-head">
      <h2 class="grow">{{ heading }}</h2>
      @if (kind !== 'top-item') {
        <b>{{ list.total | signed }}</b>
      }
    </div>
    <div class="stack">
      @for (row of list.rows; track $index) {
        <progress-bar
          [progress]="{
            title: row.title,
            subtitle: row.cnt,
            count: row.amt,
            progress: row.progress,
            color: row.color,
            img:
              kind === 'online-order' ? 'assets/imgs/online-order/' + row.title.toLowerCase() + '.png' : '',
            for: kind,
          }"
        />
      }
    </div>
  `,
})
export class ShareBarsComponent {
  @Input() heading = '';
  /**
   * A list from the start, because the template reads its total and rows without checking for a
   * missing one.
   */
  @Input() list = NO_SHARES;
  /**
   * 'top-item' leaves out the total. 'online-order' looks for a picture named after the row, so
   * the title 'Web' needs a file web.png.
   */
  @Input({ required: true }) kind!: 'outlet' | 'order-type' | 'online-order' | 'top-item';
}
