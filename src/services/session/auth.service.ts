import { inject, Injectable } from '@angular/core';
import { accepted, Refusal } from '../../core/api/refusal.ts';
import { isPeripheralMode } from '../../core/device/peripheral-mode.ts';
import type * as Session from '../../core/records/session-records.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';
import type { ManagerCheck } from '../../ui/manager/manager-check.ts';
import { storeMasterData } from './front-data.ts';
import { storeLanguage } from './language.ts';
import { storeLoginResult } from './login-result.ts';
import { OutletStore } from './outlet-store.ts';
import { enabledOutlets } from './outlet.rules.ts';
import { SessionRequests } from './session-requests.ts';
import { SwitchToFront } from './switch-to-front.ts';
import { WebSignOn, type WebTarget } from './web-sign-on.ts';

const DEFAULT_RATE_PLAN = { priceunkid: 0, pricename: 'Default' };

type Place = Pick<Session.OutletChoice, 'outletunkid' | 'terminalunkid'>;

/** Signs users in, and is the one writer of the session's records. Injected as `auth`. */
@Injectable({ providedIn: 'root' })
export class AuthService extends SessionRequests implements ManagerCheck {
  private readonly outletStore = inject(OutletStore);
  private readonly switchToFront = inject(SwitchToFront);
  private readonly webSignOn = inject(WebSignOn);

  checkForSession(): boolean {
    return isOn(this.storage.read('islogin'));
  }

  saveDetailsInStorage(login: Session.LoginResult): void {
    storeLoginResult(this.storage, login);
  }

  /** The office may have changed them since the sign-in. All else that the reply brings waits for the next one. */
  async renewRights(): Promise<void> {
    const { data } = accepted(await this.getPrivilege());
    const user = this.storage.read('userSetting');
    if (!data?.privilege || !user || !sameId(data.userunkid, user.userunkid)) return;
    this.storage.add('userSetting', { ...user, privilege: data.privilege, sysdefined: data.sysdefined });
  }

  loadLanguage(pack: LanguagePack): void {
    storeLanguage(this.storage, pack);
  }

  /**
   * Everything between the choice of outlet and terminal and the first page. `login` carries the lists of
   * `getUsersOutlets`. When the front data don't come, this rejects and the stored terminal stays.
   */
  async enterOutlet(login: Session.LoginResult, choice: Session.OutletChoice): Promise<void> {
    const lists = { ...login, outlet: enabledOutlets(login.outlet ?? []) };
    const terminal = this.outletStore.storeLists(lists, choice.outletunkid, choice.terminalunkid);
    if (!terminal) throw new Refusal("The outlet or the terminal is not among the user's");
    const front = await this.loadFrontData(login, choice);
    this.saveLastLoginDetail(choice);
    await Promise.all([
      // Orders can be taken without the inventory's items; their loss is in the log.
      this.saveOutletConfiguration(terminal).catch((error: unknown) => {
        if (error !== false) throw error;
      }),
      this.saveFrontdata(front),
    ]);
    void this.loadPrintSettings(terminal);
  }

  /** The front data, or a rejection. Notes what was asked for, so that the menu can be refreshed. */
  async loadFrontData(
    {
      userunkid,
      sysdefined,
      companycode,
    }: Pick<Session.LoginResult, 'userunkid' | 'sysdefined' | 'companycode'>,
    { outletunkid, terminalunkid }: Place,
  ): Promise<Session.FrontData> {
    const front = await this.getFrontData(userunkid, sysdefined, outletunkid, terminalunkid, companycode);
    accepted(front);
    this.storage.add('takeAwayMode', {
      userunkid,
      sysdefined,
      outletunkid,
      terminalunkid,
      companyunkid: companycode,
    });
    return front;
  }

  /** The record store is written at once. Await the rest before opening a page. */
  async saveFrontdata(front: Session.FrontData): Promise<void> {
    storeMasterData(this.storage, front);
    await this.outletStore.saveMenu(front);
  }

  /** The record store is written at once; the promise is that of `loadInventoryConfiguration`. */
  saveOutletConfiguration(terminal: Session.TerminalConfig): Promise<void> {
    return this.outletStore.select(terminal);
  }

  /** False when the items didn't come and the old ones stay; rejects with false when a write failed. */
  loadInventoryConfiguration(): Promise<boolean> {
    return this.outletStore.loadInventory();
  }

  saveLastLoginDetail(choice: Session.OutletChoice): void {
    const userId = this.storage.getChild('userSetting', 'userunkid');
    this.storage.add('lastConfig', { ...this.storage.read('lastConfig'), [userId]: choice });
  }

  /** Never rejects: a failed request changes nothing. */
  async storeRatePlans(): Promise<void> {
    const reply = await this.outletStore.forThisOutlet(this.getRatePlan());
    if (!reply) return;
    this.storage.add('APP_RatePlan', [DEFAULT_RATE_PLAN, ...(Array.isArray(reply.data) ? reply.data : [])]);
  }

  /** The other tabs of the web application share the store, and reload when this marker changes. */
  reloadOtherTabs(): void {
    this.storage.addRaw('logout-event', `logout${Math.random()}`);
  }

  /** Rejects with false when a step fails, and without a value when there are no credentials. */
  processSwitchToFront(): Promise<true> {
    return this.switchToFront.run(this);
  }

  /** Never rejects: failures are shown. */
  openWebVeltra(target: WebTarget): Promise<void> {
    return this.webSignOn.open(target, 'VELTRA');
  }

  /** The same for the second generation of the web back office. */
  openWebR4(target: WebTarget): Promise<void> {
    return this.webSignOn.open(target, 'R4');
  }

  /** On the web in place of the application, elsewhere in the system's browser. */
  openURL(url: string): void {
    this.webSignOn.openURL(url);
  }

  /** A device that is its own terminal keeps that terminal's print settings. */
  private async loadPrintSettings(terminal: Session.TerminalConfig): Promise<void> {
    const peripheral = isPeripheralMode(
      terminal,
      this.storage.read('peripheralEnable'),
      this.storage.read('outletWisePeripheralEnable'),
    );
    if (!peripheral || this.storage.read('terminalCommonSetting')) return;
    const reply = await this.outletStore.forThisOutlet(
      this.getCommonSettings({ terminalunkid: terminal.terminalunkid }),
    );
    if (reply?.data?.commonsetting) this.storage.add('terminalCommonSetting', reply.data.commonsetting);
  }
}
