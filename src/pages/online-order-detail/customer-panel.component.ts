/*
 * Shows the address and the riders of one order, and fetches a contact number where the
 * marketplace hides the real one. The facts are read from the order through getters, so a change
 * made to it in place is seen at the next check. A request for a number yields a title and lines
 * of text, whichever marketplace answered, and one method puts them in an alert.
 */
import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { escapeHtml } from '../../core/html.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { type HubOrder, sourceOf } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { addressOf } from '../shared/online-order/order-facts.rules.ts';
import { type Rider, ridersOf } from './online-order-detail.rules.ts';

/** Whom an order goes to, and who takes it there. */
@Component({
  selector: 'customer-panel',
  imports: [IconDirective, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './customer-panel.component.html',
  styleUrl: './customer-panel.component.css',
})
export class CustomerPanelComponent {
  @Input({ required: true }) order!: HubOrder;

  private readonly morvel = inject(OnlineOrderHubService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('DELIVERYMANAGER');

  protected get address(): string {
    return addressOf(this.order);
  }

  protected get riders(): Rider[] {
    return ridersOf(this.order);
  }

  /** These marketplaces hide the guest's number, and connect a call through one of their own. */
  protected get masksNumber(): boolean {
    // Has to agree with getMaskMobileNo, which treats any source other than zomato as swiggy.
    return ['zomato', 'swiggy'].includes(sourceOf(this.order));
  }

  protected async getMaskMobileNo(): Promise<void> {
    // Wrapped in a function, so that the request starts inside attempt and its failures end up
    // there.
    const ask = () => (sourceOf(this.order) === 'zomato' ? this.zomatoContact() : this.swiggyContact());
    // The first text is the title and the rest are the message. When attempt has no result the
    // list is empty, there is no title, and no alert opens.
    const [title, ...lines] = (await this.failures.attempt(ask)) ?? [];
    // Each line is escaped before the joining, because the texts come from outside and the message
    // is HTML. Escaping afterwards would also break the line breaks.
    if (title) void this.zqAlert.showAlertMessage(title, lines.map(escapeHtml).join('<br/>'));
  }

  private async zomatoContact(): Promise<string[]> {
    const reply = await this.morvel._getMaskMobileNo(
      this.order.order.details.ref_id,
      'zomatoMaskContactDetail',
    );
    const contact = reply.resultValue;
    // Number accepts the code as text or as a number. Without a contact it gives NaN, which is not
    // 200, so a missing result is refused as well.
    if (Number(contact?.code) !== 200) throw new Refusal(contact?.message ?? '', reply);
    return ['Customer Contact No. ', `${contact.masked_number}`];
  }

  private async swiggyContact(): Promise<string[]> {
    const reply = await this.morvel._getMaskMobileNo(
      this.order.order.details.ref_id,
      'swiggyMaskContactDetail',
    );
    const { statusCode, data, statusMessage, message } = reply.resultValue ?? {};
    // Here success is 0 and not 200. A failure does not throw: its text becomes the single line of
    // the same alert, statusMessage before message.
    const lines =
      Number(statusCode) === 0
        ? [`Customer Contact No : ${data?.number}`, `Pin No : ${data?.pin}`]
        : [statusMessage ?? message ?? ''];
    return ['Customer Contact Detail ', ...lines];
  }
}
