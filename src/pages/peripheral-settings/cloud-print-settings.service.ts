/*
 * Decides whether this terminal prints through another one, and links outlets to the terminal that
 * prints for them. The number of outlets linked to this terminal is the shared state: it is
 * fetched on creation and on notices, dropped when a link changes, and replaced by a look at the
 * stored outlets while unknown. Both changing actions check the privilege first, then send the
 * change to the back office, and write it locally and announce it only once that has succeeded.
 */
import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { printsViaCloud } from '../../core/device/prints-via-cloud.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import type { OutletRow } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { PeripheralService } from '../../services/peripherals/peripheral.service.ts';
import { CloudPrintNotices } from '../../services/sockets/cloud-print-notices.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

/** Which terminal prints for which outlet, and whether this one prints through another. One for each settings page. */
@Injectable()
export class CloudPrintSettings {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly peripheralService = inject(PeripheralService);
  private readonly notices = inject(CloudPrintNotices);
  private readonly failures = new Failures('PERIPHERAL');
  private readonly common = new Common();

  /** For how many outlets this terminal prints: by the stored outlets, until the back office has answered. */
  private linkedCount?: number;

  constructor() {
    // Nobody asked for this count, so a failure is logged and not shown.
    const recount = () => void this.countLinks().catch(this.failures.log);
    recount();
    // The same event carries a number when this class publishes it below. Only a text recounts, so
    // its own announcement causes no request.
    this.eventListener.subscribe(
      'cloudprint:update-cloudprint-name',
      (notice) => typeof notice === 'string' && recount(),
      inject(DestroyRef),
    );
  }

  /**
   * False where cloud printing is off. Otherwise true on the web, and elsewhere only when this
   * terminal prints for no outlet. A count of 0 is an answer and is used; only an undefined one
   * falls back on the stored outlets.
   */
  get printViaCloudServer(): boolean {
    if (!printsViaCloud(this.storage)) return false;
    const serves = ({ cloudserver_terminalunkid }: OutletRow) =>
      sameId(cloudserver_terminalunkid, this.here.terminalunkid);
    return AppPlatform.isWeb || !(this.linkedCount ?? this.storage.read('APP_outlet')?.some(serves));
  }

  /**
   * Outlets of type STORE are left out, and with the per-outlet switch on, so are those without
   * their own flag.
   */
  get outletList(): OutletRow[] {
    const perOutlet = isOn(this.storage.read('outletWisePeripheralEnable'));
    return (this.storage.read('APP_outlet') ?? []).filter(
      (outlet) => outlet.outlettype !== 'STORE' && (!perOutlet || isOn(outlet.outlet_peripheral_enable)),
    );
  }

  async cloudPrintStatusChanges(printViaCloudServer: boolean): Promise<void> {
    if (!this.mayChange()) return;
    await this.failures.attempt(async () => {
      // Switching off has no obstacles, so it skips these requests.
      const obstacle = printViaCloudServer && (await this.obstacle());
      if (obstacle) return this.warn(obstacle);
      // Comes before the local steps: if it throws, the stored setting stays as it was and nothing
      // is announced.
      await this.peripheralService.editDeviceOutletcloudPrint({ ...this.here, printViaCloudServer });
      const wish = printViaCloudServer ? 1 : 0;
      const device = this.storage.read('appSetting');
      // Stores a changed copy. Without a stored setting none is created, but the event still goes
      // out.
      if (device) this.storage.add('appSetting', { ...device, print_via_cloudserver: wish });
      this.eventListener.publish('cloudprint:update-cloudprint-name', wish);
    });
  }

  /**
   * Configuring links the outlet to this terminal; cancelling sends an empty terminal id. A
   * dismissed question changes nothing.
   */
  async outletCloudPrintConfigure(outlet: OutletRow, action: 'configure' | 'cancel'): Promise<void> {
    if (!this.mayChange()) return;
    const links = action === 'configure';
    const verb = links ? 'enable' : 'disable';
    // The message is markup, so the outlet's name is escaped to show as plain text.
    const message = `Do you want to <strong> ${verb}</strong> cloud print for outlet <strong>${escapeHtml(outlet.outlet_name)}</strong> ? Yes|Cancel`;
    if (!(await unlessDismissed(this.zqAlert.confirm(message, verb)))) return;

    const link = { outletunkid: outlet.outletunkid, terminalunkid: links ? this.here.terminalunkid : '' };
    await this.failures.attempt(async () => {
      await this.peripheralService.linkOutletCloudPrint(link);
      // The known count no longer holds, so the stored outlets decide until the next count.
      this.linkedCount = undefined;
      this.notices.storeLink(link, links ? (this.common.getFromTerminalConfig('terminal_name') ?? '') : '');
      // Without waiting for the socket's echo, which a lost line would swallow.
      this.notices.linkChanged(link);
    });
  }

  /**
   * Read at each use; a terminal id that isn't configured becomes an empty text.
   */
  private get here(): { outletunkid: string; terminalunkid: string } {
    return {
      outletunkid: this.common.getOutletID(),
      terminalunkid: this.common.getFromTerminalConfig('terminalunkid') ?? '',
    };
  }

  private async countLinks(): Promise<number> {
    const { terminalunkid } = this.here;
    // Cleared before the request, so that an outdated number isn't used while it runs or after it
    // fails.
    this.linkedCount = undefined;
    return (this.linkedCount = await this.peripheralService.getLinkedOutletCloudPrintCount({
      terminalunkid,
    }));
  }

  /** Why this terminal can't print through another. */
  private async obstacle(): Promise<TextKey | undefined> {
    // A desktop that prints for at least one outlet can't hand its own prints on. Other platforms
    // skip the count.
    if (AppPlatform.isDesktop && (await this.countLinks()) > 0)
      return 'common.lbl_cloud_print_setting_warning';
    const { outletunkid } = this.here;
    const terminalunkid = (await this.peripheralService.checkOutletCloudPrintStatus({ outletunkid }))
      ?.cloudserver_terminalunkid;
    // No terminal is linked to this outlet, so nothing could take the prints.
    if (!terminalunkid) return 'common.lbl_cloud_print_warning';
    // The link may have been made while this terminal heard nothing.
    if (!sameId(terminalunkid, this.common.getFromTerminalConfig('cloudserver_terminalunkid')))
      this.notices.linkChanged({ outletunkid, terminalunkid });
    return undefined;
  }

  /**
   * Gives the warning itself, so callers just stop on false.
   */
  private mayChange(): boolean {
    const may = this.common.hasPrivilege(Privilege.cloudPrint);
    if (!may) this.warn('common.lbl_cloud_print_privilege_warning');
    return may;
  }

  private warn(warning: TextKey): void {
    this.failures.tell(text('front_common.lbl_warning'), text(warning));
  }
}
