import type { Id } from '../../core/records/values.ts';

export interface SocketEvent<Data = unknown> {
  event: string;
  data: Data;
}

export interface DineInRefresh {
  outletUnkID: Id;
  floorUnkID?: Id;
  tableUnkID?: Id;
}

/** A signed-in user as the presence server knows them. */
export interface OutletUser {
  id: Id;
  socketname: string;
  outletunkid: Id;
  logindatetime: string;
  /** The device's name, or "Browser". */
  login_from: string;
}

/** An outlet and the terminal that prints for it; the empty text for none. */
export interface CloudPrintLink {
  outletunkid: Id;
  terminalunkid: Id;
}

export interface CloudPrintJob {
  type?: string;
  /** An order; for "miniReport" its HTML. */
  printData?: unknown;
  isReprint?: boolean;
  printOnCaptainPrinter?: boolean;
  /** The printing terminal sends it back once it has the job. */
  mark?: string;
  printedby?: string;
}

/** What a payment gateway says of a sale; the settlement knows its other members. */
export interface PaymentNotice {
  cmnpgtransactionid: string;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    'socket:connected': undefined;
    /** A manager wants to end this user's shift, or has ended it. */
    'shift:end-wanted': undefined;
    'socket:disconnected': undefined;
    /** Another terminal has changed saved orders of this outlet. */
    'socket:ordersChanged': undefined;
    /** Somebody has signed in or out: `SocketService.userlist` is new. */
    refreshShiftList: undefined;
    /** The gateway's page has been closed already. */
    'socket:pgNotification': PaymentNotice;
  }
}
