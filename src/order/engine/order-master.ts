import type { Currency, DiscountDefinition, Floor, Season } from '../../core/records/master-data.ts';
import type { ProductModifierRule } from '../../core/records/menu-records.ts';
import type { RatePlanOverride, TerminalConfig } from '../../core/records/outlet-records.ts';
import type { DeviceRecord } from '../../core/records/session-records.ts';
import type { ChargeRate, OrderTypeName, TaxRate } from './order-record.ts';

/**
 * All that the arithmetic knows of the world. The application backs it with the record store, the server
 * with its tables. The engine asks at each use and never changes what it is given.
 */
export interface OrderMaster {
  taxGroup(id: string): { taxlist: readonly TaxRate[] } | undefined;
  extraCharge(id: string): ChargeRate | undefined;
  /** Digits of the base currency. */
  readonly digits: number;
  /** The company's round-off rule for new orders; empty: none. */
  readonly roundOff: string;
  readonly userId: string;
  /** The working date with the time of day, YYYY-MM-DD HH:MM:SS. Asked for every line: keep it cheap. */
  now(): string;
  /** It is past midnight, and the working date still that of the evening. */
  isLate?(): boolean;
  /** A change code that no other part has. */
  hashCode(): number;

  // Needed only where orders are taken; without them nothing of the kind is configured.
  discounts?(): readonly DiscountDefinition[];
  currency?(id: string): Pick<Currency, 'exchangerate1' | 'exchangerate2'> | undefined;
  /** Comma-separated ids of the charges that every new order of the type gets. */
  automaticCharges?(orderType: OrderTypeName): string | undefined;
  modifierRules?(productId: string): readonly ProductModifierRule[];
}

/** What decides the rate plan. */
export interface RatePlanMaster extends Pick<OrderMaster, 'now' | 'isLate'> {
  readonly terminal: Partial<TerminalConfig> | undefined;
  readonly seasons: Readonly<Record<string, Season>>;
  readonly floors: readonly Floor[];
  readonly ratePlanOverride: Partial<RatePlanOverride> | undefined;
}

/** What a device adds in order to open and number orders. */
export interface DeviceMaster extends OrderMaster, RatePlanMaster {
  /** "web", "android", "ios" or "electron". */
  readonly platform: string;
  /** The signed-in user's own waiter; empty: none. */
  readonly waiterId: string;
  /** "1" while the back office gives the order numbers. */
  readonly centralNumbering: string;
  readonly device: Partial<DeviceRecord> | undefined;
  /** Keeps the next order number and notes that the back office has yet to hear of it. */
  storeCounter(next: number): void;
  newClientKey(): string;
  /** For the usage statistics. */
  noteNewOrder(orderType: OrderTypeName): void;
}
