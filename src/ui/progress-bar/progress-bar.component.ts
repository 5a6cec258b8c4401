import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';

export interface ProgressRow {
  title: string;
  /** A count; for a "top-item", the quantity sold. */
  subtitle: number | string;
  /** An amount of money. */
  count: number | string;
  img: string;
  /** Per cent. */
  progress: number | string;
  color?: string;
  for: string;
}

/** One labelled amount with its share as a bar. */
@Component({
  selector: 'progress-bar',
  imports: [CurrencyDecimalPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    @if (progress.img) {
      <img alt="" [src]="progress.img" />
    }
    <p>
      <span class="cut grow" [title]="progress.title">
        {{ progress.title }}
        @if (progress.for === 'top-item') {
          <small>x {{ progress.subtitle | currencyDecimal }}</small>
        } @else if (progress.subtitle) {
          <small>({{ progress.subtitle | currencyDecimal }})</small>
        }
      </span>
      <b>{{ sign }} {{ progress.count | currencyDecimal }}</b>
    </p>
    <div
      class="track"
      role="meter"
      [attr.aria-label]="progress.title"
      [attr.aria-valuenow]="progress.progress"
    >
      <i [style.inline-size.%]="progress.progress" [style.background-color]="progress.color"></i>
    </div>
  `,
})
export class ProgressBarComponent {
  @Input({ required: true }) progress!: ProgressRow;

  private readonly storage = inject(StorageService);

  protected get sign(): string {
    return this.storage.read('currencySetting')?.sign ?? '';
  }
}
