/**
 * What orders need of the floors above. Each class answers with a default that has no such device or
 * channel, until `app.providers.ts` names the real one.
 */
import { Injectable } from '@angular/core';
import { NEVER, type Observable } from 'rxjs';
import type { OrderRecord, PaymentLine } from './engine/order-record.ts';

export type PrintOperation = 'saveOrder' | 'settleOrder' | 'voidOrder' | 'printOrder';

/** Tickets, receipts and the cash drawer. Nobody waits for a print: the printer reports its own failures. */
@Injectable({ providedIn: 'root', useFactory: () => new NoPrinter() })
export abstract class PrintService {
  abstract readonly available: boolean;
  /** Prints what the terminal's switches ask for after that operation; `printOnSettle` forces the receipt. */
  abstract printingWrapper(operation: PrintOperation, order: OrderRecord, printOnSettle?: boolean): void;
  abstract printKot(order: OrderRecord, isReprint: boolean, printOnCaptainPrinter?: boolean): void;
  abstract printCheckersKot(order: OrderRecord): void;
  abstract printLabels(order: OrderRecord): void;
  abstract openCashDrawer(): void;
}

const nothing = (): void => undefined;

class NoPrinter implements PrintService {
  readonly available = false;
  readonly printingWrapper = nothing;
  readonly printKot = nothing;
  readonly printCheckersKot = nothing;
  readonly printLabels = nothing;
  readonly openCashDrawer = nothing;
}

export interface GatewayRequestBody {
  data: {
    operation_type: 'sale' | 'void';
    /** `invoiceno` is the order's `foliounkid`, `hash_code` the payment's. */
    paymentinfo: { invoiceno: string; hash_code: number; amount: number };
    /** In a void: the gateway's id of the sale. */
    cmnpgtransactionid?: string;
  };
}

/** Card payments that a gateway took. */
@Injectable({ providedIn: 'root', useFactory: () => new NoGateway() })
export abstract class PaymentGatewayService {
  abstract readonly available: boolean;
  abstract preparePGRequestBody(
    order: OrderRecord,
    payment: PaymentLine,
    amount: number,
    operation: 'sale' | 'void',
  ): GatewayRequestBody;
  /** `statusCode` 200: the money went back to the card. */
  abstract voidpayment(request: GatewayRequestBody): Promise<{ statusCode?: number | string }>;
}

export class NoGateway implements PaymentGatewayService {
  readonly available: boolean = false;

  preparePGRequestBody(
    order: OrderRecord,
    { hash_code }: PaymentLine,
    amount: number,
    operation_type: 'sale' | 'void',
  ): GatewayRequestBody {
    const invoiceno = order.guestdata.foliounkid ?? '';
    return { data: { operation_type, paymentinfo: { invoiceno, hash_code, amount } } };
  }

  readonly voidpayment: PaymentGatewayService['voidpayment'] = () =>
    Promise.reject(new Error('This terminal has no payment gateway.'));
}

/** The presence socket, over which the outlet's other terminals hear of a change. */
@Injectable({ providedIn: 'root', useFactory: () => new NoSocket() })
export abstract class SocketService {
  /** What the other terminals send. */
  abstract readonly isEventOccured: Observable<{ event: string; data: unknown }>;
  abstract connect(): void;
  abstract disconnect(): void;
  /** Registers the handlers for what the other terminals send. */
  abstract listenForSocketResponce(): void;
  abstract emitEvent(event: string, data?: object): void;
  /** Sends a print job to the outlet's print server; that one sends back its result. */
  abstract notifyForCloudPrint(job: object): void;
  abstract getPrintResponse(result: object): void;
  /** Asks whether the print server is there; the answer is `cloudprint:update-cloudprint-name`. */
  abstract getCloudPrintUsers(purpose: string): void;
}

class NoSocket implements SocketService {
  readonly isEventOccured = NEVER;
  readonly connect = nothing;
  readonly disconnect = nothing;
  readonly listenForSocketResponce = nothing;
  readonly emitEvent = nothing;
  readonly notifyForCloudPrint = nothing;
  readonly getPrintResponse = nothing;
  readonly getCloudPrintUsers = nothing;
}

export interface ContactlessStatus {
  status: 'SETTLED' | 'MODIFIED' | 'REJECTED';
  device_id?: string;
  queueunkid?: string;
  orderInfo?: OrderRecord;
  orderNo?: string;
  display_order_no?: string;
}

/** The channel to the phone of a guest who ordered at the table. */
@Injectable({
  providedIn: 'root',
  useFactory: (): NotificationSystemService => ({
    initNotificationSystem: nothing,
    disconnectWebSockets: nothing,
    sendNotificationToCLD: nothing,
  }),
})
export abstract class NotificationSystemService {
  abstract initNotificationSystem(): void;
  abstract disconnectWebSockets(): void;
  abstract sendNotificationToCLD(event: 'order_status_update', data: ContactlessStatus): void;
}

/** "CHANGE": the order must be saved. "POSTING-DONE": a room posting has saved it already. */
export type SettlementResult =
  | {
      action: 'CHANGE' | 'POSTING-DONE';
      data: OrderRecord;
      settleOrderWithPrint?: boolean;
      changeDue?: object;
    }
  | { action: 'NOCHANGE'; data?: OrderRecord };

/** The dialog in which payments are entered. */
@Injectable({
  providedIn: 'root',
  useFactory: (): SettlementDialog => ({
    available: false,
    open: () => Promise.resolve({ action: 'NOCHANGE' }),
  }),
})
export abstract class SettlementDialog {
  abstract readonly available: boolean;
  abstract open(orderInfo: OrderRecord): Promise<SettlementResult>;
}
