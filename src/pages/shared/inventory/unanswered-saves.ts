import { inject } from '@angular/core';
import { text } from '../../../core/texts/text.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { isLive, numberOf } from '../../../services/inventory/engine/values.ts';
import { nameList } from '../../../services/inventory/messages.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import type { DocumentList, ListQuery, RegisterRow } from './register-definition.ts';

interface Sent {
  /** Its day and party. */
  query: ListQuery;
  total?: number;
}

/** New documents that were sent and had no answer: they may have been saved. Made where `inject` works. */
export class UnansweredSaves {
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly sent: Sent[] = [];

  add(...sent: Sent[]): void {
    this.sent.push(...sent);
  }

  /** Whether to save again. What the register has like them is named, and the user decides. */
  async maySaveAgain(list: DocumentList): Promise<boolean> {
    if (!this.sent.length) return true;
    const search = async (one: Sent) => (await list(one.query)).filter((row) => isLike(row, one));
    const rows = await this.loader.during(() => Promise.all(this.sent.map(search)));
    const found = new Set(rows.flat().map(({ number, time }) => `${number}, ${time}`));
    if (!found.size) return true;
    const question = text('inventoryitem.lbl_save_twice') + nameList([...found]);
    return !!(await unlessDismissed(this.zqAlert.confirm(question)));
  }
}

/** The smallest coin may have been lost in rounding. */
function isLike(row: RegisterRow, { total }: Sent): boolean {
  const { amount = total } = row;
  return isLive(row) && Math.abs(numberOf(amount) - numberOf(total)) < 10 ** -storedMaster.digits;
}
