import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { wordsOfDishes } from '../../order/approval-words.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord, OrderTotals } from '../../order/engine/order-record.ts';
import { OrderDivision, type Side } from '../../order/engine/regroup/order-division.ts';
import { Regrouper } from '../../order/engine/regroup/regrouper.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { hidesSource } from '../../order/source-prices.ts';
import { storedMaster } from '../../order/stored-master.ts';
import type { TransferPair } from '../../services/regroup/regroup-editors.ts';
import { RegroupSave } from '../../services/regroup/regroup-save.ts';
import { TransferTarget } from '../../services/regroup/transfer-target.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { DivisionEditorComponent } from '../shared/division/division-editor.component.ts';
import { orderLabel, pageTitle } from '../shared/division/division.rules.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';

const unrounded = ({ finalTotal, roundoffTotal, hiddenRoundOff }: OrderTotals): number =>
  finalTotal - roundoffTotal - hiddenRoundOff;

/** Chooses the items that go to another order, and that order. It saves nothing itself. */
@Component({
  selector: 'transfer-by-quantity',
  imports: [DivisionEditorComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <division-editor
      [division]="division"
      [heading]="heading"
      [paneHeadings]="paneHeadings"
      [saveCaption]="'front_common.lbl_continue' | text"
      (save)="continue()"
      (exit)="exitScreen()"
    />
  `,
})
export class TransferByQuantityPage extends StoringDialog<TransferPair> implements OnInit {
  order!: OrderRecord;

  protected division!: OrderDivision;
  protected heading = '';
  protected paneHeadings!: Record<Side, string>;

  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly regroupSave = inject(RegroupSave);
  private readonly transferTarget = inject(TransferTarget);
  private readonly managerGate = inject(ManagerGate);
  private readonly common = new Common();

  ngOnInit(): void {
    const { guestdata } = this.order;
    this.division = new OrderDivision(storedMaster, this.order, 'transfer');
    this.heading = pageTitle('order.lbl_transfer_quantity', guestdata);
    const right = `${text('order.transfer_items')} ${text('order.lbl_transfer_items')}`;
    this.paneHeadings = { left: orderLabel(guestdata), right };
  }

  protected async continue(): Promise<void> {
    if (this.isPaidTooMuch(this.division.on('left').orderTotal)) return;
    const isReachable = await this.loader.during(() => this.internetService.isReachable());
    if (!isReachable) return this.zqAlert.showNoInternetMessage();
    const pair = await unlessDismissed(this.prepareTransferOrders());
    // Another terminal may have changed the order since it was opened.
    if (!pair || this.isPaidTooMuch(orderTotals.calculateOrderAmount(pair[0]))) return;
    if (await this.mayMove(pair[0])) await this.finish(() => pair);
  }

  protected async exitScreen(): Promise<void> {
    if (!this.division.canUndo || (await this.ask(text('common.lbl_want_to_cancel')))) this.close();
  }

  private async prepareTransferOrders(): Promise<TransferPair | undefined> {
    const target = await this.transferTarget.chooseOrder(this.order);
    const [source] = await this.regroupSave.read([this.order.guestdata]);
    const moved = this.division.on('right').parts.orderdata;
    if (hidesSource({ ...source, orderdata: moved }, target))
      return void this.zqAlert.showAlertMessage('Warning', text('order.lbl_source_prices'));
    const outcome = new Regrouper(storedMaster).transfer(source, target, moved);
    if (typeof outcome !== 'string') return (await this.checkCost(target, outcome[1])) ? outcome : undefined;
    void (outcome === 'too many'
      ? this.zqAlert.showAlertMessage(text('item.lbl_maxQty'), text('item.lbl_maxItemQtyValid'))
      : this.zqAlert.showAlertMessage('Warning', text('order.lbl_changed_meanwhile')));
    return undefined;
  }

  /** The editor has shown what the items cost on an order of their own. Nobody pays more without being told. */
  private async checkCost(before: OrderRecord, after: OrderRecord): Promise<boolean> {
    if (!before.guestdata.foliounkid) return true;
    const shown = this.division.on('right').orderTotal;
    const [was, is] = [before, after].map((order) =>
      orderTotals.calculateOrderAmount(structuredClone(order)),
    );
    const extra = this.common.toFixDecimal(unrounded(is) - unrounded(was) - unrounded(shown));
    if (Number(extra) <= 0) return true;
    const [here, there] = [shown.finalTotal, is.finalTotal - was.finalTotal].map((sum) =>
      this.common.toFixDecimal(sum),
    );
    const number = escapeHtml(before.guestdata.display_order_no);
    return this.ask(`#${number}: ${here} → ${there}<br>${text('order.lbl_costs_more_there')}`);
  }

  /** Its money would pay for whatever comes onto the order next. */
  private isPaidTooMuch({ baldue, finalTotal }: OrderTotals): boolean {
    const surplus = this.common.toFixDecimal(-baldue);
    // An order below zero isn't stored, and the user is told so then.
    if (Number(surplus) <= 0 || finalTotal < 0) return false;
    const mayVoid = this.common.hasPrivilege(Privilege.voidSettlement);
    const advice = text(mayVoid ? 'order.lbl_void_payment_first' : 'order.lbl_manager_voids_payment');
    const reason = `${text('order.lbl_move_leaves_surplus')} <b>${surplus}</b>`;
    void this.zqAlert.showAlertMessage(text('order.lbl_cannotcontinue'), `${reason}<br>${advice}`);
    return true;
  }

  /** Where something has been paid, dishes leave their bill as by a void. */
  private async mayMove({ paymentdata }: OrderRecord): Promise<boolean> {
    if (!paymentdata.some(isLive)) return true;
    const mayVoid = this.common.hasPrivilege(Privilege.voidItem);
    const moved = wordsOfDishes(this.division.on('right').parts.orderdata);
    return !!(await this.managerGate.authorize(mayVoid, 'VoidItem', moved));
  }

  private ask(message: string): Promise<boolean> {
    return this.zqAlert.confirm(message, text('front_common.lbl_confirmation'), { orNo: true });
  }
}
