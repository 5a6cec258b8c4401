/*
 * Offers the user's own actions: password, app download, back office, shift and logout. What is
 * shown is decided while the menu is being set up, from the user's settings and from `src`, the
 * header it was opened from. Each action closes the menu, some only after a check for the network,
 * and then opens a dialog, moves the navigator or publishes an event for others to act on. The
 * order screen is the special case, from which neither download nor logout goes ahead.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { isHeldToOrders } from '../landing/landing.rules.ts';
import { NavigatorService } from '../navigator.service.ts';
import { loadPage } from '../pages.ts';
import { UnsentWork } from '../session/unsent-work.service.ts';

/** The menu under the user's name. */
@Component({
  selector: 'user-action',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'popover-menu' },
  template: `
    <button type="button" class="item" (click)="openChangePassword()">
      <app-icon name="key-outline" aria-hidden="true" />
      {{ 'common.lbl77' | text }}
    </button>
    <button type="button" class="item" (click)="openDownloadApplication()">
      <app-icon name="download-outline" aria-hidden="true" />
      {{ 'common.lbl_downloadapp' | text }}
    </button>
    @if (canOpenBackOffice) {
      <button type="button" class="item" (click)="openBackOffice()">
        <app-icon name="settings-outline" aria-hidden="true" />
        {{ 'common.lbl78' | text }}
      </button>
    }
    @if (canOpenShift) {
      <button type="button" class="item" (click)="openShift()">
        <app-icon name="time-outline" aria-hidden="true" />
        {{ 'shiftmanagement.lbl_shiftmanagement' | text }}
      </button>
    }
    <button type="button" class="item" (click)="doLogout()">
      <app-icon name="log-out-outline" aria-hidden="true" />
      {{ 'shiftmanagement.lbl_logout' | text }}
    </button>
  `,
})
export class UserActionComponent extends Dialog<never> implements OnInit {
  private readonly auth = inject(AuthService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);
  private readonly unsentWork = inject(UnsentWork);

  private readonly common = new Common();

  /** The kind of the header that opened it. */
  src = '';

  /**
   * Fields are initialized in the order they are written, and the method reads `common`, so this
   * line must stay below that one.
   */
  protected readonly canOpenBackOffice = this.mayOpenBackOffice();
  /** For who never gets to the side menu. An order that is begun comes first. */
  protected canOpenShift = false;

  ngOnInit(): void {
    const { common } = this;
    const isMeant = isOn(common.getUserSetting().shiftEnable) && isHeldToOrders(common.getMultiMode());
    // Worked out here and not in a field initializer, where `src` would still hold its initial
    // value. A page that has set no `work` counts as having none under way. The answer isn't
    // renewed while the menu is open.
    this.canOpenShift = isMeant && this.src === 'ORDERSCREEN' && !this.nav.work?.isUnderWay();
  }

  protected openChangePassword(): void {
    // Closed first, since the dialog's module may still have to load and the menu would stand open
    // meanwhile.
    this.close();
    void unlessDismissed(this.modalCtrl.openSmallModal(loadPage('ChangePasswordComponent')));
  }

  protected async openDownloadApplication(): Promise<void> {
    this.close();
    // It would replace the order screen, past its question about unsaved orders.
    if (this.src === 'ORDERSCREEN')
      return this.tell("Can't continue!", text('front_common.lbl_close_order_first'));
    // `mayLeave` takes the focus off an input and then lets the page ask about unsaved work. If
    // the user stays, no event is published.
    if (await this.nav.mayLeave()) this.eventListener.publish('user:download_page');
  }

  protected openBackOffice(): void {
    // Tested before `close`, so the menu stays open when offline and the item can be chosen again.
    if (!this.internetService.online) {
      return this.tell('No Internet', 'Please check your internet connection and try again!');
    }
    void this.auth.openWebVeltra('BACKOFFICE');
    this.close();
  }

  protected openShift(): void {
    this.close();
    // `leaveTo` asks about unsaved work itself. That matters although `canOpenShift` was false for
    // work under way, because work may have begun since the menu opened.
    void this.nav.leaveTo('ShiftManagementPage');
  }

  protected async doLogout(): Promise<void> {
    // The two refusals differ: offline the menu stays open, while on the order screen it is closed
    // before the message.
    if (!this.internetService.online)
      return this.tell('Warning', 'Please connect to the internet to logout.');
    this.close();
    if (this.src === 'ORDERSCREEN')
      return this.tell(
        "Can't continue!",
        `You cannot log out while on this screen! ${text('front_common.lbl_close_order_first')}`,
      );
    // The order counts, as the first refusal ends the method. If unsent work holds the logout
    // back, the page's question about unsaved work isn't put to the user.
    if (!(await this.unsentWork.mayLogOut()) || !(await this.nav.mayLeave())) return;
    this.eventListener.publish('user:loggedout');
  }

  /** Not for a user who is held to one order type. */
  private mayOpenBackOffice(): boolean {
    const { op, st } = this.common.getMultiMode();
    // The privilege is required in either case, and a match with 0 in one of the two values is
    // enough. With `op` 3 and `st` 0 the entry is shown, with 3 and 2 it isn't.
    return this.common.hasPrivilege(Privilege.backOffice) && (sameId(st, 0) || sameId(op, 0));
  }

  /**
   * Returns nothing, so a caller can write `return this.tell(...)` to show a message and stop in
   * one step. The message isn't awaited.
   */
  private tell(title: string, message: string): void {
    void this.zqAlert.showAlertMessage(title, message);
  }
}
