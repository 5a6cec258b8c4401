import { ChangeDetectionStrategy, Component, Input, type OnChanges } from '@angular/core';
import { IconDirective } from '../../../ui/icon.directive.ts';

/** The picture of where an order has come from; a plain sign for a source that has none. */
@Component({
  selector: 'source-mark',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'badge go', role: 'img', '[title]': 'source', '[attr.aria-label]': 'source' },
  styles: 'img { inline-size: 100%; border-radius: var(--round-m); }',
  template: `
    @if (picture) {
      <img alt="" [src]="picture" (error)="picture = ''" />
    } @else {
      <app-icon name="storefront-outline" aria-hidden="true" />
    }
  `,
})
export class SourceMarkComponent implements OnChanges {
  @Input({ required: true }) source = '';

  protected picture = '';

  ngOnChanges(): void {
    this.picture = `assets/imgs/online-order/${encodeURIComponent(String(this.source).toLowerCase())}.png`;
  }
}
