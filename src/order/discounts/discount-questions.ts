import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { discountSummary } from './discount-summary.ts';
import {
  checkProcessDiscount,
  type DiscountableLine,
  type DiscountMode,
  openValueLimit,
  type ScannedLine,
} from './discount.rules.ts';

const REMARK_NOTICE_MS = 6000;

/** What the user is asked on the way to a discount. Each rejects without a value when it is cancelled. */
@Injectable({ providedIn: 'root' })
export class DiscountQuestions {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly common = new Common();

  /** A copy of the chosen discount, an open one with its typed `value`. `single`: the line, if it is only one. */
  async choose(
    offered: DiscountDefinition[],
    { title, single, initVal = 0 }: { title: string; single?: DiscountableLine; initVal?: number },
  ): Promise<DiscountDefinition> {
    const data = offered.map((discount) => ({
      id: discount.discountunkid,
      value: discount.discount_name,
      discount,
    }));
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title, data }));
    if (!picked) throw undefined;
    const { discount } = picked;
    if (!isOn(discount.opendiscount)) return { ...discount };

    const entered = await unlessDismissed(
      this.modalCtrl.openKeypadModal({
        title: text('discount.lbl7'),
        action: 'discount',
        min: 0,
        max: openValueLimit(discount, single),
        initVal,
        showDot: true,
      }),
    );
    if (!entered) throw undefined;
    return { ...discount, value: entered.value };
  }

  /** Asks only when some line can't simply take the discount. */
  async chooseMode(scanned: readonly ScannedLine[]): Promise<DiscountMode> {
    if (scanned.every((line) => line.isDiscountApplicable)) return 'ONAPPLICABLE';
    const changesAny = (mode: DiscountMode) => scanned.some((line) => checkProcessDiscount(line, mode));
    const answer = await unlessDismissed(
      this.zqAlert.askConfirmation({
        title: text('order.lbl_discount_summary'),
        message: discountSummary(scanned, !!this.common.getUserSetting().showitemname),
        primaryButton: changesAny('ONAPPLICABLE') ? 'Apply' : '',
        secondaryButton: changesAny('REMOVEALLANDAPPLY') ? 'Overwrite' : '',
      }),
    );
    if (!answer?.action) throw undefined;
    return answer.data === 'SECONDARY' ? 'REMOVEALLANDAPPLY' : 'ONAPPLICABLE';
  }

  /** Stays open, with what was typed, until the remark will do. Empty for a discount that needs none. */
  async askDiscountRemark(
    discount: Pick<DiscountDefinition, 'isremarkable'>,
    limit = Infinity,
  ): Promise<string> {
    if (!isOn(discount.isremarkable)) return '';
    const remark = await this.zqAlert.askText({
      title: text('discount.lbl_remark'),
      name: 'disRemark',
      placeholder: text('discount.lbl_discountremark'),
      button: 'Save',
      accepts: (typed) => this.acceptsRemark(typed, limit),
    });
    if (!remark) throw undefined;
    return remark;
  }

  private acceptsRemark(typed: string, limit: number): boolean {
    if (!typed)
      void this.zqAlert.showAlertMessage(text('discount.lbl_warning'), text('discount.lbl_mandatoryremark'));
    const fits = typed.length < limit;
    if (!fits)
      this.zqAlert.showNotification(`Remark must be less than ${limit} characters.`, REMARK_NOTICE_MS);
    return !!typed && fits;
  }
}
