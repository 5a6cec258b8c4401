/*
 * Shows how long an order has left, as text above a shrinking bar. Whenever an input changes, the
 * share and the countdown are worked out afresh from the span and the current time.
 */
import { ChangeDetectionStrategy, Component, Input, type OnChanges } from '@angular/core';
import { getTimeDiff, type Span, timingAt } from './timing.rules.ts';

/** The countdown of an order, over a bar of the share that is left. */
@Component({
  selector: 'time-left',
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { role: 'timer', '[class.wait]': 'share <= 50', '[class.stop]': 'share <= 25' },
  styleUrl: './time-left.component.css',
  template: `
    @if (!share) {
      <b>{{ captions.timedOut }}</b>
    } @else if (isPlaced) {
      <p>
        {{ captions.timeoutIn }}
        <b>{{ countdown }}</b>
      </p>
    } @else {
      <p>
        <b>{{ countdown }}</b>
        {{ captions.left }}
      </p>
    }
    <div class="track"><i [style.inline-size.%]="share"></i></div>
  `,
})
export class TimeLeftComponent implements OnChanges {
  @Input({ required: true }) span!: Span;
  /**
   * In ms, like the deadline. There is no timer in here, so the parent must keep passing a new
   * time for the countdown to move.
   */
  @Input({ required: true }) now = 0;
  @Input({ required: true }) captions!: Record<'timeoutIn' | 'left' | 'timedOut', string>;
  @Input() isPlaced = false;

  /**
   * From 0 to 100. At 20 the host has both `wait` and `stop`; at 0 the text says that time is up.
   */
  protected share = 0;
  protected countdown = '';

  ngOnChanges(): void {
    // The cap matters for a span without a length, whose share is a huge number and would stretch
    // the bar.
    this.share = Math.min(timingAt(this.span, this.now).timeLeftInPercentage, 100);
    this.countdown = getTimeDiff(this.now, this.span.deadline);
  }
}
