import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { memberOf } from '../../core/api/http.ts';
import { accepted, isAccepted, isUnanswered, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { Common } from '../../core/common.ts';
import { WorkingDateService } from '../../core/dates/working-date.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { TimeAgoPipe } from '../../core/pipes/age.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { SocketService } from '../sockets/socket.service.ts';
import type * as Day from './day-close-records.ts';
import { browserUsers, othersAmong, userCards } from './signed-in.rules.ts';

/** The time to read that it has worked: a logout closes all dialogs. */
const LOGOUT_AFTER_MS = 1000;
const BULK_LOGOUT_AFTER_MS = 700;

/** "refused" means that the lists are out of date: the back office knows of more than they show. */
export type CloseOutcome = 'closed' | 'refused' | 'unknown';

interface Close {
  ids: Id[];
  nextDate?: string;
  /** The working dates from which it starts. */
  before: string[];
}

/** The back office's day close. Reads throw a refusal for the caller to tell; the closes tell their own outcome. */
@Injectable({ providedIn: 'root' })
export class DayCloseService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly socketService = inject(SocketService);
  private readonly workingDateService = inject(WorkingDateService);
  private readonly failures = new Failures('DAYCLOSE');
  private readonly bulkFailures = new Failures('BULKDAYCLOSE');
  private readonly common = new Common();
  private readonly closing = new SureSending<Close, boolean>(
    async ({ ids, nextDate }) => (await this.updateWorkingDate(ids, nextDate)) === 'success',
    (close) => this.hasMoved(close),
  );
  /** A close that may have been carried out, with the dates from before it. */
  private unanswered?: Close;

  async getOutletList(): Promise<Day.DayCloseOutletRow[]> {
    const request = tunnel('dayclose/getmultioutletdayclose', {
      digits: this.common.getCurDigitsAfterDecimal(),
      userid: this.common.getUserID(),
      sysdefined: Number(isOn(this.common.getUserSetting().sysdefined)),
    });
    const reply = await this.API.doPost<Record<string, Day.DayCloseOutletRow> | null>(request);
    return Object.values(accepted(reply, 'Success').data ?? {});
  }

  getOrderList(outletid: Id): Promise<Day.RunningOrders> {
    return this.readOrders('dayclose/getDayCloseData', outletid);
  }

  /** Orders that came up from a device after their day had been closed. */
  async getSyncOrderList(outletid: Id): Promise<Day.DayCloseOrderRow[]> {
    return (await this.readOrders('dayclose/getSyncOrderData', outletid)).orders;
  }

  async showDayCloseSummary(outletid: Id): Promise<Day.DayCloseSummary> {
    const request = { url: 'dayclose/getdayclosesummary', data: { outletid } };
    return accepted(await this.API.doGet<Day.DayCloseSummary>(request), 'Success').data;
  }

  /** Without a date the back office chooses each outlet's next one: a repeat could close another day. */
  async updateWorkingDate(ids: Id[], newauditdate?: string): Promise<'success' | 'alreadyupdated'> {
    const dates = { newauditdate, outletid: ids.join(), format: 'Y-m-d' };
    const request = tunnel('dayclose/updateSystemDate', dates);
    const reply = await this.internetService.whileReachable((signal) => this.API.doPost(request, signal));
    const status = String(memberOf(reply, 'status')).toLowerCase();
    if (status === 'success' || status === 'alreadyupdated') return status;
    throw new Refusal(messageOf(reply), reply);
  }

  async CountOutletOrder(outletid: Id): Promise<number> {
    const reply = await this.API.doPost<Numeric>(tunnel('dayclose/outletOrderCount', { outletid }));
    return Number(accepted(reply).data);
  }

  /** Sent once: a repeat could move the date back by another day. */
  async rollbackDayClose(outletid: Id, outletName: string): Promise<true> {
    const request = tunnel('dayclose/updateRollbackDayclose', { outletid, outletName });
    accepted(await this.internetService.whileReachable((signal) => this.API.doPost(request, signal)));
    return true;
  }

  /** The outlets at which somebody other than this terminal is signed in. */
  async getLoggedinUsers(ids: Id[]): Promise<Day.OutletSignedInUsers[]> {
    const outlets: Day.OutletSignedInUsers[] = [];
    // One after the other: the socket's answer doesn't name its outlet.
    for (const outletunkid of ids) {
      const users = othersAmong(await this.loggedinUsersData(outletunkid), this.device);
      if (users.length) outlets.push({ outletunkid, users });
    }
    return outlets;
  }

  /** Rejects when the back office doesn't say; the reason that it gives has been shown. */
  async fetchWorkingDate(): Promise<{ currentDate?: string }> {
    try {
      return await this.workingDateService.fetchWorkingDate();
    } catch (failure) {
      if (failure instanceof Refusal && failure.message) this.failures.report(failure);
      throw failure;
    }
  }

  /** Moves the date under the loader and says how that went. */
  async closeDay(ids: Id[], nextDate?: string, failures = this.failures): Promise<CloseOutcome> {
    if (!this.internetService.checkOnline()) return 'unknown';
    try {
      const moved = await this.loader.during(() => this.moveDate(ids, nextDate));
      if (moved)
        this.zqAlert.showSuccessMessage('Success', 'The day close process has been completed successfully');
      else failures.tell('Alert', 'The system is already up to date!');
      return moved ? 'closed' : 'refused';
    } catch (failure) {
      const unanswered = isUnanswered(failure);
      failures.report(failure, unanswered ? { fallback: text('dayclose.lbl_close_unanswered') } : {});
      return unanswered ? 'unknown' : 'refused';
    }
  }

  /** Logs out afterwards, whether or not this terminal's outlet is among them. */
  async bulkDayClose(ids: Id[]): Promise<CloseOutcome> {
    const outcome = await this.closeDay(ids, undefined, this.bulkFailures);
    if (outcome === 'closed') this.logOutSoon(BULK_LOGOUT_AFTER_MS);
    return outcome;
  }

  /** Only a login brings the new working date. */
  logOutSoon(ms = LOGOUT_AFTER_MS): void {
    setTimeout(() => this.eventListener.publish('user:loggedout'), ms);
  }

  prepareAlertMessage(users: Day.SignedInUser[] = []): string {
    return userCards(users, this.device, (time) => new TimeAgoPipe().transform(time));
  }

  /** False when somebody else has moved the date. */
  private async moveDate(ids: Id[], nextDate?: string): Promise<boolean> {
    const isSame = this.unanswered?.ids.join() === ids.join() && this.unanswered.nextDate === nextDate;
    const before = (isSame && this.unanswered?.before) || (await this.datesOf(ids));
    this.unanswered = { ids, nextDate, before };
    try {
      const moved = await this.closing.send(this.unanswered);
      this.unanswered = undefined;
      return moved;
    } catch (failure) {
      if (!isUnanswered(failure)) this.unanswered = undefined;
      throw failure;
    }
  }

  private async hasMoved({ ids, before }: Close): Promise<boolean> {
    return (await this.datesOf(ids)).every((date, index) => date > before[index]);
  }

  private async datesOf(ids: Id[]): Promise<string[]> {
    const outlets = await this.getOutletList();
    return ids.map((id) => outlets.find(({ outletunkid }) => sameId(outletunkid, id))?.workingdate ?? '');
  }

  private get device(): Id | undefined {
    return this.storage.read('appSetting')?.appdeviceunkid;
  }

  private async readOrders(url: string, outletid: Id): Promise<Day.RunningOrders> {
    const data = { digits: this.common.getCurDigitsAfterDecimal(), outletid };
    const reply = accepted(await this.API.doGet<unknown, Day.RunningOrders>({ url, data }), 'Success');
    return { ...reply, orders: reply.orders ?? [] };
  }

  private hasLoggedinUsers(outletunkid: Id) {
    const url = this.common.isPeripheralMode() ? 'terminalapp/loginuserslist' : 'appdevice/loginuserslist';
    return this.API.doPost<Day.SignedInUser[] | null>(tunnel(url, { outletunkid }));
  }

  /** The back office knows the devices, the socket the browsers. Any reply but 200 may just mean "nobody". */
  private async loggedinUsersData(outletunkid: Id): Promise<Day.SignedInUser[]> {
    const reply = await this.hasLoggedinUsers(outletunkid);
    if (!isAccepted(reply, 200)) return [];
    const inBrowsers = await this.socketService.getOutletUsers(outletunkid);
    const isOwn = !this.device && sameId(outletunkid, this.common.getOutletID());
    const me = isOwn ? this.common.getUserID() : null;
    return [...browserUsers(inBrowsers, me), ...(reply.data ?? [])];
  }
}
