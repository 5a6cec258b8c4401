import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { text } from '../../core/texts/text.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { type DashboardShareRow, ratio, type ShareList } from './dashboard.rules.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/** A list with its total and one bar cut by its shares; or, `byQuantity`, items with quantity and unit price. */
@Component({
  selector: 'share-card',
  imports: [CurrencyDecimalPipe, IconDirective, NotLoadedComponent, SignedAmountPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'card', role: 'group', '[attr.aria-label]': 'heading' },
  templateUrl: './share-card.component.html',
})
export class ShareCardComponent {
  @Input() heading = '';
  /** Nothing until it has been read. */
  @Input({ required: true }) list?: ShareList;
  @Input() isLoading = false;
  /** Why it wasn't read, if that is known. */
  @Input() reason = '';
  @Input() byQuantity = false;
  /** The heading is a button. */
  @Input() opens = false;
  @Input() emptyText = text('delivery_manager.lbl_No_record_found');
  readonly open = output();
  readonly retry = output();
  /** Rows with a `detail` are buttons. */
  readonly openRow = output<DashboardShareRow>();

  protected readonly ratio = ratio;
}
