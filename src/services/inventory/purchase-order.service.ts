import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { isOn, type Flag, type Id } from '../../core/records/values.ts';
import type { PurchaseOrderRecord, PurchaseOrderRow, VendorOrder } from './engine/records.ts';
import { InventoryClient } from './inventory-client.ts';
import { outletId, outletSettings } from './setup.ts';

/** Purchase orders on the back office. Injected as `poService`. */
@Injectable({ providedIn: 'root' })
export class PurchaseOrderService {
  private readonly client = inject(InventoryClient);

  /** Of all vendors, unless one is named. */
  getPoList(
    filterdateYMD: string,
    showvoid: Flag = 0,
    vendor?: { id: Id; name: string },
  ): Promise<PurchaseOrderRow[]> {
    return this.client.ask('inv_purchaseorder/list', {
      contractunkid: vendor?.id ?? '',
      outletunkid: outletId(),
      blockdiv: false,
      loadingdiv: true,
      showvoid,
      filterdateYMD,
      totalRecords: 0,
      vendor: false,
      vendorname: vendor?.name ?? 'None',
    });
  }

  getPoDetail(id: Id): Promise<PurchaseOrderRecord> {
    return this.client.get('inv_purchaseorder/getpodetail', { id });
  }

  /** Also approves and rejects, by the header's status. Gives the order's id. */
  async savePo(order: PurchaseOrderRecord): Promise<Id> {
    const reply = await this.client.save<{ purchaseorderunkid: Id }>('inv_purchaseorder/savepo', order);
    return reply.purchaseorderunkid;
  }

  /** The orders made from indents or from a market list, all in one request. */
  async saveMarketListPo(orders: VendorOrder[]): Promise<void> {
    await this.client.save('inv_purchaseorder/save_ml_po', orders);
  }

  /** Where the outlet asks for approval, an order is completed only by who may approve it. */
  get mayComplete(): boolean {
    const needsApproval = isOn(outletSettings().askforapprovepo);
    return !needsApproval || new Common().hasPrivilege(Privilege.approvePurchaseOrder);
  }

  /** "APPROVED" undoes a completion. */
  async completePo(purchaseorderunkid: Id, status: 'COMPLETED' | 'APPROVED'): Promise<void> {
    await this.client.post('inv_purchaseorder/completePO', { purchaseorderunkid, status });
  }

  async voidPo(ids: Id[], voidreasonunkid: Id): Promise<void> {
    await this.client.post('inv_purchaseorder/voidPO', { purchaseorderunkid: ids.join(), voidreasonunkid });
  }
}
