import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { ManagerApproval, ManagerOperation } from '../../ui/manager/manager-check.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { Failures } from './failures.ts';

/** Lets a manager approve, on the spot, what the user may not do. */
@Injectable({ providedIn: 'root' })
export class ManagerGate {
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = inject(Failures);

  /** Rejects without a value when the prompt is closed or the device is offline. */
  async managerConfirmation<Discount = unknown>(
    operation: ManagerOperation,
  ): Promise<ManagerApproval<Discount>> {
    if (!this.internetService.online) {
      this.failures.tell('No Permission', "You don't have enough permission to perform this operation.");
      throw undefined;
    }
    const approval = await unlessDismissed(this.modalCtrl.askManager<Discount>(operation));
    if (!approval?.action) throw undefined;
    return approval;
  }
}
