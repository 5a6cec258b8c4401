/*
 * Draws a sales chart on a canvas and repeats its figures as a table beside it. When an input
 * changes, the old drawing is destroyed and drawChart makes a new one, which the component holds
 * until the next change or its own end. The table needs no such step, as the template renders it
 * from the same input. Both appear only when there is at least one label.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  inject,
  Input,
  NgZone,
  type OnChanges,
  type OnDestroy,
  ViewChild,
} from '@angular/core';
import { drawChart, type SalesChart } from './sales-chart.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/** A chart, and its figures as a table for screen readers. Empty while there is none. */
@Component({
  selector: 'sales-chart',
  imports: [SignedAmountPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'chart' },
  styleUrl: './sales-chart.component.css',
  template: `
    <div class="picture" aria-hidden="true"><canvas #canvas></canvas></div>
    @if (chart?.labels?.length && chart; as shown) {
      <div class="spoken">
        <table [attr.aria-label]="name">
          <tr>
            <td></td>
            @for (series of shown.series; track $index) {
              <th scope="col">{{ series.label }}</th>
            }
          </tr>
          @for (label of shown.labels; track $index; let at = $index) {
            <tr>
              <th scope="row">{{ [label].flat().join(' ') }}</th>
              @for (series of shown.series; track $index) {
                <td>{{ series.values[at] | signed }}</td>
              }
            </tr>
          }
        </table>
      </div>
    }
  `,
})
export class SalesChartComponent implements OnChanges, OnDestroy {
  @Input() chart?: SalesChart;
  @Input() name = '';

  @ViewChild('canvas', { static: true }) private canvas!: ElementRef<HTMLCanvasElement>;
  private readonly zone = inject(NgZone);
  private drawn?: { destroy(): void };

  /** Outside the zone, or every move of the pointer over it would check the whole page. */
  ngOnChanges(): void {
    this.zone.runOutsideAngular(() => {
      // The old chart has to go first, since Chart.js refuses a canvas that another chart still
      // holds. Without labels nothing new is drawn and the canvas stays blank.
      this.drawn?.destroy();
      this.drawn = this.chart?.labels.length ? drawChart(this.canvas.nativeElement, this.chart) : undefined;
    });
  }

  ngOnDestroy(): void {
    this.drawn?.destroy();
  }
}
