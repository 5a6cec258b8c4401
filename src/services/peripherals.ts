/** The devices around a terminal. Each class has none of them, until `app.providers.ts` names the real one. */
import { Injectable } from '@angular/core';
import type { PeripheralDevice } from '../core/records/master-data.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';

declare module '../core/event-bus.ts' {
  interface AppEvents {
    'cds:connection-status': { connected: boolean };
  }
}

const nothing = (): void => undefined;

/** The screen that shows the guest the order. It publishes `cds:connection-status`. */
@Injectable({ providedIn: 'root', useFactory: () => new NoCustomerDisplay() })
export abstract class CustomerDisplayService {
  abstract readonly available: boolean;
  /** Connects, unless it is connected. */
  abstract initialize(): void;
  abstract disconnectCDS(): void;
  /** False only when a display is set up and can't be reached. */
  abstract getCDSConnectionStatus(): boolean;
  abstract sendOrderDetailToCDS(order: OrderRecord): void;
  abstract orderSettled(order: OrderRecord, changeDue?: object): void;
  abstract orderClosed(): void;
}

class NoCustomerDisplay implements CustomerDisplayService {
  readonly available = false;
  readonly initialize = nothing;
  readonly disconnectCDS = nothing;
  readonly getCDSConnectionStatus = () => true;
  readonly sendOrderDetailToCDS = nothing;
  readonly orderSettled = nothing;
  readonly orderClosed = nothing;
}

/** The two rows of text on a pole at the desktop's till. */
@Injectable({ providedIn: 'root', useFactory: () => new NoPoleDisplay() })
export abstract class PoleDisplayService {
  abstract readonly isDisplayConnected: boolean;
  /** Takes the stored `pole-display-connection`. */
  abstract updateStatus(state: string): void;
  abstract setPoleDisplay(devices: readonly PeripheralDevice[]): void;
  /** With `pause` the text stays for two seconds, whatever comes next. */
  abstract displayOnPole(firstRow: string, secondRow?: string, pause?: boolean): void;
  abstract showWelcomeMsg(): void;
  abstract showDisplayText(): void;
  abstract showThankYou(): void;
}

class NoPoleDisplay implements PoleDisplayService {
  readonly isDisplayConnected = false;
  readonly updateStatus = nothing;
  readonly setPoleDisplay = nothing;
  readonly displayOnPole = nothing;
  readonly showWelcomeMsg = nothing;
  readonly showDisplayText = nothing;
  readonly showThankYou = nothing;
}

/** The terminal's print settings. */
@Injectable({ providedIn: 'root', useFactory: (): PeripheralService => ({ checkCloudPrintStatus: nothing }) })
export abstract class PeripheralService {
  /** Finds out whether this terminal can print through the outlet's print server, and warns if not. */
  abstract checkCloudPrintStatus(): void;
}
