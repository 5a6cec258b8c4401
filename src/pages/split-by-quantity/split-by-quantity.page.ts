/*
 * Lets the user divide one order into several and hands the result to the opener's store function.
 * ngOnInit() builds an OrderDivision from the order, the editor in the template changes it, and
 * saveHandler() checks the splits before a Regrouper turns them into the set to be stored. The
 * kind of split decides only the title and how the lines are grouped at first.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { num } from '../../order/engine/amounts.ts';
import type { OrderItemLine } from '../../order/engine/order-record.ts';
import { OrderDivision, type SplitContent } from '../../order/engine/regroup/order-division.ts';
import { Regrouper, type SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';
import { storedMaster } from '../../order/stored-master.ts';
import type { SplitData } from '../../services/regroup/regroup-editors.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DivisionEditorComponent } from '../shared/division/division-editor.component.ts';
import { pageTitle, splitLabel } from '../shared/division/division.rules.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';

/**
 * Splitting by quantity has no groupOf, so OrderDivision gets undefined for it. In the others a
 * line without a usable number falls into group 0.
 */
const KINDS: Record<SplitData['type'], { title: TextKey; groupOf?: (line: OrderItemLine) => number }> = {
  quantity: { title: 'front_common.lbl_splitquantity' },
  category: { title: 'front_common.lblSplitByCategory', groupOf: (line) => num(line.categoryunkid) || 0 },
  pax: { title: 'order.lbl_split_by_seat', groupOf: (line) => num(line.pax) || 0 },
};

const hasFixedAmounts = ({ Extracharge, Discount }: SplitContent) =>
  [...Extracharge, ...Discount].some(({ share }) => share);

/** Deals an order's lines, charges and discounts out over new orders. It saves nothing itself. */
@Component({
  selector: 'split-by-quantity',
  imports: [DivisionEditorComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <division-editor
      [division]="division"
      [heading]="heading"
      [saveCaption]="'common.lbl1' | text"
      (save)="saveHandler()"
      (exit)="exitScreen()"
    />
  `,
})
export class SplitByQuantityPage extends StoringDialog<SplitMergeTransferSet> implements OnInit {
  splitData!: SplitData;

  protected division!: OrderDivision;
  protected heading = '';

  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  ngOnInit(): void {
    const { type, mainOrder } = this.splitData;
    this.division = new OrderDivision(storedMaster, mainOrder, 'split', KINDS[type].groupOf);
    this.heading = pageTitle(KINDS[type].title, mainOrder.guestdata);
  }

  protected async saveHandler(): Promise<void> {
    // The checks run from strict to mild: a negative total or a split with amounts but no items
    // ends the saving, while blank splits only raise a question.
    const negative = this.listOf(
      'common.lbl_negativeAmount_msg',
      ({ orderTotal }) => orderTotal.finalTotal < 0,
    );
    if (negative) return void this.zqAlert.showAlertMessage(text('common.lbl_negativeAmount'), negative);
    // Has to come before the question about blank splits, because splits without items are dropped
    // further down and their charges or discounts would vanish with them.
    const bare = this.listOf(
      'common.lbl_zeroitem_msg',
      (split) => !split.items.length && hasFixedAmounts(split),
    );
    if (bare) return void this.zqAlert.showAlertMessage(text('common.lbl_zeroitem'), bare);
    // Lists every split without items; those with fixed amounts have already been turned away.
    const blank = this.listOf('common.lbl_noorderforblanksplit', ({ items }) => !items.length);
    const mayGoOn =
      !blank || (await this.ask(blank + text('common.lbl_surecontinue'), text('common.lbl_blanksplits')));
    if (!mayGoOn) return;
    // Asked only after the user's answer, so the result is fresh when the saving begins.
    const isReachable = await this.loader.during(() => this.internetService.isReachable());
    if (!isReachable) return this.zqAlert.showNoInternetMessage();
    // Blank splits are left out here: of three splits with an empty second one, the parts of the
    // first and third remain.
    const contents = this.division.splits.filter(({ items }) => items.length).map(({ parts }) => parts);
    await this.finish(() => new Regrouper(storedMaster).split(this.splitData.mainOrder, contents));
  }

  protected async exitScreen(): Promise<void> {
    const [question, title] = [text('common.lbl_want_to_cancel'), text('common.lbl_confirm_leave')];
    // With nothing to undo the dialog closes at once; otherwise the user is asked first, and a no
    // keeps the division.
    if (!this.division.canUndo || (await this.ask(question, title))) this.close();
  }

  private ask(question: string, title: string): Promise<boolean> {
    return this.zqAlert.confirm(question, title, { orNo: true });
  }

  /** A message that names the splits which pass the test; empty when none does. */
  private listOf(lead: TextKey, test: (split: SplitContent) => boolean): string {
    // The label comes from the place among all splits, not among those listed, so it matches the
    // editor even if only the first and third pass. It is escaped because the message is built as
    // HTML.
    const entries = this.division.splits.flatMap((split, place) =>
      test(split) ? `<li>${escapeHtml(splitLabel(place))}</li>` : [],
    );
    // The empty text is falsy, and saveHandler() relies on that to skip a message.
    return entries.length ? `${text(lead)}:<ul>${entries.join('')}</ul>` : '';
  }
}
