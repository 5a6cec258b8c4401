import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { later } from '../../core/later.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderService } from '../../order/order.service.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import type { OrderListFilter, OrderListRow } from '../../services/order-list/order-list.types.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { Failures } from '../../ui/failures.ts';
import { BulkSettling } from '../shared/bulk-settling.service.ts';
import { type AllowedActions, bulkOrderOf, isVoided } from './order-summary.rules.ts';

/** What the list shows, how many rows it holds, and how far it is scrolled. */
export interface LeftList extends OrderListFilter {
  held: number;
  top: number;
}

/** What an action works on: never less than one order. */
export interface ActionTarget {
  rows: OrderListRow[];
  filter: LeftList;
  /** For a popover at the button. */
  tap: Event;
}

/** A button of the action bar. */
export interface SummaryAction {
  caption: TextKey;
  icon: string;
  allowedBy: keyof AllowedActions;
  takesSeveral?: boolean;
  /** Title and text for a tap with nothing ticked, in place of the usual ones. */
  unticked?: [TextKey, TextKey];
  /** True when orders have changed, so that the list is read again. */
  run(target: ActionTarget): Promise<boolean>;
}

const keysOf = ({ foliounkid, order_timestamp, due }: OrderListRow): OrderKeys => ({
  foliounkid: String(foliounkid ?? ''),
  guestunkid: String(order_timestamp),
  due: Number(due),
});

/** What the order summary does with its rows. */
@Injectable({ providedIn: 'root' })
export class SummaryActions {
  private readonly prints = later(async () => (await import('./summary-prints.service.ts')).SummaryPrints);
  private readonly storage = inject(StorageService);
  private readonly nav = inject(NavigatorService);
  private readonly orderOp = inject(OrderService);
  private readonly orderActions = inject(OrderActions);
  private readonly bulkSettling = inject(BulkSettling);
  private readonly regroup = later(
    async () => (await import('../../services/regroup/regroup-actions.service.ts')).RegroupActions,
  );
  private readonly morvel = later(
    async () =>
      (await import('../../services/online-orders/online-order-hub.service.ts')).OnlineOrderHubService,
  );
  private readonly cld = later(
    async () =>
      (await import('../../services/online-orders/contactless-order.service.ts')).ContactlessOrderService,
  );
  private readonly failures = new Failures('ORDERSUMMARY');
  private readonly common = new Common();

  /** The action bar, from its start to its end. */
  readonly bar: SummaryAction[] = [
    {
      caption: 'front_common.lbl_recall',
      icon: 'enter-outline',
      allowedBy: 'canRecall',
      run: ({ rows, filter }) => this.recall(rows[0], filter),
    },
    {
      caption: 'dinein.lbl7',
      icon: 'card-outline',
      allowedBy: 'canSettle',
      run: ({ rows }) => this.settle(rows),
    },
    {
      caption: 'common.lbl_reprint_receipt',
      icon: 'print-outline',
      allowedBy: 'canPrint',
      run: async ({ rows, tap }) => (await this.prints()).printReceipt(keysOf(rows[0]), tap),
    },
    {
      caption: 'order.lbl_reprintkot',
      icon: 'restaurant-outline',
      allowedBy: 'canReprintKOT',
      run: ({ rows }) => this.orderActions.reprintKot(keysOf(rows[0])).then(() => false),
    },
    {
      caption: 'order.lbl48',
      icon: 'trash-outline',
      allowedBy: 'canVoid',
      takesSeveral: true,
      run: (target) => this.voidOrders(target),
    },
    {
      caption: 'dinein.lbl12',
      icon: 'cut-outline',
      allowedBy: 'canSplit',
      run: async ({ rows }) => (await this.regroup()).splitOrder(keysOf(rows[0])),
    },
    {
      caption: 'dinein.lbl3',
      icon: 'git-merge-outline',
      allowedBy: 'canMerge',
      takesSeveral: true,
      run: async ({ rows }) => !!(await (await this.regroup()).mergeOrders(rows.map(keysOf))),
    },
    {
      caption: 'front_common.lbl_changeowner',
      icon: 'swap-horizontal-outline',
      allowedBy: 'canChangeOwner',
      takesSeveral: true,
      run: ({ rows }) => this.orderActions.changeOwner(rows),
    },
    {
      caption: 'common.lbl_generate_pdf',
      icon: 'document-outline',
      allowedBy: 'canPrint',
      unticked: ['dinein.lbl_select_order', 'common.lbl_select_warning'],
      run: async ({ rows }) => (await this.prints()).generatePdf(keysOf(rows[0])),
    },
  ];

  async run(action: SummaryAction, target: ActionTarget): Promise<boolean> {
    if (target.rows.length) return action.run(target);
    if (action.unticked) return this.failures.refusal(text(action.unticked[0]), text(action.unticked[1]));
    const wanted = action.takesSeveral ? 'at least one order' : 'an order';
    return this.failures.refusal('Select Order', `Please select ${wanted} to continue!`);
  }

  /**
   * Opens the order screen, from which the list comes back as it was. A marketplace's order
   * and a voided one are shown in a dialog instead.
   */
  async recall(row: OrderListRow, filter: LeftList): Promise<boolean> {
    if (row.morvel_ref_id) {
      if (!this.orderActions.checkOnline()) return false;
      await (await this.morvel())._viewOrderDetail({ foliounkid: row.foliounkid });
      return true;
    }
    const needsNetwork = AppPlatform.isWeb || sameId(row.order_type_code, OrderTypeCode.RoomService);
    if ((needsNetwork && !this.orderActions.checkOnline()) || !this.orderActions.checkMenu()) return false;
    const orderInfo = await this.orderActions.recall(keysOf(row), { evenVoid: true });
    if (!orderInfo) return false;
    if (isVoided(row) || orderInfo.guestdata.isvoid) {
      await (await this.cld())._viewVoidOrderDetail({ order: orderInfo });
      // Another terminal has voided it since the list was read.
      return !isVoided(row);
    }
    this.failures.onlyLog(() => this.storage.add('lastOrderSummaryFilter', filter));
    const multiModeTakeAway = !this.orderOp.canShowGuestModal(OrderTypeCode.TakeAway);
    await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement: false, multiModeTakeAway });
    return false;
  }

  async settle(rows: OrderListRow[]): Promise<boolean> {
    if (rows.length === 1) return this.orderActions.settle(keysOf(rows[0]));
    if (!this.orderActions.checkOnline()) return false;
    const outletunkid = this.common.getOutletID();
    return (await this.bulkSettling.settle(rows.map((row) => bulkOrderOf(row, outletunkid)))) ?? false;
  }

  private async voidOrders({ rows, filter }: ActionTarget): Promise<boolean> {
    if (!this.orderActions.checkOnline() || !this.areSaved(rows)) return false;
    return this.orderActions.voidOrders(
      rows.map(({ foliounkid, due }) => ({
        foliounkid,
        isSettled: Number(due) <= 0,
        due,
        orderDate: filter.date,
      })),
    );
  }

  private areSaved(rows: OrderListRow[]): boolean {
    return (
      rows.every(({ foliounkid }) => foliounkid) ||
      this.failures.refusal('Warning', text('order.lbl_only_on_device'))
    );
  }
}
