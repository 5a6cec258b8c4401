import { inject, Injectable } from '@angular/core';
import { accepted } from '../../core/api/refusal.ts';
import { escapeHtml } from '../../core/html.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { wordsOfDishes } from '../../order/approval-words.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import { CancelReasons } from '../../order/roads/cancel-reasons.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import {
  changeOf,
  deleteUnsaved,
  leftByOthers,
  type UnsavedOrderEntry,
  unsavedPayments,
} from './unsaved-orders.ts';

/** Unsaved orders of users who don't come back: whoever closes the day may delete them, once he has read what they hold. */
@Injectable({ providedIn: 'root' })
export class LeftBehind {
  private readonly cancelReasons = inject(CancelReasons);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('DAYCLOSE');

  async offerToDelete(outlets: readonly Id[]): Promise<void> {
    for (const entry of leftByOthers(outlets)) {
      const words = wordsOf(entry);
      const question = {
        title: text('order.lbl_left_behind_title'),
        message: `<b>${words.map(escapeHtml).join('<br>')}</b><br>${text('order.lbl_left_behind')}`,
        primaryButton: text('order.lbl_delete_order'),
        cancelButton: text('order.lbl_keep_order'),
        danger: true,
      };
      if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) continue;
      await this.failures.attempt(async () => {
        const { foliounkid } = entry.modified.guestdata;
        accepted(await this.cancelReasons.saveReasonOnOrderCancel(foliounkid, words.join(', ')), 200);
        deleteUnsaved(entry);
        await this.outsideBooks.abandon(entry.modified);
      });
    }
  }
}

/** Of a saved order, what was added to it. */
function wordsOf(entry: UnsavedOrderEntry): string[] {
  const { guestdata, orderdata } = entry.modified;
  const added = orderdata.filter((line) => isLive(line) && !line.foliodetailunkid);
  return [
    orderName(guestdata),
    changeOf(entry),
    wordsOfDishes(added),
    unsavedPayments(entry.modified).join(', '),
  ].filter(Boolean);
}
