import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { accepted } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isNonZero, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { settings } from '../../platform/settings.ts';
import type { PortalSwitch } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { NoticeBadges } from '../../shell/header/notice-badges.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { Failures } from '../../ui/failures.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';

/** The types of notice that the portals' complaints come as. */
const COMPLAINT_TYPES = new Map([
  ['Zomato', 2],
  ['Swiggy', 3],
]);

/** Switches the outlet on and off at each food portal, and leads to their complaints. */
@Component({
  selector: 'delivery-status',
  imports: [DialogHeaderComponent, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './portal-delivery-status.modal.html',
  styleUrl: './portal-delivery-status.modal.css',
})
export class PortalDeliveryStatusModal extends Dialog<never> {
  /** A row changes only when the hub has taken the change. */
  deliveryStatusDetail?: PortalSwitch[];

  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly auth = inject(AuthService);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly badges = inject(NoticeBadges);
  protected readonly links = inject(ExternalLinks);
  private readonly failures = new Failures('DELIVERYMANAGER');
  private readonly common = new Common();

  protected readonly complaintTypes = COMPLAINT_TYPES;

  protected isOpen(row: PortalSwitch): boolean {
    return isNonZero(row.outlet_delivery_status);
  }

  /** The header keeps this record up to date. */
  protected isWaiting(complaintType: number): boolean {
    const waiting = this.storage.read('complaint-notification')?.notification_type ?? [];
    return waiting.some((type) => sameId(type, complaintType));
  }

  protected async statusUpdate(row: PortalSwitch): Promise<void> {
    if (!this.common.hasPrivilege(Privilege.switchPortals))
      return this.failures.tell('Warning', text('front_common.lbl_suffprivilege'));
    const turnsOn = !this.isOpen(row);
    const reason = turnsOn ? '' : await this.askReason();
    if (!(turnsOn ? await this.confirm() : reason)) return this.close();
    const username = this.storage.read('userSetting')?.name;
    const status = { ...row, outlet_delivery_status: turnsOn, reason, username };
    if (!(await this.failures.attempt(() => this.morvel._updateOutletDeliveryStatus({ status }))))
      return this.close();
    Object.assign(row, status);
    this.zqAlert.showNotification(text('front_common.lbl_updatedeliverystatus'));
  }

  protected async openComplaints({ food_portal }: PortalSwitch, type: number): Promise<void> {
    const page = settings.complaintLinks?.[food_portal];
    this.links.open(page);
    // Nobody has read it where there is no page.
    if (page && this.isWaiting(type)) await this.deleteComplaint(type);
  }

  private async deleteComplaint(notification_type: number): Promise<void> {
    const remove = async () =>
      accepted(await this.auth.userNotificationDelete(notification_type, this.common.getOutletID()));
    if (!(await this.failures.attempt(remove))) return;
    this.eventListener.publish('delete-morvel-complaints', notification_type);
    if (!this.badges.isNewComplaint) this.eventListener.publish('app:complaintblink-notification', false);
    this.morvel
      ._sendMorvelSocketData({ notification_type, event: 'delete_complaint' })
      .catch(this.failures.log);
  }

  private confirm(): Promise<boolean | undefined> {
    const message = escapeHtml(text('front_common.lbl_statusconfirm'));
    return unlessDismissed(this.zqAlert.confirm(message));
  }

  /** Empty when cancelled. */
  private async askReason(): Promise<string> {
    const title = text('front_common.lbl_deliverystatus');
    const reason = await this.zqAlert.askText({
      title,
      name: 'reason',
      placeholder: 'Enter Reason.',
      required: true,
      cancel: text('front_common.lbl_cancel'),
      button: text('front_common.lbl_ok'),
      accepts: (typed) => typed || this.failures.refusal(title, text('front_common.lbl_enter_reason')),
    });
    return reason ?? '';
  }
}
