import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { ManagerApproval, ManagerOperation } from './manager-check.ts';
import { unlessDismissed } from '../modal/dialog.ts';
import { ModalService } from '../modal/modal.service.ts';
import { Failures } from '../failures.ts';

export interface Authority {
  userunkid: Id;
  /** Set when it is a manager who approved. */
  manager?: Id;
}

/** Lets a manager approve, on the spot, what the user may not do. */
@Injectable({ providedIn: 'root' })
export class ManagerGate {
  private readonly common = new Common();
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ORDEROPERATION');

  /**
   * Who answers for the operation: the user, if `allowed`, or else the manager who approves it.
   * Undefined when nobody does.
   */
  async authorize(allowed: boolean, operation: ManagerOperation): Promise<Authority | undefined> {
    if (allowed) return { userunkid: this.common.getUserID() ?? '' };
    const approval = await unlessDismissed(this.managerConfirmation(operation));
    return approval && { userunkid: approval.userunkid, manager: approval.userunkid };
  }

  /** Rejects without a value when the prompt is closed or the device is offline. */
  async managerConfirmation<Discount = unknown>(
    operation: ManagerOperation,
  ): Promise<ManagerApproval<Discount>> {
    if (!this.internetService.online) {
      this.failures.tell('No Permission', text('common.lbl_approval_needs_connection'));
      throw undefined;
    }
    const approval = await unlessDismissed(this.modalCtrl.askManager<Discount>(operation));
    if (!approval?.action) throw undefined;
    return approval;
  }
}
