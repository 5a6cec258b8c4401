import { inject } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import type { PhysicalStockLine as Line } from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { someNames } from '../../services/inventory/messages.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { inUnit } from '../shared/inventory/count-questions.ts';
import type { VoucherEditor } from '../shared/inventory/voucher-editor.ts';

/** New lines on which nothing was typed: they would book an item down to the 1 with which they begin. */
export class UncountedLines {
  private readonly editor: VoucherEditor<Line>;
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');
  private readonly lines = new Set<Line>();

  constructor(editor: VoucherEditor<Line>) {
    this.editor = editor;
  }

  add(lines: Line[]): Line[] {
    for (const line of lines) this.lines.add(line);
    return lines;
  }

  count(line: Line): void {
    this.lines.delete(line);
  }

  /** Leaves them out or takes them as they are. False stops the save. */
  async settle(): Promise<boolean> {
    const left = this.editor.live.filter((line) => this.lines.has(line));
    if (!left.length) return true;
    const title = text('front_common.lbl_warning');
    // The question covers the figure that would be kept.
    const shown = left.map((line) => `${line.name}: ${inUnit(numberOf(line.physicalstock), line)}`);
    const answer = await unlessDismissed(
      this.zqAlert.askConfirmationOptions({
        title,
        message: `${text('physicalstock.lbl_not_counted')} <b>${someNames(shown)}</b>`,
        button1: text('physicalstock.lbl_leave_out'),
        button2: text('physicalstock.lbl_keep_as_shown'),
      }),
    );
    if (!answer?.action) return false;
    this.lines.clear();
    if (answer.data !== 'button1') return true;
    await this.editor.lines.remove(...left);
    return (
      this.editor.live.length > 0 || this.failures.refusal(title, text('front_common.lbl_itemismandatory'))
    );
  }
}
