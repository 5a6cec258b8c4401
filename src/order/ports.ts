/** What orders need of the layers above; `app.providers.ts` names who answers. */
import type { OrderRecord, PaymentLine } from './engine/order-record.ts';

export type PrintOperation = 'saveOrder' | 'settleOrder' | 'voidOrder' | 'printOrder';

/**
 * Tickets, receipts and the cash drawer. Nobody waits for a print: the printer reports its own failures.
 * The first calls run once it is loaded, so hand it a copy of an order that goes on changing.
 */
export abstract class OrderPrinter {
  /** Prints what the terminal's switches ask for after that operation; `printOnSettle` forces the receipt. */
  abstract printingWrapper(operation: PrintOperation, order: OrderRecord, printOnSettle?: boolean): void;
  abstract printKot(order: OrderRecord, isReprint: boolean, printOnCaptainPrinter?: boolean): void;
  abstract printCheckersKot(order: OrderRecord): void;
  abstract printLabels(order: OrderRecord, isReprint?: boolean): void;
  abstract openCashDrawer(): void;
  /** Loads what a kitchen ticket needs, while the save that will ask for one is on its way. Ends once it can be told. */
  abstract warmUp(): void | Promise<void>;
}

export type TicketPrinter = Pick<OrderPrinter, 'printKot' | 'printCheckersKot' | 'printLabels'>;

/** Card payments that a gateway took. */
export abstract class CardRefunds {
  /** Whether the money went back to the card. */
  abstract refund(order: OrderRecord, payment: PaymentLine): Promise<boolean>;
}

export interface FiscalResult {
  type: 'Fiscal' | 'NonFiscal';
  /** The device's reply, where one was asked. */
  data: unknown;
}

/** Those of the terminal, which print for the tax office. */
export abstract class FiscalPrinters {
  /** Prints the order's voucher; rejects when the printer fails. */
  abstract callingFun(order: OrderRecord): Promise<FiscalResult>;
  /** Has the back office keep the answer, or what stands for one that never came. False while it can't be reached. */
  abstract keepAnswer(order: OrderRecord, answer: unknown): Promise<boolean>;
}

/** The presence socket, over which the outlet's other terminals hear of a change. */
export abstract class OutletChannel {
  abstract connect(): Promise<void>;
  abstract disconnect(): void;
  abstract emitEvent(event: string, data?: object): void;
  /** Sends a print job to the outlet's print server, if that is there; that one sends back its result. */
  abstract notifyForCloudPrint(job: object): Promise<boolean>;
  abstract getPrintResponse(result: object): void;
  /** Asks whether the print server is there; the answer is `cloudprint:update-cloudprint-name`. */
  abstract getCloudPrintUsers(caller: string): Promise<unknown>;
}

export interface ContactlessStatus {
  status: 'SETTLED' | 'MODIFIED' | 'REJECTED';
  device_id?: string;
  queueunkid?: string;
  orderInfo?: OrderRecord;
  orderNo?: string;
  display_order_no?: string;
}

/** The channels of online orders, one of which leads to the phone of a guest who ordered at the table. */
export abstract class GuestChannel {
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

/** A screen whose order has unsaved changes. For a card or a room the settlement sends that order itself. */
export interface OrderKeeper {
  /** Gives a new order its key and number, so that they outlast a reload. */
  prepareSave(): Promise<void>;
  /** The order has been saved for a card payment, and the dialog goes on. */
  saved(sent: OrderRecord, saved: OrderRecord): void;
}

export interface SettlementStart {
  /** With the order type's own tender, also where that has questions first. */
  byDefault?: boolean;
}

/** A payment gateway's verdict. */
export interface GatewayResult {
  cmnpgtransactionid?: string;
  paymentgatewayname?: string;
  amount?: number | string;
  folioUnkId?: number | string;
  /** "SUCCESS" or "FAIL". */
  status?: string;
  responseMsg?: string;
  settleOrderWithPrint?: boolean | number | string;
}

/** The dialog in which payments are entered. */
export abstract class SettlementDialog {
  /** Rejects without a reason when a gateway's verdict or a logout has closed it. */
  abstract open(
    orderInfo: OrderRecord,
    keeper?: OrderKeeper,
    start?: SettlementStart,
  ): Promise<SettlementResult>;
  abstract showGatewayResult(result: GatewayResult): void;
  /** After the start: loads the dialog, and tells what became of a payment that the last run left open. */
  abstract prepare(): Promise<void>;
}
