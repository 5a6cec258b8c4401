import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { escapeHtml } from '../../ui/html.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { AFTER_HOURS, dayOf, type GatedOperation, isPastDayCloseHours } from './day-close.rules.ts';
import { Failures } from './failures.ts';

/** Keeps orders off a working day that should have been closed, or has been on another terminal. */
@Injectable({ providedIn: 'root' })
export class DayCloseGate {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = inject(Failures);
  private readonly common = new Common();
  private backDateWarning?: Promise<void>;

  /** Whether the operation may go on. */
  showDayCloseMessage(operation: GatedOperation = ''): boolean {
    if (operation === AFTER_HOURS && this.common.hasPrivilege(Privilege.orderAfterDayCloseHours)) return true;
    this.backDateWarning ??= this.warnIfBackDated().finally(() => (this.backDateWarning = undefined));
    if (!isPastDayCloseHours(this.common.getOutletConfig('general') ?? {}, operation)) return true;
    if (!operation) this.eventListener.publish('user:dayClose');
    return false;
  }

  /** True only when the back office says that the outlet has moved on to another working date. */
  async checkSystemDate(): Promise<boolean> {
    const general = this.common.getOutletConfig('general') ?? {};
    const workingDay = dayOf(general.workingdate);
    const datesOnWorkingDay = isOn(general.activatedayclose) && isOn(general.workingtrandate);
    if (!datesOnWorkingDay || workingDay === dateText(new Date()) || !this.internetService.online)
      return false;
    const reply = await this.API.doGet<unknown, { currentDate?: string }>({
      url: 'dayclose/getCurrentWorkingDate',
      data: { outletunkid: this.common.getOutletID() },
    }).catch(this.failures.log);
    return reply?.status === 'Success' && !!reply.currentDate && dayOf(reply.currentDate) !== workingDay;
  }

  private async warnIfBackDated(): Promise<void> {
    if (!(await this.checkSystemDate()) || !this.storage.read('islogin')) return;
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
