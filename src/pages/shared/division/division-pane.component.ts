/*
 * Displays what one side of a division holds and lets the user say how much of each share is to
 * move. Rows are derived from the content whenever an input changes, while pending amounts are
 * asked of the division at the time they are needed. Ticking a quantity goes straight to the
 * division; a move is only emitted, and the surrounding editor carries it out.
 */
import {
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  type OnChanges,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { Common } from '../../../core/common.ts';
import { CurrencyDecimalPipe, longestAmount } from '../../../core/pipes/decimal.pipes.ts';
import { text, type TextKey, TextPipe } from '../../../core/texts/text.ts';
import type {
  OrderDivision,
  Share,
  ShareKind,
  Side,
  SplitContent,
} from '../../../order/engine/regroup/order-division.ts';
import { InputRestrictionDirective } from '../../../ui/directives/input-restriction.directive.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import { type PaneRow, rowsOf } from './division.rules.ts';

/**
 * The order of these keys is also the order of the sections, because kinds is read from them.
 */
const HEADINGS: Record<ShareKind, [value: TextKey, name: TextKey]> = {
  items: ['front_common.lbl_qty', 'front_common.lbl_item'],
  Extracharge: ['rate.lbl_rate', 'order.lbl56'],
  Discount: ['rate.lbl_rate', 'discount.lbl1'],
};

/** The rows of one split, in sections. */
@Component({
  selector: 'division-pane',
  imports: [CurrencyDecimalPipe, IconDirective, InputRestrictionDirective, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'scroll', '[style.--longest]': 'longest' },
  templateUrl: './division-pane.component.html',
  styleUrl: './division-pane.component.css',
})
export class DivisionPaneComponent implements OnChanges {
  @Input({ required: true }) division!: OrderDivision;
  @Input({ required: true }) side!: Side;
  @Input({ required: true }) content!: SplitContent;
  @Input() showModifiers = false;
  readonly move = output<Share>();

  protected readonly headings = HEADINGS;
  protected readonly kinds = Object.keys(HEADINGS) as ShareKind[];
  protected rows!: Record<ShareKind, PaneRow[]>;
  protected longest = 0;
  protected moveCaption = '';

  private readonly modalCtrl = inject(ModalService);
  private readonly common = new Common();

  /**
   * Angular calls this when a bound input gets a new value. Content changed in place, under the
   * same reference, would leave the old rows standing.
   */
  ngOnChanges(): void {
    const display = {
      shownetamount: this.common.shownetamount(),
      defaultNames: this.common.showDefaultName(),
    };
    this.rows = rowsOf(this.content, display);
    // Taken over all sections together, so that one --longest value on the host serves every
    // amount in the pane.
    this.longest = longestAmount(this.kinds.flatMap((kind) => this.rows[kind]).map(({ amount }) => amount));
    this.moveCaption = moveCaption(this.side);
  }

  /**
   * Rows without a share can't be moved; a section made up of such rows has nothing to offer.
   */
  protected canMove(kind: ShareKind): boolean {
    return this.rows[kind].some(({ share }) => share);
  }

  protected async openQtySelection(share: Share, tap: Event): Promise<void> {
    // Offers each whole quantity up to the full share: a size of 3 gives 1, 2 and 3.
    const items = Array.from({ length: share.size }, (_, index) => ({
      id: index + 1,
      value: `${index + 1}`,
    }));
    // Without a pending quantity the full size is preselected. A pending 0 is kept, since only
    // null and undefined fall through.
    const selected = { id: this.division.pending(share) ?? share.size };
    const chosen = await unlessDismissed(this.modalCtrl.openDropdown({ items, selected }, tap));
    // Ids start at 1, so this test stops only a dismissed dropdown, which leaves the earlier tick
    // as it was.
    if (chosen) this.division.tick(share, chosen.id);
  }

  /** The field is left alone while it says the pending amount, so that "1." can become "1.5". */
  protected amountText(field: HTMLInputElement, pending: number): string {
    // "1." reads as 1, so with 1 pending the typed text stays; with 2 pending it becomes "2". An
    // empty field reads as 0 and stays empty while 0 is pending.
    return Object.is(Number(field.value), pending) ? field.value : String(pending);
  }
}

/**
 * Names the side that the share goes to, which is the opposite of the one it comes from.
 */
export const moveCaption = (from: Side) =>
  `${text('front_common.lbl_move')} ${text(from === 'left' ? 'template.lbl_right' : 'template.lbl_left')}`;
