import { inject, Injectable } from '@angular/core';
import { SureSending } from '../../../core/api/sure-sending.ts';
import { DateFormatService } from '../../../core/dates/date-format.service.ts';
import { later } from '../../../core/later.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { type Id, type Numeric, sameId } from '../../../core/records/values.ts';
import { ShiftManagementService } from '../../../services/shifts/shift-management.service.ts';
import type {
  ShiftEndRequest,
  ShiftHead,
  ShiftSummaryRecord,
} from '../../../services/shifts/shift-records.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { CloseShiftComponent } from '../../shift-close/close-shift.component.ts';
import { ShiftSummaryComponent } from '../../shift-summary/shift-summary.component.ts';

export const NOT_CLOSED = { title: 'Error', fallback: 'There is some error while closing shift.' };

/** The end of one shift, be it one's own or another user's: the count, the request, the drawer, the summary. */
@Injectable({ providedIn: 'root' })
export class ShiftEnding {
  private readonly shiftService = inject(ShiftManagementService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly printService = later(
    async () => (await import('../../../print/print.service.ts')).PrintService,
  );
  private readonly failures = new Failures('CLOSESHIFT');

  /** Nothing while the shift runs on: the user has cancelled, or been told why. */
  async close(
    shift: ShiftHead & { printcount?: Numeric },
    expectedamt: Numeric,
  ): Promise<ShiftSummaryRecord | undefined> {
    if (!this.internetService.checkOnline()) return undefined;
    const { shiftunkid } = shift;
    const shiftdata = await this.failures.attempt(
      () => this.shiftService.getEndShiftDetails(shiftunkid),
      NOT_CLOSED,
    );
    if (!shiftdata?.length) return undefined;

    const sending = new SureSending<ShiftEndRequest, ShiftSummaryRecord>(
      (request) => this.shiftService.FinishShift(request),
      async (sent) => (await this.areClosed([shiftunkid])) && summaryOf(shift, sent),
    );
    let summary: ShiftSummaryRecord | undefined;
    const store = async (request: ShiftEndRequest) =>
      !!(summary = await this.failures.attempt(() => sending.send(request), NOT_CLOSED));
    const data = { shiftdata, expectedamt, shiftunkid };
    await unlessDismissed(this.modalCtrl.openFittedModal(CloseShiftComponent, { data, store }));
    if (summary) this.openCashDrawer();
    return summary;
  }

  /** For a close without an answer. False also when nobody says: a repeated close does no harm. */
  async areClosed(ids: Id[]): Promise<boolean> {
    const running = await this.shiftService.getActiveShiftUsers().catch(this.failures.log);
    return !!running && !ids.some((id) => running.some(({ shiftid }) => sameId(shiftid, id)));
  }

  async showSummary(data: ShiftSummaryRecord, isLogoutFlag: boolean): Promise<void> {
    await unlessDismissed(
      this.modalCtrl.openFittedModal(ShiftSummaryComponent, { data: { isLogoutFlag, data } }),
    );
  }

  openCashDrawer(): void {
    this.failures.onlyLog(async () => (await this.printService()).openCashDrawer());
  }
}

/** What the back office would have answered, as far as it is known here. */
function summaryOf(shift: ShiftHead & { printcount?: Numeric }, sent: ShiftEndRequest): ShiftSummaryRecord {
  const formatDate = new DateFormatService();
  return {
    ...shift,
    printcount: shift.printcount ?? 0,
    closedtime: `${formatDate.date(sent.closeddatetime)} ${formatDate.currTime(sent.closeddatetime)}`,
    exp_amt: sent.expectedBaseAmount,
    act_closing_bal: sent.actualBaseAmount,
  };
}
