import type { HubOrder } from './hub-order.ts';

/** The dialogs that show an online order. Each call ends when its dialog has closed, in whatever way. */
export abstract class OrderDetails {
  /** A marketplace's or a call order in the large dialog, a guest's on the whole screen. */
  abstract show(order: HubOrder, size: 'large' | 'full'): Promise<void>;
  abstract showVoided(order: HubOrder): Promise<void>;
}
