import { ChangeDetectionStrategy, Component, inject, type OnInit, viewChildren } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DeviceService, REGISTRATION_ERROR } from '../../core/device/device.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import type { LoginReply } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { settings } from '../../platform/settings.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { LogoutService } from '../../shell/session/logout.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { InputRestrictionDirective } from '../../ui/directives/input-restriction.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import * as credentials from '../shared/entry/credentials.rules.ts';
import { EntryFieldComponent } from '../shared/entry/entry-field.component.ts';
import { EntryService } from '../shared/entry/entry.service.ts';
import { isAccepted } from '../shared/entry/login.rules.ts';
import { waitingOrders } from './lock-screen.rules.ts';

const NOT_AUTHORISED = 'Your device is not authorized yet, Please ask your manager to authorize it.';

/**
 * Covers the application while this device may not be used. It has no `data-escape` control, so neither
 * Escape nor a phone's back button closes it.
 */
@Component({
  selector: 'lock-screen',
  imports: [EntryFieldComponent, InputRestrictionDirective, IonButton, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './lock-screen.component.html',
})
export class LockScreenComponent extends Dialog<true> implements OnInit {
  /** The device has been offline for too long, rather than been deactivated. */
  lockOffline = false;

  protected readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly deviceService = inject(DeviceService);
  private readonly eventListener = inject(EventBus);
  private readonly entryService = inject(EntryService);
  private readonly logoutService = inject(LogoutService);
  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();
  private readonly fields = viewChildren(EntryFieldComponent);

  protected readonly rules = credentials;
  protected readonly storeLink = AppPlatform.STORE_LINK;
  protected readonly supportLink = settings.supportLink;
  protected form = { username: '', password: '' };
  protected waiting = waitingOrders([]);
  protected oldestOrder = '';
  protected lastSynced = '';

  ngOnInit(): void {
    if (!this.lockOffline) return;
    const lastSynced = this.storage.read('last-synced');
    if (lastSynced) this.lastSynced = this.display(new Date(Number(lastSynced)));
    this.fetchOfflineOrderList().catch((error: unknown) =>
      this.databaseService.logIt('ERROR', error, 'LOCKSCREEN'),
    );
  }

  protected async authenticateUser(): Promise<void> {
    if (!(await this.entryService.isOnline())) return this.zqAlert.showNoInternetMessage();
    const problem = credentials.firstProblem(this.form);
    if (problem) return this.zqAlert.showNotification(problem.message);
    const unlocker = await this.entryService.attempt(() => this.findUnlocker());
    if (!unlocker) return;
    this.close(true);
    this.eventListener.publish('app:block', { action: 'block', block: false });
    if (this.auth.checkForSession() && !sameId(unlocker.userunkid, this.common.getUserID()))
      await this.endOthersSession();
  }

  /** The logout sends the waiting orders up. */
  protected async syncOrder(): Promise<void> {
    if (!(await this.entryService.isOnline())) return this.zqAlert.showNoInternetMessage();
    this.close(true);
    this.eventListener.publish('user:loggedout');
  }

  /** Whoever frees the device doesn't go on with the rights of the user before him, also if the line fails now. */
  private async endOthersSession(): Promise<void> {
    await this.logoutService.request();
    if (this.auth.checkForSession()) await this.logoutService.abandon();
  }

  private async findUnlocker(): Promise<LoginReply | false> {
    const registration = await this.deviceService.registerDevice('lock_screen', true);
    if (registration === 'unregistered') return this.refuse('Device', NOT_AUTHORISED);
    if (registration !== 'registered') return this.refuse('Error', REGISTRATION_ERROR);
    const login = await this.auth.doLogin({ ...this.form, hotelcode: this.common.getCompanyunkid() });
    if (isAccepted(login)) return login;
    this.form = { username: '', password: '' };
    for (const field of this.fields()) field.touched = false;
    return this.refuse('Error', 'Invalid credentials, Try again');
  }

  private refuse(title: string, message: string): false {
    void this.zqAlert.showAlertMessage(title, message);
    return false;
  }

  private async fetchOfflineOrderList(): Promise<void> {
    this.waiting = waitingOrders(await this.databaseService.getOrderList());
    const { oldest } = this.waiting;
    if (oldest) this.oldestOrder = this.display(this.common.formatDate.MySQL2date(oldest));
  }

  private display(moment: Date): string {
    return `${this.common.formatDate.date(moment)} ${this.common.formatDate.currTime(moment)}`;
  }
}
