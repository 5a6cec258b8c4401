import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isNonZero } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { settings } from '../../platform/settings.ts';
import { SyncState } from '../../shell/header/sync-state.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';

/** What the support desk asks on the telephone: who works where, and which orders are still on the device. */
@Component({
  selector: 'app-info',
  imports: [IonButton, IconDirective, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './app-info.page.html',
  styleUrl: './app-info.page.css',
})
export class AppInfoPage extends Dialog<never> {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly syncService = inject(OrderSyncService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  protected readonly sync = inject(SyncState);

  private readonly userProfile = this.API.getUserProfile();
  protected readonly facts: [TextKey, string][] = [
    ['front_common.lbl_user_name', this.userProfile.username],
    ['front_common.lbl_company_code', this.userProfile.companyId],
    ['front_common.lbl_display_date', this.userProfile.displayDate],
    ['front_common.lbl_company_name', this.userProfile.companyName],
    ['front_common.lbl_terminal_name', this.userProfile.terminalName],
    ['outlet.lbl_outletname', this.userProfile.outletName],
    ['device.lbl_appversion', this.userProfile.appVersion || 'browser'],
  ];
  protected isSupportSessionActive =
    this.storage.read('SupportSessionActive')?.isSupportSessionActive ?? false;
  protected uuId = this.storage.read('SupportSessionActive')?.SupportSessionUUID ?? '';
  protected localOrderCount = 0;
  protected syncOrder: { orderNo: string; time: string }[] = [];

  constructor() {
    super();
    const read = () => void this.updateSyncOrderInfo().catch(this.log);
    read();
    inject(EventBus).subscribe('app:databaseOperation', read, inject(DestroyRef));
  }

  protected toggleSupport(): void {
    this.isSupportSessionActive = !this.isSupportSessionActive;
    this.uuId ||= Common.create_UUID();
    const { isSupportSessionActive, uuId } = this;
    this.storage.add('SupportSessionActive', { isSupportSessionActive, SupportSessionUUID: uuId });
    if (!isSupportSessionActive) return;
    this.notify(
      this.record() ? 'front_common.lbl_support_notification' : 'front_common.lbl_uuid_notification',
    );
  }

  protected async copytext(): Promise<void> {
    try {
      await navigator.clipboard.writeText(this.uuId);
      this.notify('front_common.lbl_copy_notification');
    } catch (error) {
      this.failed(error);
    }
  }

  protected async exportdata(): Promise<void> {
    try {
      const reply = await this.loader.during(async () => {
        const orders = JSON.stringify(await this.databaseService.getAllOrders());
        return this.API.getOrderDBData(orders, this.userProfile.outletName);
      });
      if (typeof reply === 'string' || reply.status === 'error') this.failed(reply);
      else this.notify('email.lbl_emailsentsuccess');
    } catch (error) {
      this.failed(error);
    }
  }

  private async updateSyncOrderInfo(): Promise<void> {
    const { order } = await this.syncService.getAllDateSyncOrderInfo();
    this.syncOrder = order.map(({ guestdata }) => ({
      orderNo: guestdata.display_order_no,
      time: DateTimeUtil.formatedDateTime(guestdata.time),
    }));
    const { running, settled, voided } = await this.databaseService.getOrderCount();
    this.localOrderCount = running + settled + voided;
  }

  /** False when the company doesn't allow it, or this installation has no recorder. */
  private record(): boolean {
    const { islogrocketon, appid = '' } = this.storage.read('SupportRecorderData') ?? {};
    if (!isNonZero(islogrocketon) || !settings.recordSupportSession) return false;
    const { companyId, outletName, username, appVersion } = this.userProfile;
    settings.recordSupportSession(appid, this.uuId, {
      name: `${companyId}-${outletName}-${username}`,
      code: companyId,
      user_name: username,
      outlet_name: outletName,
      appVersion,
    });
    return true;
  }

  private failed(error: unknown): void {
    this.log(error);
    this.notify('front_common.lbl_somethingwentwrong');
  }

  private notify(key: TextKey): void {
    this.zqAlert.showNotification(text(key));
  }

  private readonly log = (error: unknown) => this.databaseService.logIt('ERROR', error, 'APPINFO');
}
