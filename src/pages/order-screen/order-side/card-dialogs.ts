import { inject, Injectable } from '@angular/core';
import { text, type TextKey } from '../../../core/texts/text.ts';
import type {
  ModifierLine,
  OrderHeader,
  OrderItemLine,
  OrderRecord,
} from '../../../order/engine/order-record.ts';
import type { LineActionContext, LineChangeResult } from '../../../order/items/line-action.ts';
import { keepsSource } from '../../../order/source-prices.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { ChangeRatePlanComponent } from '../../change-rate-plan/change-rate-plan.component.ts';
import {
  DetailViewerComponent,
  type DetailViewerResult,
} from '../../detail-viewer/detail-viewer.component.ts';
import { OrderInformationComponent } from '../../order-information/order-information.component.ts';
import { OrderedItemInformationComponent } from '../../ordered-item-information/ordered-item-information.component.ts';

type Line = OrderItemLine | ModifierLine;
export type DetailKind = DetailViewerResult['action'];

const DETAIL_TITLES: Record<DetailKind, TextKey> = {
  discount: 'front_common.lbl_orderdiscdetail',
  extracharge: 'roomservice.lbl_ext_cgrg_det',
  tip: 'roomservice.lbl_tip_det',
};

/** The dialogs of the order card. They load with it, so that they open without the network too. */
@Injectable({ providedIn: 'root' })
export class CardDialogs {
  private readonly modalCtrl = inject(ModalService);

  /** Undefined when nothing was changed. */
  async editLine(context: LineActionContext<Line>): Promise<LineChangeResult<Line> | undefined> {
    const result = await unlessDismissed(
      this.modalCtrl.openLargeModal(OrderedItemInformationComponent, context),
    );
    return result?.hasChanges ? result : undefined;
  }

  /** The new header; undefined when the form wasn't saved. */
  async editOrderInformation(order: OrderRecord): Promise<OrderHeader | undefined> {
    const { guestdata } = order;
    const params = {
      orderType: Number(guestdata.type),
      guestdata,
      isneworder: false,
      keepsSource: keepsSource(order),
    };
    const result = await unlessDismissed(this.modalCtrl.openFittedModal(OrderInformationComponent, params));
    return result?.action === 'SAVE' ? result.data : undefined;
  }

  async changeRatePlan({ type, tableunkid }: OrderHeader): Promise<boolean> {
    const params = { orderType: Number(type), tableunkid };
    return !!(await unlessDismissed(this.modalCtrl.openSmallModal(ChangeRatePlanComponent, params)));
  }

  /** Whether the list was changed; the order has the new one then. */
  async editDetails(order: OrderRecord, action: DetailKind): Promise<boolean> {
    const params = { title: text(DETAIL_TITLES[action]), items: order, action };
    const result = await unlessDismissed(this.modalCtrl.openFittedModal(DetailViewerComponent, params));
    if (!result?.isChanged) return false;
    if (result.action === 'discount') order.discountdata = result.data;
    else if (result.action === 'extracharge') order.extrachargedata = result.data;
    else order.tipdata = result.data;
    return true;
  }
}
