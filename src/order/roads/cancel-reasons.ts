import { inject, Injectable } from '@angular/core';
import type { Reply } from '../../core/api/server-reply.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { StoredRecords } from '../../core/records/stored-records.ts';
import { OrderApiService } from '../api/order-api.service.ts';

export type AuditEntry = StoredRecords['offline-audit-trail']['cancelOrder'][number];

/** Why an order was cancelled, for the outlet's audit trail. */
@Injectable({ providedIn: 'root' })
export class CancelReasons {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);

  saveReasonOnOrderCancel(foliounkid: string | undefined, description: string): Reply {
    const entry = { foliounkid: foliounkid ?? '', description, operation: 'Cancel Order' };
    return this.orderApiService.saveOrderCancelReason(entry);
  }

  /** Keeps the entry for the synchronisation. The only kind is "cancelOrder". */
  saveAuditTrailOffline(kind: string, entry: AuditEntry): Promise<true> {
    return new Promise((resolve) => {
      if (kind !== 'cancelOrder') throw new RangeError('invalid type');
      const kept = this.storage.read('offline-audit-trail')?.cancelOrder ?? [];
      this.storage.add('offline-audit-trail', { cancelOrder: [...kept, entry] });
      resolve(true);
    });
  }
}
