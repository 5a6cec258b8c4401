import { inject, Injectable } from '@angular/core';
import type { ReasonType } from '../../core/enumerations.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Id } from '../../core/records/values.ts';
import { ModalService } from '../modal/modal.service.ts';

/** Asks why. The user may add a reason that the list lacks. */
@Injectable({ providedIn: 'root' })
export class ReasonPicker {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);

  /** Rejects, as every picker does, when none is chosen. `data`: reasons that are newer than the last login. */
  pick(
    reasontype: ReasonType,
    { title = 'Select Reason', data = reasonRows(this.storage.read('APP_reason'), reasontype) } = {},
  ): Promise<{ id: Id; value: string }> {
    return this.modalCtrl.pickOne({ title, data, voidReasonRemark: true, reasontype });
  }
}
