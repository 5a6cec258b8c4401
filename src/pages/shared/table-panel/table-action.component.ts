import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  type OnInit,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Observable } from 'rxjs';
import { Common } from '../../../core/common.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { Privilege } from '../../../core/privileges.ts';
import { sameId } from '../../../core/records/values.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import { ReceiptType } from '../../../order/engine/order-record.ts';
import { orderTotals } from '../../../order/order-arithmetic.ts';
import { TenderChecks } from '../../../order/roads/tender-checks.ts';
import { DineInService } from '../../../services/dine-in/dine-in.service.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import {
  type CardHeaderEvent,
  type CardOrder,
  OrderCardComponent,
} from '../../order-screen/order-card.component.ts';
import { PanelActions, type PanelButton } from './panel-actions.service.ts';
import { PendingOrdersComponent } from './pending-orders.component.ts';
import { allowedActions, type PanelAction, type PanelSource } from './table-panel.rules.ts';
import type { FullCard, PanelOrders, PanelRequest, PanelTab } from './table-panel.types.ts';

interface ShownCard {
  key: string;
  card: FullCard;
  order?: CardOrder & Required<Pick<CardOrder, 'metadata'>>;
  canEdit: boolean;
  selected: boolean;
  /** What was due at the back office when it was last heard, where this device holds an older copy. */
  lastDue?: number;
}

/** The running orders of one table or room, and what can be done with the ticked ones. */
@Component({
  selector: 'table-action',
  imports: [
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    IconDirective,
    OrderCardComponent,
    PendingOrdersComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog' },
  templateUrl: './table-action.component.html',
  styleUrl: './table-action.component.css',
})
export class TableActionComponent extends Dialog<PanelRequest> implements OnInit {
  source!: PanelSource;
  title = '';
  /** The cards now and after each change; the panel closes when they end. */
  orders!: Observable<PanelOrders>;
  tab: PanelTab = 'running';

  private readonly dineInService = inject(DineInService);
  private readonly panelActions = inject(PanelActions);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly destroyRef = inject(DestroyRef);
  private readonly common = new Common();
  protected readonly internetService = inject(NetworkStatusService);
  private isActing = false;

  protected readonly users = this.common.storage.read('APP_user') ?? {};
  protected tabs: readonly PanelTab[] = [];
  protected current: PanelOrders = { running: [], pending: [] };
  protected cards: ShownCard[] = [];
  protected editable: ShownCard[] = [];
  protected buttons: (PanelButton & { action: PanelAction })[] = [];
  protected selectedAll = false;
  protected footerTotal = 0;
  protected receipttype: number = ReceiptType.plain;

  ngOnInit(): void {
    const layouts = this.common.storage.read('receiptType');
    const layout = this.source === 'DINEIN' ? layouts?.DineinReceipt : layouts?.RoomserviceReceipt;
    this.receipttype = Number(layout ?? ReceiptType.plain);
    const right = this.source === 'DINEIN' ? Privilege.dineIn : Privilege.roomService;
    if (this.common.allowContactless(right)) this.tabs = ['pending', 'running'];
    // A tap beside the sheet; nothing is typed here that it could lose.
    this.modal?.addEventListener('click', ({ target }) => target === this.modal && this.close(), true);
    this.orders
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({ next: (cards) => this.show(cards), complete: () => this.close() });
  }

  protected select(cards: ShownCard[], selected: boolean): void {
    for (const card of cards) card.selected = selected;
    const ticked = this.ticked;
    const buttons = this.panelActions.buttons(ticked);
    this.selectedAll = ticked.length > 0 && ticked.length === this.editable.length;
    this.buttons = allowedActions({
      source: this.source,
      cards: this.cards.map(({ card }) => card),
      ticked,
      hasLeft: this.current.pending.some(({ orderInfo }) => orderInfo.checkedoutGuest),
      hotelIsOff: !this.tenderChecks.offerFor('ROOMSERVICE').offers('POSTING'),
      has: (right) => this.common.hasPrivilege(right),
    }).map((action) => ({ action, ...buttons[action] }));
  }

  protected toggleAll(): void {
    const expanded = !this.editable.some(({ order }) => order?.metadata.expanded);
    for (const { order } of this.editable) if (order) order.metadata.expanded = expanded;
  }

  protected async onOrderHeaderChange(
    { action }: CardHeaderEvent,
    { card, order }: ShownCard,
  ): Promise<void> {
    if (action === 'expand' && order) order.metadata.expanded = !order.metadata.expanded;
    if (action === 'recall') await this.run(this.panelActions.buttons([card]).recall, [card]);
  }

  protected async run(button: PanelButton, cards = this.ticked): Promise<void> {
    if (this.isActing) return;
    this.isActing = true;
    try {
      const request = await button.run(cards);
      if (request) this.close(request);
    } finally {
      this.isActing = false;
    }
  }

  private get ticked(): FullCard[] {
    return this.cards.filter(({ selected }) => selected).map(({ card }) => card);
  }

  /**
   * The first cards come with one ticked, if any may be changed. From then on ticks and open cards stay as the user
   * left them: a tick that comes by itself would have his next tap void or merge an order that he didn't choose.
   */
  private show(orders: PanelOrders): void {
    const areFirst = !this.editable.length;
    this.current = orders;
    if (!orders.pending.length) this.tab = 'running';
    this.cards = orders.running.map((card) => this.shownCard(card));
    this.editable = this.cards.filter(({ canEdit }) => canEdit);
    this.footerTotal = this.cards.reduce((sum, { order }) => sum + (order?.metadata.finalTotal ?? 0), 0);
    this.select(areFirst ? this.editable.slice(0, 1) : [], true);
  }

  private shownCard(card: FullCard): ShownCard {
    const key = `${card.foliounkid} ${card.guestunkid}`;
    if (!card.orderInfo) return { key, card, canEdit: false, selected: false };
    const before = this.cards.find((shown) => sameId(shown.card.guestunkid, card.guestunkid));
    const order = structuredClone(card.orderInfo);
    const canEdit =
      this.common.hasPrivilege(Privilege.seeAllOrders) ||
      sameId(order.guestdata.userunkid, this.common.getUserID());
    const { finalTotal, baldue } = orderTotals.calculateOrderAmount(order);
    const known = this.internetService.online ? undefined : this.dineInService.lastDueOf(order);
    const isOld =
      known !== undefined && Math.abs(known - baldue) >= 10 ** -this.common.getCurDigitsAfterDecimal();
    const expanded = canEdit && (before?.order?.metadata.expanded ?? true);
    const metadata = { finalTotal, canEdit, expanded, isContactless: false };
    const selected = canEdit && !!before?.selected;
    const lastDue = isOld ? known : undefined;
    return { key, card, canEdit, selected, lastDue, order: { ...order, metadata } };
  }
}
