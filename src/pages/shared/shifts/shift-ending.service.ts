import { inject, Injectable } from '@angular/core';
import { isUnanswered } from '../../../core/api/refusal.ts';
import { SureSending } from '../../../core/api/sure-sending.ts';
import { Common } from '../../../core/common.ts';
import { DateFormatService } from '../../../core/dates/date-format.service.ts';
import { later } from '../../../core/later.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { type Id, type Numeric, sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { ShiftManagementService } from '../../../services/shifts/shift-management.service.ts';
import type {
  RunningShiftRecord,
  ShiftEndRequest,
  ShiftHead,
  ShiftSummaryRecord,
} from '../../../services/shifts/shift-records.ts';
import { SocketService } from '../../../services/sockets/socket.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { CloseShiftComponent } from '../../shift-close/close-shift.component.ts';
import { ShiftSummaryComponent } from '../../shift-summary/shift-summary.component.ts';

const NOTICE_MS = 5000;
export const NOT_CLOSED = { title: 'Error', fallback: 'There is some error while closing shift.' };

/** The end of one shift, be it one's own or another user's: the count, the request, the drawer, the summary. */
@Injectable({ providedIn: 'root' })
export class ShiftEnding {
  private readonly shiftService = inject(ShiftManagementService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly storage = inject(StorageService);
  private readonly socketService = inject(SocketService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly printService = later(
    async () => (await import('../../../print/print.service.ts')).PrintService,
  );
  private readonly failures = new Failures('CLOSESHIFT');
  private readonly common = new Common();

  /** The user's own shift. `ShiftClosed` stays stored unless the shift is known to run on. */
  async closeOwn(shift: RunningShiftRecord): Promise<ShiftSummaryRecord | undefined> {
    const summary = await this.close(shift, shift.expectedamt, (request) => this.finishOwn(request));
    // Without an answer it may have been closed all the same.
    if (!summary && this.storage.read('ShiftClosed') && (await this.isRunning(shift.shiftunkid)))
      this.storage.remove('ShiftClosed');
    // The user may be signed in on other terminals, too, which must take no more cash.
    if (summary) this.socketService.notifyForShiftEnd(this.common.getUserID() ?? '');
    return summary;
  }

  /** Nothing while the shift runs on: the user has cancelled, or been told why. */
  async close(
    shift: ShiftHead & { printcount?: Numeric },
    expectedamt: Numeric,
    finish = (request: ShiftEndRequest) => this.shiftService.FinishShift(request),
  ): Promise<ShiftSummaryRecord | undefined> {
    if (!this.internetService.checkOnline()) return undefined;
    const { shiftunkid } = shift;
    const shiftdata = await this.failures.attempt(
      () => this.shiftService.getEndShiftDetails(shiftunkid),
      NOT_CLOSED,
    );
    if (!shiftdata?.length) return undefined;

    const send = this.sending(
      () => [shiftunkid],
      finish,
      (sent) => summaryOf(shift, sent),
    );
    let summary: ShiftSummaryRecord | undefined;
    const store = async (request: ShiftEndRequest) =>
      !!(summary = await this.failures.attempt(() => send(request), NOT_CLOSED));
    const data = { shiftdata, expectedamt, shiftunkid };
    await unlessDismissed(this.modalCtrl.openFittedModal(CloseShiftComponent, { data, store }));
    if (summary) this.openCashDrawer();
    return summary;
  }

  /** Ends shifts, by several attempts. One without an answer may have ended them, with the count of that time. */
  sending<Request, Done>(
    ids: () => Id[],
    finish: (request: Request) => Promise<Done>,
    doneBy: (request: Request) => Done,
  ): (request: Request) => Promise<Done> {
    let counted: Request;
    const sending = new SureSending<Request, Done>(
      (request) => finish((counted = request)),
      async () => (await this.areClosed(ids())) && doneBy(counted),
    );
    return async (request) => {
      const done = await sending.send(request);
      if (counted !== request)
        this.zqAlert.showNotification(text('shiftmanagement.lbl_first_count'), NOTICE_MS);
      return done;
    };
  }

  /** A reload on the way must not lead back to a till without a shift. */
  private async finishOwn(request: ShiftEndRequest): Promise<ShiftSummaryRecord> {
    this.storage.add('ShiftClosed', true);
    await this.storage.flush();
    try {
      return await this.shiftService.FinishShift(request);
    } catch (failure) {
      if (!isUnanswered(failure)) this.storage.remove('ShiftClosed');
      throw failure;
    }
  }

  private async isRunning(id: Id): Promise<boolean> {
    const running = await this.shiftService.getActiveShiftUsers().catch(this.failures.log);
    return !!running?.some(({ shiftid }) => sameId(shiftid, id));
  }

  /** False also when nobody says. The back office refuses a second end. */
  private async areClosed(ids: Id[]): Promise<boolean> {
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
