import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { isNoSession, type Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { OrderApiService } from './order-api.service.ts';

/** The order screen locks with `islock`, the settlement with `status`. */
export type LockRequest = { foliounkid: string } & (
  { islock: 0 | 1 } | { status: 0 | 1; guesttype?: 'GUESTLOCK' }
);

const IN_USE = 'This transaction is in use by another user. You cannot perform any operation on it.';

/** Keeps two terminals from working on one saved order. */
@Injectable({ providedIn: 'root' })
export class TransactionLockService {
  private readonly API = inject(ApiService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();

  /** Resolves when the orders are free or the user takes them over; else rejects without a value, or as the request did. */
  async canContinueNetLock(foliounkid: string): Promise<true> {
    const reply = await this.orderApiService.checkIsGuestLock(foliounkid);
    if (reply.status === 'Error') void this.zqAlert.showAlertMessage('Error', 'Something went wrong');
    if (reply.status !== 'Success') throw undefined;
    if (reply.data?.islock === 'true' && !(await this.takeOver())) throw undefined;
    return true;
  }

  async updateGuestLockData(request: LockRequest): Reply {
    const reply = await this.API.doPost(tunnel('frontservice/updatelockGuest', request));
    if (isNoSession(reply)) throw { status: 'error', message: 'Session Expired' };
    return reply;
  }

  private async takeOver(): Promise<boolean> {
    if (!this.common.hasPrivilege(Privilege.transactionLock)) {
      void this.zqAlert.showAlertMessage('Warning', IN_USE);
      return false;
    }
    const message = `${IN_USE}<br><br><b>Do you want to unlock it?</b>`;
    return this.zqAlert.askConfirmation({ title: 'Order Lock', message, primaryButton: 'Unlock' });
  }
}
