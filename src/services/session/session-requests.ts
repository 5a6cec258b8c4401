import { inject } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isAccepted, inSession, Refusal, unlessError } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { type Reply } from '../../core/api/server-reply.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { Currency, RatePlan } from '../../core/records/master-data.ts';
import type * as Session from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Flag, Id, JsonText, Numeric } from '../../core/records/values.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';
import type { ManagerCredentials, ManagerGrant } from '../../ui/manager/manager-check.ts';

/** Credentials, a PIN or card with its token, or the key of a sign-in link. */
export interface LoginRequest {
  username?: string;
  password?: string;
  /** The company code. */
  hotelcode?: string;
  authtype?: 'NORMAL' | 'PIN' | 'SWIPECARD' | 'SECRETKEY' | '';
  pin?: string;
  token?: string;
  key?: string;
  mode?: string;
  freshLogin?: Flag;
  snslogin?: boolean;
  snsusername?: string;
}

export interface NewTerminal extends Session.PrintSwitches {
  terminalname: string;
  devicename: string;
  deviceuuid: string;
  deviceinfo: object;
}

/** First the user check, then the request for a link. */
export type ForgottenPassword =
  | { username: string; companyid: Id }
  | { username: string; companyid: Id; userid: Id; flag: Flag | boolean; email: string };

export interface RecoveryEmail {
  userunkid: Id;
  companyunkid: Id;
  email?: string;
  /** "0": ask again at the next login. */
  isSaveEmail: '0' | '1';
  username?: string;
}

export interface TermsCopy {
  username: string;
  companyname: string;
  companyunkid: Id;
  email: string;
  userunkid: Id;
  sendcopy: Flag | boolean;
}

export interface UserNotice {
  outletunkid: Id;
  notification_type: Numeric;
}

const MANAGER_REFUSALS = new Map([
  ['failureprivilege', 'Sorry, this user do not have privilege to perform this operation!'],
  ['failureuserpass', 'Invalid username or password!'],
]);

/**
 * What `AuthService` asks of the back office. Each call rejects when no reply came; unless it says
 * otherwise, a refusal is a reply like any other, for the caller to judge.
 */
export abstract class SessionRequests {
  protected readonly API = inject(ApiService);
  protected readonly storage = inject(StorageService);

  doLogin(request: LoginRequest): Promise<Session.LoginReply> {
    return this.API.doLogin(request);
  }

  getPrivilege(request: object = {}): Reply<Session.LoginResult | undefined> {
    return this.API.getPrivilege(request);
  }

  /** The pack has no `status`, so a refusal in its place rejects: it would leave every screen without captions. */
  async getLanguageLabels(companyunkid: Id, userunkid: Id, language: Id = '0'): Promise<LanguagePack> {
    const url = 'languageservice/getlanglabels1';
    const pack = await this.API.doGetCombo<unknown, LanguagePack>({ url, companyunkid, userunkid, language });
    if (!pack?.common) throw new Refusal(pack?.message ?? '', pack);
    return pack;
  }

  getCurrencyList(): Reply<Currency[]> {
    return this.API.doGetCombo({ url: 'currency/currencylist' });
  }

  getUsersOutlets(userunkid: Id, systemdefined: Flag): Promise<Session.UsersOutlets> {
    return this.API.doGet<unknown, Session.UsersOutlets>({
      url: 'frontservice/getTerminalandOutlets',
      data: { userunkid, systemdefined },
    });
  }

  getFrontData(
    userunkid: Id,
    sysdefined: Flag | undefined,
    outletunkid: Id,
    terminalunkid: Id,
    companyunkid: Id,
  ): Promise<Session.FrontData> {
    const data = { userunkid, systemdefined: sysdefined || 0, outletunkid, terminalunkid, companyunkid };
    return this.API.doGet({ url: 'frontservice/getFrontData', data });
  }

  startUserShift(shift: object): Reply<unknown, { startdbtime?: string }> {
    return this.API.doPostArray(tunnel('shiftmanagement/startShift', shift));
  }

  /** Undefined when the back office doesn't say. No shift is running when its `shiftdetails` are empty. */
  async getShift(userunkid: Id, companyunkid: Id): Promise<Session.ShiftData | undefined> {
    const request = tunnel('/shiftmanagement/shiftdetails', { userunkid, companyunkid });
    return (await this.API.doPost<unknown, { shiftdata?: Session.ShiftData }>(request))?.shiftdata;
  }

  getRatePlan(): Reply<RatePlan[]> {
    const outletunkid = this.storage.read('selectedTerminal')?.outletunkid;
    return this.API.doPost(tunnel('frontservice/getRatePlan', { outletunkid }));
  }

  /** Resolves on "Success" and on "Duplicate"; any other reply is a `Refusal`. */
  async addTerminal(terminal: NewTerminal): Reply<Session.TerminalRow> {
    const reply = await this.API.doPostArray<Session.TerminalRow>(tunnel('terminalapp/add', terminal));
    return reply?.status === 'Duplicate' ? reply : accepted(reply, 'Success');
  }

  /** The terminal bound to the device, undefined when there is none; rejects with false when refused. */
  async getDeviceTerminal(data: {
    deviceuuid: string;
    terminalunkid: Id;
  }): Promise<Session.TerminalRow | undefined> {
    const reply = await this.API.doGet<Session.TerminalRow | null>({
      url: 'terminalapp/getdeviceterminal',
      data,
    });
    if (!isAccepted(reply, 'Success')) throw false;
    return reply.data?.terminalunkid ? reply.data : undefined;
  }

  getCommonSettings(data: { terminalunkid: Id }): Reply<{ commonsetting?: JsonText } | undefined> {
    return this.API.doGet({ url: 'terminalapp/getTerminal', data });
  }

  updatePassword(passwords: {
    oldpass: string;
    newpass: string;
  }): Reply<unknown, { msg?: string; encPass?: string }> {
    return this.API.doPost(tunnel('user/passwordChange', passwords));
  }

  forgotPwd<Data = unknown, Extra = unknown>(request: ForgottenPassword): Reply<Data, Extra> {
    return this.API.doForgotPassword(request);
  }

  resetPassword<Data = unknown, Extra = unknown>(request: {
    new_password: string;
    url_data: string;
  }): Reply<Data, Extra> {
    return this.API.doResetPassword(request);
  }

  linkStatus<Data = unknown, Extra = unknown>(request: { urlData: string }): Reply<Data, Extra> {
    return this.API.doLinkStatus(request);
  }

  emailSave(request: RecoveryEmail): Reply {
    const { companyunkid, userunkid } = request;
    return this.API.doPost({ ...tunnel('user/emailupdate', request), companyunkid, userunkid });
  }

  /** Rejects with a `Refusal`, whose message may be empty. */
  async validateManager({ username, password, operation }: ManagerCredentials): Reply<ManagerGrant> {
    const reply = await this.API.doPost<ManagerGrant & { message?: string }>(
      tunnel('frontservice/checkuserpass', { username, password, operation }),
    );
    if (isAccepted(inSession(reply))) return reply;
    throw new Refusal(MANAGER_REFUSALS.get(String(reply.data?.message).toLowerCase()) ?? '', reply);
  }

  /** Undefined when there is nothing to act on. */
  async checkAnnouncement<Announcement = { show_popup?: Flag | boolean }>(): Promise<
    Announcement | undefined
  > {
    const reply = await this.API.doPost<Announcement>({ url: 'frontservice/getAnnouncementFromSaas' });
    return isAccepted(reply, 'Success') ? reply.data : undefined;
  }

  /** The reply is the JSON text of the release notes. */
  releaseNotification(request: { releasestatus: Flag; userunkid: Id; operation: string }): Promise<unknown> {
    const { releasestatus: status, userunkid, operation } = request;
    return this.API.doPost(tunnel('frontservice/releasedata', { status, userunkid, operation }));
  }

  /** Undefined when there is nothing to act on. */
  async userNotification(): Promise<UserNotice[] | undefined> {
    const reply = await this.API.doPost<UserNotice[]>({ url: 'usernotification/get' });
    return isAccepted(reply) ? reply.data : undefined;
  }

  userNotificationDelete(notification_type: Numeric, outletunkid: Id): Reply {
    return this.API.doPost(tunnel('usernotification/delete', { notification_type, outletunkid }));
  }

  updateTermsAndCondition(companyunkid: Id, userunkid: Id): Reply {
    return this.API.doPost({
      ...tunnel('user/updatetermsandcondition', { companyunkid }),
      companyunkid,
      userunkid,
    });
  }

  sendTermsAndConditionMail(request: TermsCopy): Reply {
    const { companyunkid, userunkid } = request;
    return this.API.doTNCMail({ data: JSON.stringify(request), companyunkid, userunkid });
  }

  /** Records why the cash drawer is opened without a sale. */
  async saveauditlog(description: string): Reply {
    const entry = { description, operation: 'No Sale', datetime: DateTimeUtil.obj2strDateTime(new Date()) };
    return unlessError(await this.API.doSyncOrder(tunnel('frontservice/syncaudittrail', [entry])));
  }
}
