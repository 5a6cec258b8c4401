/*
 * Lets the user tick lines of an order and closes with copies of them that are ready to print.
 * `ReprintOpener` opens the dialog with the order; on start its lines are sorted into blocks
 * twice, once for the kitchen's printers and once for labels. The current tab decides through
 * `side` which blocks and ticks everything else works on. `doReprint` turns the ticks of that side
 * into the result.
 */
import { ChangeDetectionStrategy, Component, inject, Injectable, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { storedMaster } from '../../order/stored-master.ts';
import type {
  ReprintDialog,
  ReprintResult,
  ReprintType,
} from '../../services/order-actions/reprint-dialog.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import {
  type BlockKind,
  blocksOf,
  isFiredByPrint,
  quantityText,
  readyToPrint,
  type ReprintBlock,
} from './reprint.rules.ts';

/** What one or two tabs offer, and what is ticked there, in the order of the ticks. */
interface Side {
  blocks: ReprintBlock[];
  chosen: Set<OrderItemLine>;
}

/** Chooses the lines of an order that are printed once more, and on which kind of printer. */
@Component({
  selector: 'reprint-modal',
  imports: [DialogHeaderComponent, IconDirective, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './reprint.modal.html',
  styleUrl: './reprint.modal.css',
})
export class ReprintModal extends Dialog<ReprintResult> implements OnInit {
  /**
   * Handed over by `ReprintOpener`; it has to be there before `ngOnInit`, which sorts its lines.
   */
  data!: OrderRecord;

  private readonly zqAlert = inject(AlertService);
  /**
   * Serves both the KOT and the captain tab, so a tick made in one shows in the other.
   */
  private kitchen!: Side;
  private labels!: Side;

  protected readonly tabs: { type: ReprintType; caption: string }[] = [
    { type: 'KOT', caption: text('front_common.lbl_kot') },
    { type: 'captain', caption: text('front_common.lbl_captain_print') },
  ];
  /**
   * One text for each kind that `blocksOf` can give; active and label lines share theirs, as they
   * don't appear in the same tab.
   */
  protected readonly headings: Record<BlockKind, string> = {
    active: text('menu.lbl8'),
    label: text('menu.lbl8'),
    void: 'Voided Items',
    wastage: 'Wastage Items',
    noKot: text('order.lbl_notconfiguredwithkot'),
    voidNoKot: text('order.lbl_voidednotconfiguredwithkot'),
    noLabel: text('order.lbl_non_config_label_itm'),
  };
  protected readonly quantityText = quantityText;
  protected printType: ReprintType = 'KOT';
  protected canPrint = false;

  ngOnInit(): void {
    // Both sides are made once and kept, so changing tabs doesn't lose the ticks.
    this.kitchen = { blocks: blocksOf(this.data.orderdata, false), chosen: new Set() };
    this.labels = { blocks: blocksOf(this.data.orderdata, true), chosen: new Set() };
    // Stays false when each line of the order falls under a heading that can't be ticked, such as
    // `noKot`.
    this.canPrint = [...this.kitchen.blocks, ...this.labels.blocks].some((block) => block.selectable);
    // The label tab comes last, and just for users with this privilege.
    if (new Common().hasPrivilege(Privilege.reprintLabels)) {
      this.tabs.push({ type: 'label', caption: text('front_common.lbl_label') });
    }
  }

  protected get side(): Side {
    return this.printType === 'label' ? this.labels : this.kitchen;
  }

  protected get firesLines(): boolean {
    // True as soon as one ticked line is held and live, because printing that line also releases
    // it to the kitchen.
    return [...this.side.chosen].some(isFiredByPrint);
  }

  protected allChosen(lines: OrderItemLine[]): boolean {
    // An empty list would count as all chosen, but `blocksOf` gives no block without lines.
    return lines.every((line) => this.side.chosen.has(line));
  }

  /** Ticks the lines, or unticks them when all are ticked. */
  protected selectItems(lines: OrderItemLine[]): void {
    // Decided once before the loop, as each change would alter the answer. With two of three lines
    // ticked, the third is added and the two stay; the next call unticks all three.
    const change = this.allChosen(lines) ? 'delete' : 'add';
    for (const line of lines) this.side.chosen[change](line);
  }

  protected doReprint(): void {
    const { printType } = this;
    const forLabels = printType === 'label';
    // Ticks on the other side don't count: lines chosen for the kitchen don't allow printing from
    // the label tab.
    if (!this.side.chosen.size) {
      const message = `Please select at least one ${forLabels ? 'label printable ' : ''}item to continue!`;
      return void this.zqAlert.showAlertMessage('Warning', message);
    }
    // Needed for the lines that get fired: `readyToPrint` calls back with such a copy to have its
    // flag updated.
    const itemModel = new OrderItemModel(storedMaster);
    // The set keeps the order of ticking, and so does the result. These are copies, so the order
    // on screen isn't changed by them.
    const orderdata = [...this.side.chosen].map((line) =>
      readyToPrint(line, (fired) => itemModel.updateItemFlag(fired)),
    );
    // The type goes along, since the lines alone don't tell the KOT from the captain print.
    this.close({ orderdata, printType });
  }
}

@Injectable({ providedIn: 'root' })
export class ReprintOpener implements ReprintDialog {
  private readonly modalCtrl = inject(ModalService);

  open(data: OrderRecord): Promise<ReprintResult | undefined> {
    // Gives undefined when the dialog is dismissed, so a caller has to expect no result.
    return unlessDismissed(this.modalCtrl.openFittedModal(ReprintModal, { data }));
  }
}
