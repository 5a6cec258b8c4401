import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  EventEmitter,
  inject,
  Input,
  type OnInit,
  Output,
} from '@angular/core';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { later } from '../../../core/later.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { AppPlatform } from '../../../platform/app-platform.ts';
import { loyaltySettingOf } from '../../../services/loyalty/loyalty-setting.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { ShortcutService } from '../../../ui/shortcuts/shortcut.service.ts';
import { OrderSaving } from '../actions/order-saving.service.ts';
import { isNew } from '../open-orders/open-orders.rules.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import type { OrderAction, OrderActionEvent } from '../order-screen.types.ts';
import { NoChargeService } from './no-charge.service.ts';
import { OrderAdjustments } from './order-adjustments.service.ts';
import { SaveQuestions } from './save-questions.service.ts';

const loadRewards = async () =>
  (await import('../../loyalty-rewards/loyalty-rewards.component.ts')).LoyaltyRewardsComponent;

const SHORTCUT_DELAY_MS = 700;

/** The buttons for the order as a whole. It asks what comes before a save; the page saves. */
@Component({
  selector: 'order-action-buttons',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'actions dense' },
  templateUrl: './order-action-buttons.component.html',
})
export class OrderActionButtonsComponent implements OnInit {
  @Input({ required: true }) orderInfo!: OrderRecord;
  @Output() readonly onOrderAction = new EventEmitter<OrderActionEvent>();

  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly shortcutService = inject(ShortcutService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loyaltyService = later(
    async () => (await import('../../../services/loyalty/loyalty.service.ts')).LoyaltyService,
  );
  private readonly adjustments = inject(OrderAdjustments);
  private readonly saveQuestions = inject(SaveQuestions);
  private readonly noCharge = inject(NoChargeService);
  private readonly orders = inject(OpenOrders);
  protected readonly orderSaving = inject(OrderSaving);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly privilege = new Common().orderPrivilege();
  protected readonly offersNoCharge =
    this.privilege.canNoCharge && !!this.storage.read('activeOrderType')?.nocharge;
  protected isActiveLoyalty = false;
  /** From the first question of a save until the page has reported its end. */
  private saving = false;
  private shortcutTimer?: ReturnType<typeof setTimeout>;

  protected get isNoCharge(): boolean {
    return this.orderInfo.guestdata.ordertype === 'NOCHARGE';
  }

  ngOnInit(): void {
    const { eventListener, destroyRef } = this;
    const other = new Common().getOutletConfig('other');
    this.isActiveLoyalty = loyaltySettingOf(other, this.orderInfo.guestdata.ordertype).isActiveLoyalty;
    eventListener.subscribe(
      'order-screen:save-no-charge',
      (print) => this.once(() => this.save(print)),
      destroyRef,
    );
    if (!AppPlatform.isDesktop) return;
    eventListener.subscribe(
      'electron:shortcutpress',
      (operation) => this.takeShortcut(operation),
      destroyRef,
    );
    destroyRef.onDestroy(() => clearTimeout(this.shortcutTimer));
  }

  protected async showExtrachargeList(): Promise<void> {
    if (await this.adjustments.addExtraCharge(this.orderInfo)) this.sendActionToParent('appliedExtraCharge');
  }

  protected async showOrderDiscountList(): Promise<void> {
    if (await this.adjustments.addDiscount(this.orderInfo)) this.sendActionToParent('appliedDiscount');
  }

  protected async openLoyaltyRewards(): Promise<void> {
    const { orderInfo } = this;
    const loyaltyService = await this.loyaltyService();
    loyaltyService.intLoyaltySetting(orderInfo.guestdata.ordertype);
    if (!loyaltyService.checkRewardSetting(orderInfo)) return;
    if (await unlessDismissed(this.modalCtrl.openLargeModal(loadRewards(), { orderInfo })))
      this.sendActionToParent('appliedDiscount');
  }

  protected closeOrderScreen(): void {
    this.sendActionToParent('closeOrder');
  }

  /** Printing saves what has changed, for whoever may save. */
  protected async printReceipt(): Promise<void> {
    if (!this.isItemPresent()) return;
    let mayPrint = !this.orderSaving.maySave;
    // A second tap would close the first one's question.
    await this.once(async () => {
      mayPrint ||= await this.saveQuestions.mayKeepSurplus(this.orders.current);
    });
    if (mayPrint) this.sendActionToParent('printReceipt');
  }

  protected showSettlementModal(): void {
    if (this.isItemPresent()) this.sendActionToParent('settleOrder');
  }

  saveOrder(): Promise<void> {
    return this.once(async () => {
      const mustLogOut = await this.saveQuestions.warnIfBackDated();
      if (this.isItemPresent() && (await this.saveQuestions.mayKeepSurplus(this.orders.current)))
        await this.save(false);
      // Only now, because the logout takes this screen and its order away.
      if (mustLogOut) this.eventListener.publish('user:loggedout');
    });
  }

  protected convertToNoCharge(): Promise<void> {
    return this.once(async () => {
      if (this.isItemPresent() && (await this.noCharge.convert(this.orderInfo))) await this.handOver(false);
    });
  }

  private async save(printAndSave: boolean): Promise<void> {
    await this.saveQuestions.askGenerateReceiptNo(this.orderInfo, this.isNoCharge ? 1 : 0);
    if (!this.isNoCharge || (await this.noCharge.charge(this.orderInfo))) await this.handOver(printAndSave);
  }

  /** Resolves when the page is through with the save. */
  private handOver(printAndSave: boolean): Promise<void> {
    return new Promise((resolve) => {
      const stop = this.eventListener.subscribe('electron:ordersaved', () => {
        stop();
        resolve();
      });
      this.sendActionToParent('saveOrder', printAndSave);
    });
  }

  private async once(save: () => Promise<void>): Promise<void> {
    if (this.saving) return;
    this.saving = true;
    await save().finally(() => (this.saving = false));
  }

  private takeShortcut(operation: string): void {
    const isFree = () => !this.saving && !this.shortcutService.modelOpenCloseStatus.length;
    if (operation !== 'saveorder' || !this.orderSaving.maySave) return;
    if (this.shortcutTimer || !isFree()) return;
    const order = this.orderInfo;
    this.shortcutTimer = setTimeout(() => {
      this.shortcutTimer = undefined;
      if (order === this.orderInfo && isFree()) void this.saveOrder();
    }, SHORTCUT_DELAY_MS);
  }

  private isItemPresent(): boolean {
    if (this.orderInfo.orderdata.some(isLive)) return true;
    // A saved order without anything on it is voided as a whole, which also gives back what was paid.
    const advice = isNew(this.orderInfo) ? 'order.lbl_atleastoneitem' : 'order.lbl_nothing_left';
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), text(advice));
    return false;
  }

  private sendActionToParent(action: OrderAction, printAndSave = false): void {
    this.onOrderAction.emit({ action, data: this.orderInfo, printAndSave });
  }
}
