import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { memberOf } from '../../core/api/http.ts';
import { accepted, isAccepted, isUnanswered, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { WorkingDateService } from '../../core/dates/working-date.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { TimeAgoPipe } from '../../core/pipes/age.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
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

/** With the working date that the user has seen, and wants to close. */
type SeenOutlet = Pick<Day.DayCloseOutletRow, 'outletunkid' | 'outlet_name' | 'workingdate'>;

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

  /** Moves the dates under the loader and says how that went. */
  async closeDay(seen: SeenOutlet[], nextDate?: string, failures = this.failures): Promise<CloseOutcome> {
    if (!this.internetService.checkOnline()) return 'unknown';
    try {
      const { isClosed, left } = await this.loader.during(() => this.moveDates(seen, nextDate));
      const names = left.map(({ outlet_name }) => outlet_name).join(', ');
      if (names) failures.tell('Alert', `${text('dayclose.lbl_not_moved')} ${names}`);
      else if (isClosed)
        this.zqAlert.showSuccessMessage('Success', 'The day close process has been completed successfully');
      else failures.tell('Alert', 'The system is already up to date!');
      return isClosed && !names ? 'closed' : 'refused';
    } catch (failure) {
      const unanswered = isUnanswered(failure);
      failures.report(failure, unanswered ? { fallback: text('dayclose.lbl_close_unanswered') } : {});
      return unanswered ? 'unknown' : 'refused';
    }
  }

  /** Logs out afterwards, whether or not this terminal's outlet is among them. */
  async bulkDayClose(seen: SeenOutlet[]): Promise<CloseOutcome> {
    const outcome = await this.closeDay(seen, undefined, this.bulkFailures);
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

  /**
   * Only from the dates that the user has seen: somebody else, or an attempt without an answer, may have closed the day.
   * Whatever the answer, the dates themselves say which outlets are `left`.
   */
  private async moveDates(
    seen: SeenOutlet[],
    nextDate?: string,
  ): Promise<{ isClosed: boolean; left: SeenOutlet[] }> {
    const due = await this.unmoved(seen);
    if (!due.length) return { isClosed: false, left: [] };
    const ids = due.map(({ outletunkid }) => outletunkid);
    try {
      const answer = await this.updateWorkingDate(ids, nextDate);
      const left = await this.unmoved(due).catch(this.failures.log);
      return { isClosed: answer === 'success', left: left ?? [] };
    } catch (failure) {
      const left = isUnanswered(failure) ? await this.unmoved(due).catch(this.failures.log) : due;
      if (!left || left.length === due.length) throw failure;
      return { isClosed: true, left };
    }
  }

  private async unmoved(seen: SeenOutlet[]): Promise<SeenOutlet[]> {
    const outlets = await this.getOutletList();
    const isMoved = ({ outletunkid, workingdate }: SeenOutlet) =>
      outlets.some(
        (now) => sameId(now.outletunkid, outletunkid) && dayOf(now.workingdate) > dayOf(workingdate),
      );
    return seen.filter((outlet) => !isMoved(outlet));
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
