import { inject, Injectable } from '@angular/core';
import { isAccepted, Refusal } from '../../core/api/refusal.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { CentralizeOrderService } from '../../core/network/centralize-order.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { LoginReply, LoginResult } from '../../core/records/session-records.ts';
import { type Id, isNonZero } from '../../core/records/values.ts';
import { privilegeLists } from '../../core/user-rights.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import type { AuthService } from './auth.service.ts';
import { ApiService } from '../../core/api/api.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { menuOf } from './front-data.ts';
import { OutletStore } from './outlet-store.ts';

interface HandOver {
  company: Id;
  outletunkid: Id;
  terminalunkid: Id;
}

/** Takes a user over from the web back office: a whole login without any input. */
@Injectable({ providedIn: 'root' })
export class SwitchToFront {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);
  private readonly centralizeOrderService = inject(CentralizeOrderService);
  private readonly outletStore = inject(OutletStore);

  async run(auth: AuthService): Promise<true> {
    const usName = this.storage.get('encUsn') || this.storage.getRaw('com_usn');
    const usPass = this.storage.get('encPass') || this.storage.getRaw('com_pass');
    if (!usName || !usPass) {
      if (!auth.checkForSession()) this.eventListener.publish('user:loggedout');
      throw undefined;
    }
    try {
      await this.loader.during(async () => {
        const handOver = this.handOver();
        const login = await this.signIn(auth, { ...handOver, usName, usPass });
        await this.restoreOutlet(auth, login, handOver);
      });
    } catch (error) {
      this.outletStore.log(error);
      throw false;
    }
    this.storage.add('islogin', true);
    this.eventListener.publish('user:switchToFront');
    this.centralizeOrderService.askConfirmation('init');
    void auth.storeRatePlans();
    auth.reloadOtherTabs();
    return true;
  }

  private handOver(): HandOver {
    if (!AppPlatform.isWeb) {
      const { outletunkid = '', terminalunkid = '' } = this.storage.read('selectedTerminal') ?? {};
      return { company: this.storage.getChild('companySetting', 'companyid'), outletunkid, terminalunkid };
    }
    const last = this.storage.read('lastConfig')?.[this.storage.getRaw('userid') ?? ''];
    return {
      company: this.storage.getRaw('company') ?? '',
      outletunkid: last?.outletunkid || (this.storage.getRaw('outletunkid') ?? ''),
      terminalunkid: last?.terminalunkid || (this.storage.getRaw('terminalunkid') ?? ''),
    };
  }

  private async signIn(
    auth: AuthService,
    request: HandOver & { usName: string; usPass: string },
  ): Promise<LoginResult> {
    const supportlogin = this.storage.read('snslogin') ?? false;
    const reply: LoginReply = await this.API.doSwitch({ ...request, mode: 1, supportlogin });
    if (reply.code !== 200 || !isAccepted(reply)) throw new Refusal('The switch was refused', reply);
    if (reply.acid) this.storage.addRaw('acid', reply.acid);

    const login = (await auth.getPrivilege()).data;
    if (!login?.userunkid) throw new Refusal('The switch brought no user');
    this.storeShift(login);
    await this.databaseService.truncateConfiguration();
    login.langdata = await auth.getLanguageLabels(login.companycode, login.userunkid, login.language);
    auth.saveDetailsInStorage(login);
    return login;
  }

  private storeShift({ operationbyshift, shiftdata, privilege }: LoginResult): void {
    if (!isNonZero(operationbyshift) || !shiftdata) return;
    this.storage.add('shiftData', {
      ...shiftdata,
      isNewShift: !shiftdata.shiftdetails?.length,
      viewShiftBal: privilegeLists(privilege).privileges.includes(Privilege.viewShiftBalance),
    });
  }

  private async restoreOutlet(auth: AuthService, login: LoginResult, handOver: HandOver): Promise<void> {
    const { outletunkid, terminalunkid } = handOver;
    const lists = await auth.getUsersOutlets(login.userunkid, login.sysdefined);
    const terminal = this.outletStore.storeLists(lists, outletunkid, terminalunkid);
    if (!terminal) {
      this.zqAlert.showWarningMessage('Error', 'Something went wrong! Please logout and login again');
      throw new Refusal("The outlet or the terminal is not among the user's");
    }
    const front = await auth.loadFrontData(login, terminal);
    auth
      .saveOutletConfiguration({ ...terminal, menuunkid: menuOf(front)?.menuunkid })
      .catch(this.outletStore.log);
    await auth.saveFrontdata(front);
  }
}
