import { inject, Injectable } from '@angular/core';
import { accepted, isAccepted } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { WorkingDateService } from '../../core/dates/working-date.service.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, type Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { AFTER_HOURS, dayOf, type GatedOperation, isPastDayCloseHours } from './day-close.rules.ts';
import { Failures } from '../../ui/failures.ts';

/** Keeps orders off a working day that should have been closed, or has been on another terminal. */
@Injectable({ providedIn: 'root' })
export class DayCloseGate {
  private readonly workingDateService = inject(WorkingDateService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly managerGate = inject(ManagerGate);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  private backDateWarning?: Promise<void>;
  private remindedOf?: string;

  /** For an order that begins: after the day's hours all but deliveries need a manager; without one it rejects false. */
  async admit(orderType: Numeric): Promise<void> {
    if (this.showDayCloseMessage(AFTER_HOURS) || Number(orderType) === OrderTypeCode.Delivery) return;
    const lineLost = new AbortController();
    const stop = this.eventListener.subscribe(
      'app:InternetStatus',
      ({ data }) => data === 'offline' && lineLost.abort(),
    );
    try {
      await this.managerGate.managerConfirmation(AFTER_HOURS, '', lineLost.signal);
    } catch (failure) {
      if (failure || !lineLost.signal.aborted) throw failure ?? false;
    } finally {
      stop();
    }
  }

  /** Whether the operation may go on. */
  showDayCloseMessage(operation: GatedOperation = ''): boolean {
    // Without a connection no manager could allow it, nor could the day be closed.
    if (operation === AFTER_HOURS && !Common.isInternetAccess()) return true;
    if (operation === AFTER_HOURS && this.common.hasPrivilege(Privilege.orderAfterDayCloseHours)) {
      // Nobody stops these users, and they may stay signed in for days.
      if (this.remindedOf !== this.workingDay && this.isPast('')) this.remind();
      return true;
    }
    this.warnIfBackDated(() => this.checkSystemDate());
    if (!this.isPast(operation)) return true;
    if (!operation) this.remind();
    return false;
  }

  /** True only when the back office says that the outlet has moved on to another working date. */
  async checkSystemDate(): Promise<boolean> {
    return this.workingDay !== dateText(new Date()) && this.hasMovedOn();
  }

  /** Whether its day has been closed, perhaps since this login. The back office changes no paid order of such a day. */
  async hasClosedDayOf({ guestdata }: OrderRecord): Promise<boolean> {
    const { activatedayclose, workingtrandate } = this.common.getOutletConfig('general') ?? {};
    const day = dayOf(guestdata.time);
    // After an early close, orders may still bear the calendar's date.
    if (!isOn(activatedayclose) || (!isOn(workingtrandate) && day >= dateText(new Date()))) return false;
    return day < dayOf((await this.workingDateService.askOffice()).currentDate);
  }

  /**
   * For the answer to a save. A day that another terminal has closed early looks right here until the
   * back office refuses an order, and then the user must know that only a new login helps.
   */
  accepted<R>(reply: R): NonNullable<R> {
    if (!isAccepted(reply)) this.refused();
    return accepted(reply);
  }

  refused(): void {
    this.warnIfBackDated(() => this.hasMovedOn());
  }

  private get workingDay(): string {
    return dayOf(this.common.getOutletConfig('general')?.workingdate);
  }

  private isPast(operation: GatedOperation): boolean {
    return isPastDayCloseHours(this.common.getOutletConfig('general') ?? {}, operation);
  }

  private remind(): void {
    this.remindedOf = this.workingDay;
    this.eventListener.publish('user:dayClose');
  }

  private async hasMovedOn(): Promise<boolean> {
    const { workingDay } = this;
    if (!this.workingDateService.isInForce || !workingDay) return false;
    const reply = await this.workingDateService.fetchWorkingDate().catch(this.failures.log);
    return !!reply?.currentDate && dayOf(reply.currentDate) !== workingDay;
  }

  /** Never twice at a time. */
  private warnIfBackDated(check: () => Promise<boolean>): void {
    this.backDateWarning ??= this.warn(check).finally(() => (this.backDateWarning = undefined));
  }

  private async warn(check: () => Promise<boolean>): Promise<void> {
    if (!(await check()) || !this.storage.read('islogin')) return;
    const alert = {
      title: text('common.lbl_dayclose'),
      message: `<b>${escapeHtml(this.common.getUserSetting().name)}</b> ${text('common.lbl_systemon_backdate')}`,
      primaryButton: text('shiftmanagement.lbl_logout'),
      isAlert: true,
    };
    if (!(await unlessDismissed(this.zqAlert.askConfirmation(alert, true)))) return;
    this.modalCtrl.dismissAllOpenModel();
    this.eventListener.publish('user:loggedout');
  }
}
