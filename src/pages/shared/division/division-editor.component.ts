/*
 * Lets the user divide an order between two sides and keeps the screen in step with the
 * OrderDivision it is given. That object holds the splits, the ticks and the history; this
 * component passes taps on to it and rebuilds its own tabs and section list after each change.
 * Saving and leaving are only reported to the parent, which owns the division. A new operation
 * here must therefore end with refreshTabs, or the tabs show old quantities.
 */
import {
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  type OnInit,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import type { OrderDivision, Share, ShareKind, Side } from '../../../order/engine/regroup/order-division.ts';
import { otherSide } from '../../../order/engine/regroup/order-division.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../../ui/modal/dialog-header.component.ts';
import { TapGuard } from '../../../ui/modal/tap-guard.ts';
import { HorizontalTabsComponent, type TabRecord } from '../../../ui/tabs/horizontal-tabs.component.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import { DivisionPaneComponent, moveCaption } from './division-pane.component.ts';
import { splitLabel } from './division.rules.ts';

/**
 * Messages for parts that could not be moved. Items have no entry, so an item that stays behind
 * brings no message.
 */
const INVALID: Partial<Record<ShareKind, [title: string, message: string]>> = {
  Extracharge: ['Invalid Extra Charge', 'Please Enter Valid Extra Charge Amount!!'],
  Discount: ['Invalid Discount', 'Please Enter Valid Discount Amount!!'],
};

/** The screen of both editors: two panes, the moves between them, and the bar with undo and redo. */
@Component({
  selector: 'division-editor',
  imports: [
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    DivisionPaneComponent,
    HorizontalTabsComponent,
    IconDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog' },
  templateUrl: './division-editor.component.html',
  styleUrl: './division-editor.component.css',
})
export class DivisionEditorComponent implements OnInit {
  @Input({ required: true }) division!: OrderDivision;
  @Input() heading = '';
  /** Of two fixed panes; without them each pane has tabs, and splits can be added. */
  @Input() paneHeadings?: Record<Side, string>;
  @Input() saveCaption = '';
  /**
   * Carries no value: the parent passed the division in and reads the outcome from it.
   */
  readonly save = output();
  readonly exit = output();

  protected readonly sides: Side[] = ['left', 'right'];
  protected readonly moveCaption = moveCaption;
  protected tabs: Record<Side, TabRecord[]> = { left: [], right: [] };
  protected kinds: ShareKind[] = [];
  protected showModifiers = false;
  protected showsSums = false;

  private readonly zqAlert = inject(AlertService);
  private readonly tapGuard = inject(TapGuard);

  ngOnInit(): void {
    // Settled once at the start; headings that change later don't alter it.
    this.showsSums = !!this.paneHeadings;
    this.refreshTabs();
  }

  /** Without a share, all that are ticked on that side. */
  protected move(side: Side, share?: Share): void {
    // A single share is wrapped in a list, while undefined is passed on as it is and stands for
    // the ticked ones. What comes back are the shares that did not move.
    const stayed = this.division.move(side, share && [share]);
    // The next row comes up under the finger.
    if (share) this.tapGuard.coverLastTap();
    // The Set makes it one message per kind: two discounts and a charge that stay give two
    // warnings, not three.
    for (const kind of new Set(stayed.map(({ kind }) => kind))) {
      if (INVALID[kind]) this.zqAlert.showWarningMessage(...INVALID[kind]);
    }
    this.refreshTabs();
  }

  protected onClickTab(side: Side, { id }: TabRecord): void {
    // Tab ids are places in the list of splits, turned back into numbers here.
    this.division.show(side, Number(id));
    this.refreshTabs();
  }

  protected step(operation: 'addSplit' | 'reset' | 'undo' | 'redo'): void {
    this.division[operation]();
    this.refreshTabs();
  }

  private refreshTabs(): void {
    const { splits, shown } = this.division;
    for (const side of this.sides) {
      // The split shown on the other side is marked disabled, so that one split doesn't stand in
      // both panes. With split 0 on the left and 1 on the right, the left tabs have 0 clicked and
      // 1 disabled.
      this.tabs[side] = splits.map(({ totalQuantity }, id) => ({
        id,
        value: splitLabel(id),
        clicked: Number(id === shown[side]),
        disabled: Number(id === shown[otherSide(side)]),
        badgeContent: totalQuantity,
      }));
    }
    // A section counts as shown if either side has rows in it, so both panes keep the same
    // sections when one of them runs empty. Items are listed regardless.
    const isShown = (kind: ShareKind) => this.sides.some((side) => this.division.on(side)[kind].length);
    this.kinds = ['items', ...(['Extracharge', 'Discount'] as const).filter(isShown)];
  }
}
