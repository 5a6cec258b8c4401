import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { sameId } from '../../core/records/values.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { isSettled } from '../../order/engine/is-settled.ts';
import { Failures } from '../../ui/failures.ts';
import { ContactlessOrderService } from './contactless-order.service.ts';
import { entriesOf, idText, noteClaim } from './contactless.rules.ts';

/** At the least between two readings that the relay asks for: anybody may ring there, and without end. */
const REST_MS = 1000;
/** After a ring: at once, and once more, because an order may be announced before the back office has it. */
const LOOKS = 2;

/** The guests' waiting orders, as the back office has them. What the relay sends only makes it read them again. */
@Injectable({ providedIn: 'root' })
export class GuestQueue {
  private readonly eventListener = inject(EventBus);
  private readonly cld = inject(ContactlessOrderService);
  private readonly orderApi = inject(OrderApiService);
  private readonly zone = inject(NgZone);
  private readonly log = new Failures('CONTACTLESS').log;
  private readonly common = new Common();

  private looks = 0;
  private rest?: ReturnType<typeof setTimeout>;
  /** Queue ids of the orders that are said to be paid. */
  private readonly claims = new Set<string>();
  /** Those of the orders that were told to be paid. */
  private readonly paid = new Set<string>();
  /** Rises at every reset. */
  private session = 0;
  private sessionStart = '';
  /** Readings are numbered, since an earlier one may be answered later. */
  private asked = 0;
  private answered = 0;
  private known = '';

  constructor() {
    inject(DestroyRef).onDestroy(() => this.reset());
  }

  /** Forgets the last session. What is still on its way for it is dropped. */
  reset(): void {
    this.session++;
    this.sessionStart = DateTimeUtil.getUTCDateTimeString();
    clearTimeout(this.rest);
    this.rest = undefined;
    this.looks = 0;
    this.claims.clear();
    this.paid.clear();
    this.known = '';
    this.answered = ++this.asked;
  }

  /** Somebody says that an order has come, gone or been paid. Only what comes of it makes the screen look at itself. */
  ring(paidId?: unknown): void {
    const claim = idText(paidId);
    if (!this.paid.has(claim)) noteClaim(this.claims, claim);
    this.looks = LOOKS;
    if (!this.rest) this.zone.run(() => this.look());
  }

  /** Publishes `contactless:queue-changed`, if anything has. */
  async read(): Promise<void> {
    if (!this.common.hearsGuests()) return;
    const number = ++this.asked;
    const reply = await this.cld._getAllOrders('PENDING').catch(this.log);
    if (!reply || number < this.answered) return;
    this.answered = number;
    const entries = entriesOf(reply.data);
    const text = JSON.stringify(entries);
    if (text === this.known) return;
    this.known = text;
    this.eventListener.publish('contactless:queue-changed', entries);
  }

  private look(): void {
    if (!this.looks) return;
    this.looks--;
    void this.read();
    if (this.claims.size) this.checkClaims(new Set(this.claims)).catch(this.log);
    if (!this.looks) this.claims.clear();
    this.rest = setTimeout(() => {
      this.rest = undefined;
      this.look();
    }, REST_MS);
  }

  /** An order counts as paid when it is stored so. Anybody can name it again, tomorrow too: it is told once, as news. */
  private async checkClaims(claimed: Set<string>): Promise<void> {
    const { session } = this;
    const { data } = await this.cld._getAllOrders('all');
    const rows = data.filter((row) => row.foliounkid && claimed.has(String(row.cldorderqueueunkid)));
    if (!rows.length) return;
    const orders = await this.orderApi.getmultiOrderData(rows.map(({ foliounkid }) => foliounkid).join());
    if (session !== this.session) return;
    for (const { cldorderqueueunkid: queueunkid, device_UUID: device_id, foliounkid } of rows) {
      const orderInfo = orders.find(({ guestdata }) => sameId(guestdata.foliounkid, foliounkid));
      if (!orderInfo || !isSettled(orderInfo, this.common.getCurDigitsAfterDecimal())) continue;
      this.claims.delete(String(queueunkid));
      const isNews = !(orderInfo.guestdata.updated_at < this.sessionStart);
      if (!isNews || this.paid.has(String(queueunkid))) continue;
      this.paid.add(String(queueunkid));
      this.eventListener.publish('contactless:order-paid', { queueunkid, device_id, orderInfo });
    }
  }
}
