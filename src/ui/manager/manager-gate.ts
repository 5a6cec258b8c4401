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
   * Who answers for the operation: the user, if `allowed`, or else the manager who approves it, having read
   * the `subject`: his word covers that, and nothing more. Undefined when nobody does.
   */
  async authorize(
    allowed: boolean,
    operation: ManagerOperation,
    subject: string,
  ): Promise<Authority | undefined> {
    if (allowed) return { userunkid: this.common.getUserID() ?? '' };
    const approval = await unlessDismissed(this.managerConfirmation(operation, subject));
    return approval && { userunkid: approval.userunkid, manager: approval.userunkid };
  }

  /** Rejects without a value when the prompt is closed or withdrawn, or the device is offline. */
  async managerConfirmation<Discount = unknown>(
    operation: ManagerOperation,
    subject = '',
    withdrawn?: AbortSignal,
  ): Promise<ManagerApproval<Discount>> {
    this.checkReachable();
    const prompt = this.modalCtrl.askManager<Discount>(operation, subject, withdrawn);
    const approval = await unlessDismissed(prompt);
    if (!approval?.action) throw undefined;
    return approval;
  }

  /** Before questions that lead to an approval: offline it can't be had, and the user is told. */
  checkReachable(): void {
    if (this.internetService.online) return;
    this.failures.tell('No Permission', text('common.lbl_approval_needs_connection'));
    throw undefined;
  }
}
