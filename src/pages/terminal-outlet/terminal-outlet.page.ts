import { ChangeDetectionStrategy, Component, ElementRef, inject, type OnInit } from '@angular/core';
import type { ViewDidEnter } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { isPeripheralMode } from '../../core/device/peripheral-mode.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { LoginResult, OutletRow, TerminalRow } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { privilegeLists } from '../../core/user-rights.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { enabledOutlets } from '../../services/session/outlet.rules.ts';
import { LandingService } from '../../shell/landing/landing.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { offerStart } from '../../ui/modal/dialog-focus.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { BackToLoginComponent } from '../shared/entry/back-to-login.component.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryService } from '../shared/entry/entry.service.ts';
import { DeviceTerminalService } from './device-terminal.service.ts';
import { NORMAL_ENTRY, offeredTerminals, redirectOf } from './terminal-outlet.rules.ts';

/** Where to work. A user who has no choice passes without seeing it. */
@Component({
  selector: 'page-terminal-outlet',
  imports: [BackToLoginComponent, EntryCardComponent, IonButton, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './terminal-outlet.page.html',
})
export class TerminalOutletPage implements OnInit, ViewDidEnter {
  /** With the user's outlets and terminals. */
  login_data!: LoginResult;

  private readonly entryService = inject(EntryService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly eventListener = inject(EventBus);
  private readonly landingService = inject(LandingService);
  private readonly deviceTerminalService = inject(DeviceTerminalService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected outlet?: OutletRow;
  protected terminal?: TerminalRow;
  protected showOutletTerminalForm = false;

  private outlets: OutletRow[] = [];
  private allTerminals: TerminalRow[] = [];
  /** Those that the chosen outlet offers. */
  private terminals: TerminalRow[] = [];
  private entering = false;

  protected get peripheralEnable(): boolean {
    const outletWise = this.storage.read('outletWisePeripheralEnable');
    return isPeripheralMode(this.outlet, this.storage.read('peripheralEnable'), outletWise);
  }

  ngOnInit(): void {
    this.entryService.disableMenu();
    this.outlets = enabledOutlets(this.login_data.outlet || []);
    this.terminals = this.allTerminals = this.login_data.terminal || [];
    if (!this.outlets.length || (!this.terminals.length && !this.peripheralEnable)) {
      void this.turnAway();
    } else if (this.preselect()) {
      void this.getMeToFront();
    } else {
      this.showOutletTerminalForm = true;
    }
  }

  ionViewDidEnter(): void {
    if (this.showOutletTerminalForm) offerStart(this.element);
  }

  protected async openOutlet(): Promise<void> {
    const others = this.outlets
      .filter((row) => row !== this.outlet && (AppPlatform.isWeb || row.outlettype !== 'STORE'))
      .map((row) => ({ id: row.outletunkid, value: row.outlet_name }));
    const picked = await this.pick('Select Outlet', others);
    if (picked) this.outletChange(picked.id);
  }

  protected async openTerminal(): Promise<void> {
    const others = this.terminals
      .filter((row) => row !== this.terminal)
      .map((row) => ({ id: row.terminalunkid, value: row.terminal_name }));
    const picked = await this.pick('Select Terminal', others);
    if (picked) this.terminalChange(picked.id);
  }

  protected async getMeToFront(): Promise<void> {
    const { outlet } = this;
    if (!outlet) return this.zqAlert.showNotification('Please select Outlet');
    if (!this.terminal && !this.peripheralEnable)
      return this.zqAlert.showNotification('Please select Terminal');
    if (this.entering) return;
    this.entering = true;
    try {
      const terminal = this.peripheralEnable ? await this.deviceTerminalService.find(outlet) : this.terminal;
      if (terminal) await this.enter(outlet, terminal);
    } finally {
      this.entering = false;
      this.showOutletTerminalForm = true;
    }
  }

  /** Takes the hand-over's place, the only one or the last one. True when nothing is left to ask. */
  private preselect(): boolean {
    const { login_with: handOver, userunkid } = this.login_data;
    if (redirectOf(this.login_data) !== NORMAL_ENTRY && handOver?.outlet) {
      this.outletChange(handOver.outlet);
      this.terminal = this.allTerminals.find((row) => sameId(row.terminalunkid, handOver.terminal));
      return !!this.outlet && (this.peripheralEnable || !!this.terminal);
    }
    const last = this.storage.read('lastConfig')?.[userunkid];
    const oneOutlet = this.outlets.length === 1;
    this.outletChange(oneOutlet ? this.outlets[0].outletunkid : last?.outletunkid);
    if (this.terminals.length > 1) this.terminalChange(last?.terminalunkid);
    return oneOutlet && (this.peripheralEnable || this.terminals.length === 1);
  }

  private outletChange(id: Id | undefined): void {
    this.outlet = this.outlets.find((row) => sameId(row.outletunkid, id));
    if (!this.outlet) return;
    const outletWise = this.storage.read('outletWisePeripheralEnable');
    this.terminals = offeredTerminals(this.allTerminals, this.outlet, outletWise);
    this.terminalChange((this.terminals.length === 1 ? this.terminals[0] : this.terminal)?.terminalunkid);
  }

  private terminalChange(id: Id | undefined): void {
    this.terminal = this.terminals.find((row) => sameId(row.terminalunkid, id));
  }

  private async pick<Row extends ChoiceRow>(title: string, data: Row[]): Promise<Row | undefined> {
    return data.length ? unlessDismissed(this.modalCtrl.pickOne({ title, data })) : undefined;
  }

  private async enter({ outletunkid }: OutletRow, terminal: TerminalRow): Promise<void> {
    const { terminalunkid } = terminal;
    const listed = this.allTerminals.some((row) => sameId(row.terminalunkid, terminalunkid));
    const login = {
      ...this.login_data,
      terminal: listed ? this.allTerminals : [...this.allTerminals, terminal],
    };
    const choice = { outletunkid, terminalunkid, redirect: redirectOf(login) };
    const landed = await this.entryService.attempt(async () => {
      await this.auth.enterOutlet(login, choice);
      void this.auth.storeRatePlans();
      return this.landingService.land({ redirect: choice.redirect });
    });
    this.auth.reloadOtherTabs();
    if (landed === undefined) await this.entryService.backToLogin();
  }

  /** Nothing has been set up for this user; the web back office is the place for that. */
  private async turnAway(): Promise<void> {
    if (!this.internetService.isInternetConnected()) {
      await this.zqAlert.showAlertMessage(
        'No Internet',
        'Please check your internet connection and try again!',
      );
      await this.nav.pop();
    } else if (privilegeLists(this.login_data.privilege).privileges.includes(Privilege.backOffice)) {
      await this.auth.openWebVeltra('BACKOFFICE');
      await this.nav.pop();
    } else {
      this.eventListener.publish('user:loggedout');
      void this.zqAlert.showAlertMessage('Warning', "You don't have privileges to access this page!");
    }
  }
}
