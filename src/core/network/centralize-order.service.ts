/*
 * Keeps track of whether order numbers come from the back office or from the device, and asks the
 * user when a change of connection calls for a switch. Control enters through askConfirmation:
 * "init" reads the outlet's setting and the stored choice, and the other kinds rely on that having
 * run. Answers that change the mode go through setManageCentralizeOrder, which stores the choice
 * and the end of the snooze before it sets the mode. A new question withdraws the one before, and
 * so do a logout and a connection change that makes it pointless.
 */
import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Common } from '../common.ts';
import { readDate } from '../dates/date-forms.ts';
import { DateTimeUtil } from '../dates/date-time-util.ts';
import { EventBus } from '../event-bus.ts';
import { type ConnectionQuestion, UserMessages } from '../ports.ts';
import { StorageService } from '../records/storage.service.ts';
import { text } from '../texts/text.ts';
import { offlineQuestion, onlineQuestion } from './numbering-questions.ts';

const CHOICE = 'manage-centralize-order';
const SNOOZE_END = 'centralize-order-snooze-time';
const TOAST_MS = 5000;

/** Lets the user switch between the back office's order numbers and the device's own. Injected as `centralizeOrder`. */
@Injectable({ providedIn: 'root' })
export class CentralizeOrderService {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(UserMessages);
  private readonly eventListener = inject(EventBus);

  /**
   * For an outlet with central numbers this follows the numbering mode; for one without them it
   * follows the connection.
   */
  private readonly indicator = new BehaviorSubject(true);
  private numbersCentrally = true;
  private outletHasCentralNumbers = false;
  private question?: AbortController;

  constructor() {
    this.eventListener.subscribe('user:sessionLogout', () => this.question?.abort());
  }

  askConfirmation(kind: 'init' | 'online' | 'offline' | 'auto'): void {
    // The captions come with the login, and before it nobody takes orders.
    if (AppPlatform.isWeb || (kind !== 'init' && !this.storage.read('langdata'))) return;
    if (kind === 'init') this.init();
    else if (!this.outletHasCentralNumbers) this.showConnection(kind);
    else if (kind === 'online') this.offerCentralNumbers();
    else if (kind === 'offline') this.offerLocalNumbers();
    else if (this.snoozeEnd) this.askOnlineUnlessSnoozed();
  }

  setManageCentralizeOrder(on: boolean, snoozeEnd = ''): void {
    this.storage.add(CHOICE, on ? '1' : '0');
    this.storage.add(SNOOZE_END, snoozeEnd);
    this.setMode(on);
  }

  isOnline(): boolean {
    return AppPlatform.isWeb || this.indicator.value;
  }

  onNetworkChange(): Observable<boolean> {
    return this.indicator.asObservable();
  }

  /**
   * Empty means that no snooze was set. Then "auto" asks nothing, as it only follows up a snooze.
   */
  private get snoozeEnd(): string {
    return this.storage.read(SNOOZE_END) ?? '';
  }

  private init(): void {
    this.outletHasCentralNumbers = String(this.storage.read('selectedTerminal')?.centralizedorderno) === '1';
    const chosen = (this.storage.read(CHOICE) ?? '1') === '1';
    if (!this.outletHasCentralNumbers) {
      // Green although the numbers are local, because this outlet has no central ones to miss. The
      // stored choice stays untouched.
      this.setMode(false, true);
    } else if (chosen) {
      // A login without internet stores "0" and goes local without a question; a later "online"
      // then offers central numbers again.
      this.setManageCentralizeOrder(Common.isInternetAccess());
    } else {
      this.setMode(false);
      if (Common.isInternetAccess()) this.askOnlineUnlessSnoozed();
    }
  }

  private setMode(central: boolean, green = central): void {
    this.numbersCentrally = central;
    Common.setTheme(green ? 'Green' : 'Grey');
    this.indicator.next(green);
  }

  private showConnection(kind: 'online' | 'offline' | 'auto'): void {
    if (kind !== 'auto') this.indicator.next(kind === 'online');
    if (kind === 'offline')
      this.zqAlert.showNotification(text('front_common.lbl_unable_to_connect_msg'), TOAST_MS);
  }

  private offerCentralNumbers(): void {
    // With central numbers still in use there is nothing to offer. A question about going offline
    // is closed, since the connection is back.
    if (this.numbersCentrally) this.question?.abort();
    else this.askOnlineUnlessSnoozed();
  }

  private offerLocalNumbers(): void {
    // An offer to go back online would now switch to numbers that can't be had.
    if (!this.numbersCentrally) this.question?.abort();
    else if (!this.snoozeEnd) void this.askOffline();
  }

  private askOnlineUnlessSnoozed(): void {
    // After a snooze of 15 minutes at 12:00, an event at 12:10 asks nothing and one at 12:16 asks
    // again.
    const snoozed = readDate(this.snoozeEnd).getTime() >= Date.now();
    if (!snoozed) void this.askOnline();
  }

  /** The answer's `action` is true for "try again". */
  private async askOffline(): Promise<void> {
    const answer = await this.ask(offlineQuestion());
    // A question that ends without an answer changes neither the mode nor the stored choice.
    if (!answer) return;
    if (!answer.action) return this.setManageCentralizeOrder(false);
    if (Common.isInternetAccess()) return;
    // Has the back office pinged at once; when it answers, the question is closed again.
    this.eventListener.publish('app:NetworkStatus', { action: 'networkConnected' });
    await this.askOffline();
  }

  /** The answer's `data` is the minutes to snooze, "0" to switch now. */
  private async askOnline(): Promise<void> {
    const answer = await this.ask(onlineQuestion());
    if (!answer?.action) return;
    // "15" puts the end 15 × 60,000 = 900,000 ms from now, while "0" becomes a falsy 0 and
    // switches at once.
    const minutes = Number(answer.data);
    if (!minutes) return this.setManageCentralizeOrder(true);
    this.setManageCentralizeOrder(
      false,
      DateTimeUtil.obj2strDateTime(new Date(Date.now() + minutes * 60_000)),
    );
  }

  private ask(question: ConnectionQuestion) {
    this.question?.abort();
    this.question = new AbortController();
    return this.zqAlert.askUntil(question, this.question.signal);
  }
}
