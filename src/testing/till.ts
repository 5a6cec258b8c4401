import type { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { DatabaseService } from '../core/database/database.service.ts';
import { DateTimeUtil } from '../core/dates/date-time-util.ts';
import { OrderTypeCode } from '../core/enumerations.ts';
import { EventBus } from '../core/event-bus.ts';
import { NetworkStatusService } from '../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../core/records/master-data.ts';
import type { MenuProduct } from '../core/records/menu-records.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { OrderSyncService } from '../core/sync/order-sync.service.ts';
import { demo } from './back-office.ts';
import { allClosed } from './dialog-gestures.ts';
import { signIn } from './sign-in.ts';
import { AlertService } from '../ui/alert/alert.service.ts';
import { ModalService } from '../ui/modal/modal.service.ts';
import { OrderItemModel } from '../order/engine/order-item-model.ts';
import type { OrderRecord, PaymentLine } from '../order/engine/order-record.ts';
import { OrderService } from '../order/order.service.ts';
import { OrderPrinter } from '../order/ports.ts';
import { storedMaster } from '../order/stored-master.ts';
import { orderParams, paymentFactory } from '../order/order-arithmetic.ts';

export type StoredFolio = OrderRecord & {
  foliounkid: string;
  state: string;
  day: string;
  voided?: { user: string };
};

/** Who gives the orders' numbers. */
export const HOUSES = {
  device: { manageordno: '0', centralizedorderno: '0', platform: 'electron' },
  'back office': { manageordno: '1', centralizedorderno: '1', platform: 'electron' },
  'back office, on the web': { manageordno: '1', centralizedorderno: '0', platform: 'web' },
};
export type House = keyof typeof HOUSES;

const GUEST_EVENTS = ['ONORDERPLACEMENT', 'ONORDERSETTLEMENT', 'ONVOIDORDER'];

/** A signed-in terminal of the kitchen outlet, on fresh demo data, with a printer that takes notes. */
export class Till {
  readonly printed: string[] = [];
  orderOp!: OrderService;
  storage!: StorageService;
  database!: DatabaseService;
  private product!: MenuProduct;

  static async open(user = 'manager', providers: Provider[] = []): Promise<Till> {
    const till = new Till();
    await demo('reset', {});
    TestBed.configureTestingModule({
      providers: [{ provide: OrderPrinter, useValue: till.printer }, ...providers],
    });
    await signIn(user, { outlet: 'Kitchen' });
    // The ping beside a slow request would end a `setOnline(false)` that comes before its answer.
    TestBed.inject(NetworkStatusService).timing.patience = 60_000;
    till.orderOp = TestBed.inject(OrderService);
    till.storage = TestBed.inject(StorageService);
    till.database = TestBed.inject(DatabaseService);
    [till.product] = await demo<MenuProduct[]>('table/product?SKU=LAST3');
    till.storage.add(
      'notificationList',
      GUEST_EVENTS.map((eventname) => {
        return { eventname, notificationthrough: 'SMS', outletunkid: '', messagebody: 'Order {orderno}' };
      }),
    );
    await till.database.truncateOrder();
    return till;
  }

  static async openIn(house: House): Promise<Till> {
    const { platform, ...numbers } = HOUSES[house];
    Object.assign(globalThis, { PLATFORM: platform });
    const till = await Till.open();
    till.storage.add('selectedTerminal', { ...till.storage.read('selectedTerminal')!, ...numbers });
    till.storage.add('manage-centralize-order', numbers.centralizedorderno as '0' | '1');
    return till;
  }

  /** A numbered order with one line, not yet saved. */
  async take(quantity = 1, type: number = OrderTypeCode.TakeAway): Promise<OrderRecord> {
    const order = await this.orderOp.initNewOrder(type);
    Object.assign(order.guestdata, orderParams.getTimingAndNumberForNewOrder());
    return this.addLine(order, quantity);
  }

  addLine(order: OrderRecord, quantity = 1): OrderRecord {
    order.orderdata.push(new OrderItemModel(storedMaster).prepareItem({ ...this.product, quantity }));
    order.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    this.orderOp.calculateOrderAmount(order);
    return order;
  }

  tender(shortcode: string): PaymentTypeRecord {
    const type = Object.values(this.storage.read('APP_paymenttype') ?? {}).find(
      (row) => row.shortcode === shortcode,
    );
    if (!type) throw new Error(`There is no payment type ${shortcode}`);
    return { ...type };
  }

  /** Pays what is due, unless `more` has an amount. */
  pay(order: OrderRecord, shortcode = 'CASH', more: Partial<PaymentLine> = {}): OrderRecord {
    const amount = this.orderOp.calculateOrderAmount(order).baldue;
    const payment = paymentFactory.initPaymentObj({ ...this.tender(shortcode), amount, baldue: '0.0000' });
    order.paymentdata.push({ ...payment, add: 0, ...more });
    order.guestdata.generateReceiptNo = 1;
    return order;
  }

  async save(order: OrderRecord): Promise<OrderRecord> {
    const result = await this.orderOp.finishOrder([order]);
    if (result.status !== 'success') throw new Error(`The save was answered "${result.status}"`);
    return result.data;
  }

  setOnline(online: boolean): void {
    this.storage.addRaw('isoffline', String(!online));
    this.storage.add('noInternetAccess', !online);
  }

  /** A whole run: one that is under way may have missed the last change. */
  async synchronise(expected: 'done' | 'error' = 'done'): Promise<void> {
    this.setOnline(true);
    const syncService = TestBed.inject(OrderSyncService);
    await expect.poll(() => syncService.getSyncingStatus()).toBe(false);
    const outcome = await new Promise((resolve) => {
      TestBed.inject(EventBus).subscribe('app:callFromSyncService', ({ action }) => resolve(action));
      syncService.startSyncProcess('manual');
    });
    expect(outcome === 'error' ? outcome : 'done').toBe(expected);
  }

  private get printer(): OrderPrinter {
    const note = (what: string) => () => void this.printed.push(what);
    return {
      printingWrapper: (operation) => void this.printed.push(operation),
      printKot: note('kot'),
      printCheckersKot: note('checker'),
      printLabels: note('labels'),
      openCashDrawer: note('drawer'),
      warmUp: () => undefined,
    };
  }
}

/** For `afterEach`. Also fails the test that leaves a loader up. */
export async function closeTill(): Promise<void> {
  TestBed.inject(ModalService).dismissAllOpenModel();
  TestBed.inject(AlertService).popAlert();
  await allClosed();
  await TestBed.inject(DatabaseService).truncateOrder();
  await demo('reset', {});
}

/** What the back office holds under the order's client key. */
export const foliosOf = ({ guestdata }: OrderRecord) =>
  demo<StoredFolio[]>(`table/folio?guestunkid=${guestdata.guestunkid}`);

export async function requestsTo<Args = Record<string, unknown>>(path: string): Promise<Args[]> {
  return (await demo<{ args: Args }[]>(`requests?path=${path}`)).map((request) => request.args);
}

/** The events of the text messages that have gone out. */
export async function guestMessages(): Promise<string[]> {
  const messages = await demo<{ channel: string; subject: string }[]>('outbox');
  return messages.filter((message) => message.channel === 'SMS').map((message) => message.subject);
}

export const fault = (path: string, kind: string, more: object = {}) =>
  demo('faults', { path, kind, ...more });

export const refuseOnce = (path: string, message: string, more: object = {}) =>
  fault(path, 'reply', { reply: { status: 'error', statusCode: 400, message }, ...more });

/** From here on, all that this page has noted is so much older. */
export function letTimePass(ms: number): void {
  const clock = vi.spyOn(performance, 'now');
  clock.mockImplementation(() => Performance.prototype.now.call(performance) + ms);
  onTestFinished(() => clock.mockRestore());
}
