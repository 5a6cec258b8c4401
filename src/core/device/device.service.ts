import { inject, Injectable } from '@angular/core';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DeviceInfo } from '../../platform/device-info.ts';
import { ApiService } from '../api/api.service.ts';
import { isAccepted, messageOf, Refusal } from '../api/refusal.ts';
import { tunnel, type TunnelBody } from '../api/request-body.ts';
import { isSuccess, type ServerReply } from '../api/server-reply.ts';
import { Common } from '../common.ts';
import { EventBus } from '../event-bus.ts';
import { BusyScreen, UserMessages } from '../ports.ts';
import type { DeviceRecord } from '../records/session-records.ts';
import { StorageService } from '../records/storage.service.ts';
import { sameId } from '../records/values.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';
import { describeDesktop, describePhone, describeWeb, type DeviceDescription } from './device-description.ts';
import { InstallationService } from './installation.service.ts';

/** "syncSeq": the order counter has to be reported first. */
export type RegistrationOutcome = 'registered' | 'unregistered' | 'syncSeq' | 'error';

export const REGISTRATION_ERROR = '[ZQ-005] Error while registering your device.';

const COMPARED_FIELDS = [
  'appdeviceunkid',
  'isactive',
  'device_prefix',
  'app_order_prefix',
  'useoutletprefix',
  'appversion',
  'cloudserver_terminalunkid',
  'print_via_cloudserver',
] as const;

/** Registers this phone or desktop with the back office and reports its order counter. */
@Injectable({ providedIn: 'root' })
export class DeviceService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(UserMessages);
  private readonly loader = inject(BusyScreen);
  private readonly deviceInfo = inject(DeviceInfo);
  private readonly installationService = inject(InstallationService);
  private readonly common = new Common();

  async getDeviceInfo(): Promise<DeviceDescription> {
    if (AppPlatform.isDesktop) {
      const system = await this.installationService.systemInfo();
      this.storage.add('app-version', system.appversion);
      this.eventListener.publish('app:electron-appversion');
      this.storage.add('platform', system.os);
      return describeDesktop(system);
    }
    const version = (this.storage.read('app-version') ?? '').replace(/^v/, '');
    const device = AppPlatform.isWeb
      ? describeWeb(version)
      : describePhone(await this.deviceInfo.phone(), version);
    this.storage.add('device_uuid', device.uuid);
    return device;
  }

  getConfig(): DeviceRecord | undefined {
    return this.storage.read('appSetting');
  }

  /**
   * Never rejects. With a `mode` the caller always gets an outcome and acts on it: true has a pending
   * counter reported first, false leaves that to the caller. Without one, the service itself tells the
   * user or blocks the device, and there may be no outcome. There is none on the web.
   */
  async registerDevice(src: string, mode?: boolean): Promise<RegistrationOutcome | undefined> {
    if (AppPlatform.isWeb) return undefined;
    try {
      if (this.counterIsPending) {
        if (mode === false) return 'syncSeq';
        if (mode === undefined) {
          this.catchUp(src).catch((error: unknown) => console.warn('The counter was not reported', error));
          return undefined;
        }
        if (!isAccepted(await this.reportCounter())) return 'error';
      }
      const outcome = await this.register(src);
      return mode === undefined ? this.actOn(outcome) : outcome;
    } catch (error) {
      console.warn('The device was not registered', error);
      return 'error';
    }
  }

  /** True when a fresh registration says nothing new. */
  varifyDevice(record: DeviceRecord): boolean {
    const stored = this.getConfig();
    if (!stored) return false;
    const same = COMPARED_FIELDS.every(
      (field) => String(stored[field] ?? '') === String(record[field] ?? ''),
    );
    return same && (record.last_update ?? '') <= (stored.last_update ?? '');
  }

  /** Reports the last order number used. A refusal resolves too; the report then stays pending. */
  async syncOrderSequence(): Promise<ServerReply> {
    const reply = await this.reportCounter();
    if (isAccepted(reply)) void this.registerDevice('app_sync');
    return reply;
  }

  /** The empty id removes the registration. Rejects with the reply when it is refused. */
  async registerDeviceForPushNotification(id: string): Promise<Pick<ServerReply, 'status'>> {
    if (id && id === this.getConfig()?.push_reg_id) return { status: 'success' };
    const reply = await this.API.doPost(this.aboutDevice('registerdeviceforpush', { registration_id: id }));
    if (!isSuccess(reply)) throw new Refusal(messageOf(reply), reply);
    const stored = this.getConfig();
    if (stored) this.storage.add('appSetting', { ...stored, push_reg_id: id });
    return reply;
  }

  async logoutFromDevice(): Promise<true> {
    await this.API.doPost(this.aboutDevice('logout'));
    return true;
  }

  private get counterIsPending(): boolean {
    return Boolean(Number(this.storage.read('orderNumberUpdated')));
  }

  private get nextCounter(): number {
    return Number(this.getConfig()?.next_counter);
  }

  /** A back office that no longer knows the device refuses its report; the registration then tells. */
  private async catchUp(src: string): Promise<void> {
    if (!isAccepted(await this.syncOrderSequence())) await this.register(src);
  }

  private async register(src: string): Promise<RegistrationOutcome> {
    if (!this.counterIsPending) this.storage.add('orderNumberUpdated', 0);
    const counterBefore = this.nextCounter;
    const { outletunkid, terminalunkid } = this.storage.read('selectedTerminal') ?? {};
    const device = await this.getDeviceInfo();
    device.uuid ||= [
      this.storage.read('userSetting')?.userunkid,
      this.storage.read('companySetting')?.companyid,
      outletunkid,
    ].join('');

    const { model: devicename, uuid, appversion } = device;
    const request = { outletunkid, terminalunkid, devicename, uuid, appversion, src };
    const reply = await this.API.doPost<DeviceRecord>(
      tunnel(this.path('getdeviceinfo'), { ...request, device_info: JSON.stringify(device) }),
    );
    if (!isAccepted(reply)) return 'error';

    this.adopt(reply.data, this.nextCounter > counterBefore);
    return String(this.getConfig()?.isactive) === '0' ? 'unregistered' : 'registered';
  }

  /** The reply can't know of numbers unreported or taken on its way, and they must not be given out twice. */
  private adopt(record: DeviceRecord, numberedMeanwhile: boolean): void {
    const isKnown =
      Number(record.is_new) !== 1 && sameId(record.appdeviceunkid, this.getConfig()?.appdeviceunkid);
    if (isKnown && this.varifyDevice(record)) return;
    if (!isKnown) this.storage.add('orderNumberUpdated', 0);
    const unreported = isKnown && (numberedMeanwhile || this.counterIsPending);
    const keepCounter = unreported && this.nextCounter > Number(record.next_counter);
    this.storage.add('appSetting', keepCounter ? { ...record, next_counter: this.nextCounter } : record);
  }

  private actOn(outcome: RegistrationOutcome): RegistrationOutcome | undefined {
    if (outcome === 'registered') return outcome;
    if (outcome === 'unregistered') {
      this.loader.closeLoader();
      this.storage.add('block', true);
      this.eventListener.publish('user:loggedout');
    } else if (!AppUpdateInfo.hasForceUpdate()) {
      void this.zqAlert.showAlertMessage('Error', REGISTRATION_ERROR);
    }
    return undefined;
  }

  private async reportCounter(): Promise<ServerReply> {
    const reported = this.nextCounter;
    const companyunkid = this.storage.read('companySetting')?.companyid;
    const reply = await this.API.doSyncPost(
      this.aboutDevice('updatecounter', { companyunkid, next_counter: reported - 1 }),
    );
    const numberedMeanwhile = this.nextCounter > reported;
    if (isAccepted(reply) && !numberedMeanwhile) this.storage.add('orderNumberUpdated', 0);
    return reply;
  }

  private aboutDevice(action: string, fields?: object): TunnelBody {
    return tunnel(this.path(action), { appdeviceunkid: this.getConfig()?.appdeviceunkid, ...fields });
  }

  private path(action: string): string {
    return `${this.common.isPeripheralMode() ? 'terminalapp' : 'appdevice'}/${action}`;
  }
}
