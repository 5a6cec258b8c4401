import { inject, Injectable, Injector } from '@angular/core';
import type { PendingPostings } from '../../../core/sync/pending-postings.ts';
import type { OrderRecord } from '../../engine/order-record.ts';

/** Keeps the hotel roads out of the start of the application. */
@Injectable()
export class LazyPendingPostings implements PendingPostings {
  private readonly injector = inject(Injector);

  async send(orders: OrderRecord[]): Promise<void> {
    const { HotelStep } = await import('./hotel-step.ts');
    await this.injector.get(HotelStep).beforeSave(orders);
  }
}
