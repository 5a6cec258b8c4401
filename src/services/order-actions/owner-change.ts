import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import { RecallRoad } from '../../order/roads/recall-road.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ShiftManagementService } from '../shifts/shift-management.service.ts';
import type { ActiveShiftUserRow } from '../shifts/shift-records.ts';

export interface OwnedOrder {
  foliounkid: string;
  userunkid?: Id | null;
}

/** Hands the user's own orders to somebody whose shift is running. */
@Injectable({ providedIn: 'root' })
export class OwnerChange {
  private readonly shiftService = inject(ShiftManagementService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly recallRoad = inject(RecallRoad);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  async change(orders: readonly OwnedOrder[]): Promise<boolean> {
    if (orders.some(({ userunkid }) => !sameId(userunkid, this.common.getUserID()))) {
      return this.failures.refusal('Alert', 'You can not transfer orders other than yours!');
    }
    const users = await this.failures.attempt(() => this.possibleOwners(orders));
    if (!users) return false;
    if (!users.length) return this.failures.refusal('Alert', 'No running shifts found!');

    const data = users.map((user) => ({ id: user.userid, value: user.name, user }));
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select User', data }));
    if (!picked?.id) return false;
    const change = () => this.changeOwner(picked.user, folioList(orders));
    if (!(await this.failures.attempt(change, { fallback: text('order.lbl_owner_not_changed') })))
      return false;
    this.zqAlert.showNotification('Successfully changed the ownership!');
    return true;
  }

  private async possibleOwners(orders: readonly OwnedOrder[]): Promise<ActiveShiftUserRow[]> {
    if (orders.some(({ foliounkid }) => !foliounkid)) {
      throw new Refusal(text('order.lbl_only_on_device'));
    }
    await this.recallRoad.checkSynchronised(folioList(orders));
    await this.transactionLockService.canContinueNetLock(folioList(orders));
    return this.shiftService.getActiveShiftUsers();
  }

  private async changeOwner({ userid, shiftid }: ActiveShiftUserRow, folioid: string): Promise<true> {
    await this.shiftService.changeOwner(userid, shiftid, folioid);
    return true;
  }
}

const folioList = (orders: readonly OwnedOrder[]) => orders.map(({ foliounkid }) => foliounkid).join();
