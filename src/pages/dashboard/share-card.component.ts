import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { text } from '../../core/texts/text.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { type DashboardShareRow, NO_SHARES, ratio } from './dashboard.rules.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/** A list with its total and one bar cut by its shares; or, `byQuantity`, items with quantity and unit price. */
@Component({
  selector: 'share-card',
  imports: [CurrencyDecimalPipe, IconDirective, SignedAmountPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'card', role: 'group', '[attr.aria-label]': 'heading' },
  templateUrl: './share-card.component.html',
})
export class ShareCardComponent {
  @Input() heading = '';
  @Input() list = NO_SHARES;
  @Input() byQuantity = false;
  /** The heading is a button. */
  @Input() opens = false;
  @Input() emptyText = text('delivery_manager.lbl_No_record_found');
  readonly open = output();
  /** Rows with a `detail` are buttons. */
  readonly openRow = output<DashboardShareRow>();

  protected readonly ratio = ratio;
}
