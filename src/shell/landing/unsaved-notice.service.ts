import { inject, Injectable } from '@angular/core';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import {
  inheritUnsavedOrders,
  signedInOwner,
  storedUnsavedOrders,
  type UnsavedOrderEntry,
} from '../../services/order-actions/unsaved-orders.ts';
import { Notices } from '../../ui/alert/notices.ts';
import { NavigatorService } from '../navigator.service.ts';
import type { PageName } from '../pages.ts';

/** These mark the table or room of an unsaved order. */
const MARKED_ON: Partial<Record<PageName, number>> = {
  DineInPage: OrderTypeCode.DineIn,
  RoomServicePage: OrderTypeCode.RoomService,
};

/**
 * Names the user's unsaved orders that the first page doesn't show. Such an order may even be paid, if a reload has
 * cut off its save, and the kitchen hears of it only once it is saved.
 */
@Injectable({ providedIn: 'root' })
export class UnsavedNotice {
  private readonly orderActions = later(
    async () => (await import('../../services/order-actions/order-actions.service.ts')).OrderActions,
  );
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly nav = inject(NavigatorService);
  private readonly notices = inject(Notices);

  async show(page: PageName): Promise<void> {
    const waiting = (await this.unsavedBeside(page))
      .filter(({ owner }) => owner === signedInOwner())
      .map(({ modified }) => modified)
      .filter(({ guestdata, orderdata }) => orderdata.length && Number(guestdata.type) !== MARKED_ON[page]);
    const latest = waiting.at(-1);
    if (!latest || this.nav.active !== page) return;
    const notice = this.notices.createStaying(
      {
        header: text('order.lbl_unsaved_order'),
        message: waiting.map(({ guestdata }) => orderName(guestdata)).join(', '),
        buttons: [{ text: text('front_common.lbl_recall'), handler: () => void this.resume(latest) }],
      },
      true,
    );
    await notice.present();
    const stop = this.eventListener.subscribe(
      'order:posted',
      () => void notice.dismiss().then(() => this.show(page)),
    );
    void notice.onDidDismiss().then(stop);
  }

  /** An order screen has taken up those of its own type, and has set the others aside. */
  private async unsavedBeside(page: PageName): Promise<UnsavedOrderEntry[]> {
    if (page === 'OrderscreenPage') return this.storage.get('setAsideOrders') || [];
    await inheritUnsavedOrders();
    return storedUnsavedOrders();
  }

  /** The order screen brings the others along. */
  private async resume(order: OrderRecord): Promise<void> {
    const orderInfo = await (await this.orderActions()).resume(order);
    if (orderInfo) await this.nav.leaveTo('OrderscreenPage', { orderInfo, openSettlement: false });
  }
}
