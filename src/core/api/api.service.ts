import { inject, Injectable } from '@angular/core';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AppEnvironment } from '../app-environment.ts';
import { Common } from '../common.ts';
import { DateTimeUtil } from '../dates/date-time-util.ts';
import { InstallationService } from '../device/installation.service.ts';
import { text } from '../texts/text.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';
import type { UpdateNotice } from '../update/update-notice.ts';
import { BackOfficeClient } from './back-office-client.ts';
import { offerFile, requestFile } from './downloads.ts';
import { send } from './http.ts';
import { inSession, isAccepted } from './refusal.ts';
import { queryText, tunnel, type TunnelBody } from './request-body.ts';
import {
  type Announcement,
  type ComboRow,
  isNoSession,
  type Reply,
  type ServerReply,
} from './server-reply.ts';

const UPDATE_CHECK = 'servicecontroller/checkupdate';
const UPDATE_CHECK_MS = 10_000;

const NO_PROFILE = {
  username: '',
  usernameInit: '',
  companyId: '',
  companyName: '',
  outletName: '',
  terminalName: '',
  displayDate: '',
  appVersion: '',
};
export type UserProfile = typeof NO_PROFILE;

export interface PlainRequest {
  method: string;
  url: string;
  headers?: Record<string, string>;
  params?: object | string;
}

/** One operation for each kind of call to the back office. Injected as `API`. */
@Injectable({ providedIn: 'root' })
export class ApiService extends BackOfficeClient {
  private readonly installationService = inject(InstallationService);

  /** Always the same record, so that a template may hold on to it. */
  readonly userProfile: UserProfile = { ...NO_PROFILE };

  /** The first-generation web back office. */
  get oldZQAPI(): string {
    return AppEnvironment.urls.r3Url;
  }

  /** The single sign-on page. */
  get hcySNS(): string {
    return AppEnvironment.urls.hcySNSUrl;
  }

  setUserProfile(profile: UserProfile): void {
    for (const field of Object.keys(NO_PROFILE) as (keyof UserProfile)[])
      this.userProfile[field] = profile[field];
  }

  getUserProfile(): UserProfile {
    return this.userProfile;
  }

  /** The generic write and read. */
  doPost<Data = unknown, Extra = unknown>(body: TunnelBody, signal?: AbortSignal): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/doPost', body, { signal });
  }

  /** A small `doPost` that outlives the page. */
  doPostLasting(body: TunnelBody): Reply {
    return this.prepareHit('servicecontroller/doPost', body, { keepalive: true });
  }

  doGet<Data = unknown, Extra = unknown>(
    { url, data }: { url: string; data?: object | null },
    signal?: AbortSignal,
  ): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/doGet', { url: `${url}?${queryText(data ?? {})}` }, { signal });
  }

  doSyncOrder<Data = unknown, Extra = unknown>(body: object, signal?: AbortSignal): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/syncdata', this.withWorkingDate(body), { signal });
  }

  doPostArray<Data = unknown, Extra = unknown>(body: object, signal?: AbortSignal): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/postArrayData', this.withWorkingDate(body), { signal });
  }

  doVoidOrder<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/voidorder', body);
  }

  doSyncPost<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('sync/post', body);
  }

  sendNotification<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/sendNotification', body);
  }

  doGetCombo<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/doGetCombo', body);
  }

  doGetHtmlReport<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/gethtmlreport', body);
  }

  doGetHtmlData<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/getHtmlData', body);
  }

  /** A report template. */
  doGetMRT<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/getMrt', body);
  }

  doMail<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/sendmail', body);
  }

  doTNCMail<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/sendtermscopy', body);
  }

  eInvoicePortal<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/sendportaldata', body);
  }

  cancelirnrequest<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/docancelirn', body);
  }

  doGetLink<Data = unknown, Extra = unknown>(): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/getAppLinks', { url: '' });
  }

  doGetHelpCenter<Data = unknown, Extra = unknown>(): Reply<Data, Extra> {
    return this.prepareHit('servicecontroller/getHelpCenterLink', { url: '' });
  }

  doLogin<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/login_access', body);
  }

  getPrivilege<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/getprivilege', body);
  }

  doLinkStatus<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/linkstatus', body);
  }

  doResetPassword<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/resetpassword', body);
  }

  doForgotPassword<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/forgotpassword', body);
  }

  doSwitch<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('authentication/switch', body);
  }

  /** Sent once: a repeat would charge the room twice. */
  doPmsReq<Data = unknown, Extra = unknown>(body: object, signal?: AbortSignal): Reply<Data, Extra> {
    const request = { ...this.withWorkingDate(body), isSingleHit: '1' };
    return this.prepareHit('pms/pms_request', request, { signal });
  }

  /** Sent once, like `doPmsReq`. */
  docommonPmsReq<Data = unknown, Extra = unknown>(body: object, signal?: AbortSignal): Reply<Data, Extra> {
    const request = { ...this.withWorkingDate(body), isSingleHit: '1' };
    return this.prepareHit('pms/commonposing', request, { signal });
  }

  doLoyaltyReq<Data = unknown, Extra = unknown>(body: object, signal?: AbortSignal): Reply<Data, Extra> {
    return this.prepareHit('loyalty_service', body, { signal });
  }

  /** An operation of the online-order hub. */
  morvel<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('morvel/exec', body);
  }

  morvel2<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.prepareHit('morvel/exec_2', body);
  }

  /** Calls `url` itself, without a tunnel. */
  doPostJDE<Data = unknown, Extra = unknown>({
    url,
    data,
  }: {
    url: string;
    data: string;
  }): Reply<Data, Extra> {
    return this.prepareHit(url, JSON.parse(data) as object);
  }

  /** The bytes of a zip file; while an update is forced, the refusal. */
  doExportGstReport(body: object): Promise<ArrayBuffer | ServerReply> {
    return this.prepareHit('servicecontroller/exportgst', body, {
      headers: { 'Content-type': 'application/zip' },
      responseType: 'arraybuffer',
    });
  }

  doSendDaycloseReport(data: unknown): void {
    logOutcome('Day close report', this.prepareHit('servicecontroller/sendreports', { url: '', data }));
  }

  /** Uploads the local orders for diagnosis. */
  getOrderDBData(orderdata: unknown, outletname: string): Reply {
    return this.doPost(tunnel('order/getindexdbdata', { orderdata, outletname }));
  }

  /** Rejects without a value when the request fails or the login has expired. */
  getCombo(name: string, addSelect = true): Promise<ComboRow[]> {
    return this.combo({ url: `combolist/${name}` }, addSelect && '--Select--');
  }

  getCombo2(name: string, params: unknown, addSelect = true): Promise<ComboRow[]> {
    return this.combo(tunnel(`combolist/${name}`, params), addSelect && '-- select --');
  }

  /** Hands the sign-in over to the first-generation web back office. */
  webLogin<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.executeHit(`${this.oldZQAPI}/sl/ext/index.php/processlogin`, body);
  }

  checkAlert(): Reply<Announcement> {
    return this.executeHit(`${AppEnvironment.urls.watchDog}/zq_alert.php`, this.appendData());
  }

  ExternalPMS<Data = unknown, Extra = unknown>(body: object): Reply<Data, Extra> {
    return this.executeHit(`${AppEnvironment.urls.zqExtUrl}/pms_process`, body);
  }

  getImage(path: string): Promise<Blob> {
    const url = `${AppEnvironment.urls.imageBucket.replace(/\/$/, '')}/${path.replace(/^\//, '')}`;
    return this.request({ method: 'GET', url, responseType: 'blob' });
  }

  /** Downloads a spreadsheet. */
  export(data: unknown, op: string): void {
    const fields = {
      data: JSON.stringify(data),
      op,
      time: String(Math.floor(Date.now() / 1000)),
      acid: this.storage.getRaw('acid') ?? '',
    };
    requestFile(`${this.apiUrl}servicecontroller/xlsexport`, fields, () =>
      this.zqAlert.showNotification(text('front_common.lbl_not_exported')),
    );
  }

  /** For devices on the local network: no token, no cookies, no time-out. Resolves with the reply's text. */
  async makeXHRRequest({ method, url, headers, params }: PlainRequest): Promise<string> {
    const content = typeof params === 'object' ? queryText(params) : params;
    const body = /^(GET|HEAD)$/i.test(method) ? undefined : content;
    return (await send({ method, url, headers, body, credentials: 'omit', responseType: 'text' }))
      .body as string;
  }

  saveJsonToFile(object: unknown, fileName: string): void {
    offerFile(new Blob([JSON.stringify(object)], { type: 'application/json' }), fileName);
  }

  getReportingtoolAPI(): string {
    return AppEnvironment.urls.ReportViewerUrl;
  }

  /**
   * Asks for a newer version; never rejects. Behind a closed gate it asks past it: the gate's own refusal would pass
   * for the news that nothing is forced any more.
   */
  async checkAppUpdate(): Promise<UpdateNotice> {
    const nothingKnown = { available: false, force: false };
    if (AppPlatform.isWeb || !Common.isInternetAccess()) return nothingKnown;
    if (AppUpdateInfo.hasForceUpdate()) {
      await this.isUpdateForced();
      return AppUpdateInfo.getUpdateInfo();
    }
    try {
      const appversion = await this.installationService.installedVersion();
      const notice = await this.prepareHit<UpdateNotice>(UPDATE_CHECK, { appversion });
      if (!notice || isNoSession(notice)) return nothingKnown;
      this.announceUpdate(notice);
      return notice;
    } catch (error) {
      console.warn('The update check failed', error);
      return nothingKnown;
    }
  }

  /**
   * Whether a forced update still closes the gate. Asks past it, since the update may have been withdrawn, and opens it
   * to whoever gets no clear answer before the login: the session will ask again.
   */
  async isUpdateForced(): Promise<boolean> {
    if (!AppUpdateInfo.hasForceUpdate()) return false;
    try {
      const appversion = await this.installationService.installedVersion();
      const reply = await this.executeSingleHit<UpdateNotice>(
        this.apiUrl + UPDATE_CHECK,
        this.appendData({ appversion }, UPDATE_CHECK),
        { signal: AbortSignal.timeout(UPDATE_CHECK_MS) },
      );
      this.announceUpdate(reply.available ? reply : { available: false, force: false });
    } catch (error) {
      console.warn('The update check failed', error);
    }
    return AppUpdateInfo.hasForceUpdate();
  }

  private async combo(body: TunnelBody, firstRow: string | false): Promise<ComboRow[]> {
    const reply = await this.doPost<ComboRow[]>(body)
      .then(inSession)
      .catch(() => Promise.reject());
    if (!isAccepted(reply)) return [];
    return firstRow ? [{ id: '', name: firstRow }, ...reply.data] : reply.data;
  }

  private withWorkingDate(body: object): object {
    return { ...body, workingdate: DateTimeUtil.obj2strDate(DateTimeUtil.getWorkingDateTime()) };
  }
}

function logOutcome(subject: string, reply: Reply): void {
  reply.then(
    ({ status }) => console.info(subject, status),
    (error: unknown) => console.warn(subject, error),
  );
}
