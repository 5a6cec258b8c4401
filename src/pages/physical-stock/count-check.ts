import { inject } from '@angular/core';
import { text, type TextKey } from '../../core/texts/text.ts';
import type { Change } from '../../services/inventory/engine/late-papers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { latestDay, workingDay } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { changeList, inUnit, isSecond, shortList } from '../shared/inventory/count-questions.ts';
import { voucherRows, writtenOn } from '../shared/inventory/document-lists.ts';
import { COUNT } from '../shared/inventory/voucher-kinds.ts';
import { bringUpToDate, readNews, type CountKeeper, type CountReader } from './outdated-count.ts';
import type { Clash, Count } from './physical-stock.rules.ts';

/** Before a count is processed, by somebody who needn't have counted. Made where `inject` works. */
export class CountCheck implements CountKeeper {
  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly list = voucherRows(COUNT);
  private readonly reader: CountReader = {
    list: (day, showvoid) => this.list({ ...writtenOn(day), showvoid }),
    record: (id) => this.invApi.getVoucherRecord(id),
    stock: (time, ids) => this.invApi.getStockAt(time, ids),
  };

  /** Whether to go on, with the differences as they are by now. */
  async pass(count: Count): Promise<boolean> {
    const clock = { now: new Date(), workingDay: workingDay(), latestDay: latestDay() };
    const news = await this.loader.during(() => readNews(count, this.reader, clock));
    return bringUpToDate(news, this);
  }

  isRight(clashes: Clash[], areNewer: boolean): Promise<boolean | undefined> {
    const list = clashes.map(({ line, other, header }) => {
      const [own, others] = [line, other].map((one) => inUnit(numberOf(one.physicalstock), one));
      return `${line.name}: ${others} (${header.voucher_no}), ${text('physicalstock.lbl_here')} ${own}`;
    });
    const heading = text(areNewer ? 'physicalstock.lbl_counted_newer' : 'physicalstock.lbl_counted_twice');
    const message = heading + shortList(list) + text('physicalstock.lbl_parts_counted');
    const counts: [TextKey, TextKey] = ['physicalstock.lbl_other_count', 'physicalstock.lbl_this_count'];
    return isSecond(this.zqAlert, 'physicalstock.lbl_which_count', message, counts);
  }

  async acceptsCorrection(changes: Change[]): Promise<boolean> {
    const heading = text('physicalstock.lbl_corrected') + changeList(changes);
    const question = heading + text('physicalstock.lbl_process_corrected');
    return !!(await unlessDismissed(this.zqAlert.confirm(question)));
  }

  wasBefore(changes: Change[], isMade: boolean): Promise<boolean | undefined> {
    const heading = text(isMade ? 'physicalstock.lbl_made_good' : 'physicalstock.lbl_booked_since');
    const message = heading + changeList(changes) + text('physicalstock.lbl_both_moved');
    const answers: [TextKey, TextKey] = ['physicalstock.lbl_only_papers', 'physicalstock.lbl_goods_moved'];
    return isSecond(this.zqAlert, 'physicalstock.lbl_have_goods_moved', message, answers);
  }
}
