import { DestroyRef, inject, Injectable } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { sameId } from '../../../core/records/values.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import type { TableOrderCard } from '../../../services/dine-in/table-orders.ts';
import type { QueueEntry } from '../../../services/online-orders/online-topics.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { TableActionComponent } from './table-action.component.ts';
import type { PanelSource } from './table-panel.rules.ts';
import type { FullCard, PanelOrders, PanelRequest, PanelTab } from './table-panel.types.ts';

/** Opens the panel of a table or room, and keeps it up to date. A page lists it among its `providers`. */
@Injectable()
export class TablePanel {
  private readonly orderOp = inject(OrderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('TABLEACTION');
  private shown?: BehaviorSubject<PanelOrders>;
  private latestUpdate = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.shown?.complete());
  }

  /** Resolves when the panel has closed, with what it asks of the page, if anything. */
  async open(
    source: PanelSource,
    title: string,
    cards: readonly TableOrderCard[],
    pending: readonly QueueEntry[],
    tab: PanelTab = pending.length ? 'pending' : 'running',
  ): Promise<PanelRequest | undefined> {
    const running = await this.loader.during(() => this.withOrderInfo(cards));
    const orders = new BehaviorSubject<PanelOrders>({ running, pending });
    this.shown = orders;
    return unlessDismissed(
      this.modalCtrl.createModal(TableActionComponent, { source, title, orders, tab }, 'table-panel'),
    ).finally(() => (this.shown = undefined));
  }

  /** Gives an open panel the cards as they are now. With none left it closes. */
  async update(cards: readonly TableOrderCard[], pending: readonly QueueEntry[]): Promise<void> {
    const { shown } = this;
    const update = ++this.latestUpdate;
    if (!shown || !(cards.length + pending.length)) return shown?.complete();
    const running = await this.withOrderInfo(cards);
    if (update === this.latestUpdate) shown.next({ running, pending });
  }

  /** One request for all that the back office knows; the others, and all when it fails, come from the device. */
  private async withOrderInfo(cards: readonly TableOrderCard[]): Promise<FullCard[]> {
    const known = cards.filter(({ foliounkid }) => foliounkid);
    const orders = await this.read(known, known.map(({ foliounkid }) => foliounkid).join());
    const orderOf = (card: TableOrderCard) =>
      orders.find(({ guestdata }) => sameId(guestdata.guestunkid, card.guestunkid));
    orders.push(...(await this.read(cards.filter((card) => !orderOf(card)))));
    return cards.map((card) => ({ ...card, orderInfo: orderOf(card) }));
  }

  private async read(cards: readonly TableOrderCard[], foliounkid?: string): Promise<OrderRecord[]> {
    if (!cards.length) return [];
    const guestunkid = cards.map((card) => card.guestunkid).join();
    return (
      (await this.orderOp.getOrderUnConditionally({ guestunkid, foliounkid }).catch(this.failures.log)) ?? []
    );
  }
}
