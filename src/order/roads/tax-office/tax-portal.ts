import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../../core/api/api.service.ts';
import { isAccepted, Refusal } from '../../../core/api/refusal.ts';
import type { Reply } from '../../../core/api/server-reply.ts';
import { Common } from '../../../core/common.ts';
import { isEmpty } from '../../../core/records/values.ts';
import { Failures } from '../../../ui/failures.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { afterAnswer, type TaxMessage } from '../../engine/outside/tax-office.ts';
import { TaxMemory } from './tax-memory.ts';

/** The tax office's portal, which the back office asks for invoices. It may be asked again: it knows an order by its id. */
@Injectable({ providedIn: 'root' })
export class TaxPortal {
  private readonly API = inject(ApiService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly memory = inject(TaxMemory);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  async tell(order: OrderRecord, message: TaxMessage): Promise<void> {
    if (message.isVoid) {
      await this.cancelIrn([order.guestdata.foliounkid!]).catch((failure: unknown) => {
        // It would be refused again, and the guest waits for the printer's receipt.
        if (order.guestdata.isvoid || !(failure instanceof Refusal)) throw failure;
        this.failures.log(failure);
        this.memory.keep(order, { ...this.memory.of(order)!, isStanding: true });
      });
      return this.forgetInvoice(order);
    }
    const answer = await this.invoice(order);
    const told = afterAnswer(this.memory.of(order)!, message, answer);
    this.memory.keep(order, { ...told, sale: message.sale });
    if (answer) order.guestdata.FISCAL = answer;
  }

  async cancelIrn(foliounkids: string[]): Reply {
    const data = JSON.stringify({ foliounkids, outletunkid: this.common.getOutletID() });
    const reply = await this.API.cancelirnrequest({ data });
    if (!isAccepted(reply)) throw new Refusal('Result is empty', reply);
    return reply;
  }

  /** It has been cancelled. */
  forgetInvoice(order: OrderRecord): void {
    const told = this.memory.of(order);
    if (told?.sale?.by === 'portal') this.memory.keep(order, { ...told, sale: undefined });
  }

  /** Gives the portal's answer, which the back office stores with the order. */
  private async invoice(order: OrderRecord): Promise<unknown> {
    const before = this.memory.of(order)?.answers ?? [];
    const request = { data: JSON.stringify(order) };
    const failure: unknown = await this.API.eInvoicePortal<{ status?: string }, { result?: unknown }>(
      request,
    ).then(
      (reply) => (reply.result && reply.data?.status === 'success' ? undefined : reply),
      (error: unknown) => error,
    );
    const stored = await this.orderApiService
      .getOrderData(order.guestdata.foliounkid!)
      .catch(this.failures.log);
    const answer = stored?.guestdata.FISCAL;
    // Only its own answer may have been lost.
    const isNew = !isEmpty(answer) && !before.some((one) => JSON.stringify(one) === JSON.stringify(answer));
    if (failure && !isNew) throw failure;
    return answer;
  }
}
