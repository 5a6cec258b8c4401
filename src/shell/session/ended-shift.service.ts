import { DestroyRef, inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { LogoutService } from './logout.service.ts';
import { UnsentWork } from './unsent-work.service.ts';

/**
 * Whoever works by shift takes no money outside one. However the terminal learns that the shift has ended, it logs
 * out: the next login goes on with a running shift, or starts a new one.
 */
@Injectable({ providedIn: 'root' })
export class EndedShift {
  private readonly shiftService = inject(ShiftManagementService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly unsentWork = inject(UnsentWork);
  private readonly logoutService = inject(LogoutService);
  private readonly log = new Failures('SHIFTMANAGEMENT').log;
  private readonly common = new Common();
  /** The user is ending the shift, or reading its summary. */
  private ending = false;
  private looking?: Promise<void>;

  constructor() {
    const destroyRef = inject(DestroyRef);
    const look = () => void this.look();
    // A manager may have ended it while this terminal heard nothing.
    this.eventListener.subscribe('socket:connected', look, destroyRef);
    this.eventListener.subscribe('shift:end-wanted', look, destroyRef);
    const network = this.internetService.onNetworkChange().subscribe(look);
    destroyRef.onDestroy(() => network.unsubscribe());
  }

  /** The user ends the shift in `work`. */
  async during(work: () => Promise<void>): Promise<void> {
    this.ending = true;
    try {
      await work();
    } finally {
      this.ending = false;
    }
    if (this.storage.read('ShiftClosed')) this.eventListener.publish('user:loggedout');
  }

  /** Asks whether the shift still runs, and leaves when it doesn't. */
  look(): Promise<void> {
    return (this.looking ??= this.lookOnce().finally(() => (this.looking = undefined)));
  }

  private async lookOnce(): Promise<void> {
    const isMeant = () =>
      !this.ending && this.storage.read('islogin') && isOn(this.common.getUserSetting().shiftEnable);
    if (!isMeant() || !this.internetService.online) return;
    // Before the synchronisation sends them, which has just heard of the line too.
    const late = await this.unsentWork.payments().catch(this.log);
    if (!(await this.isOver()) || !isMeant()) return;
    // Another tab has ended it, and shows the summary, which a logout would take away.
    const isShownElsewhere = this.storage.read('ShiftClosed');
    if (isShownElsewhere && !(await unlessDismissed(this.tell(late)))) return;
    this.storage.add('ShiftClosed', true);
    const leaving = this.logoutService.request();
    if (!isShownElsewhere) void this.tell(late);
    // It waits for messages to be read: whoever looks meanwhile would tell the same again.
    await leaving;
  }

  private tell(late: string[] = []): Promise<true> {
    const list = late.map(escapeHtml).join('<br>');
    const inNoShift = list && `<p>${text('shiftmanagement.lbl_in_no_shift')}<br><b>${list}</b></p>`;
    return this.zqAlert.showAlertMessage(
      text('shiftmanagement.lbl_endshift'),
      text('shiftmanagement.lbl_shift_over') + inNoShift,
    );
  }

  /** False also when nobody says. */
  private async isOver(): Promise<boolean> {
    const me = this.common.getUserID() ?? '';
    try {
      await this.shiftService.getShiftDetails(me);
      return false;
    } catch (failure) {
      this.log(failure);
      if (!(failure instanceof Refusal)) return false;
    }
    // The refusal may have had another reason.
    const running = await this.shiftService.getActiveShiftUsers().catch(this.log);
    return !!running && !running.some(({ userid }) => sameId(userid, me));
  }
}
