import { TestBed } from '@angular/core/testing';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { blankOrder, type OrderHeader, type PaymentLine } from '../../order/engine/order-record.ts';
import type { ShellBridge } from '../../platform/native-bridges.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { CustomerDisplayService } from './customer-display.service.ts';
import { PoleDisplayService } from './pole-display.service.ts';

let sent: [string, Record<string, string>][];
let listeners: Map<string, (payload: unknown) => void>;
const fromShell = (channel: string, payload?: object) => listeners.get(channel)?.(payload);

beforeEach(async () => {
  await signIn('manager');
  sent = [];
  listeners = new Map();
  vi.stubGlobal('desktopShell', {
    send: (channel, payload) => sent.push([channel, payload as never]),
    on: (channel, listener) => listeners.set(channel, listener) && (() => listeners.delete(channel)),
  } satisfies ShellBridge);
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

describe('the customer display', () => {
  let cds: CustomerDisplayService;
  let told: unknown[];

  beforeEach(() => {
    told = [];
    const zqAlert = TestBed.inject(AlertService);
    vi.spyOn(zqAlert, 'showNotification').mockReturnValue();
    vi.spyOn(zqAlert, 'showAlertMessage').mockResolvedValue(true);
    vi.spyOn(zqAlert, 'showNotificationWithButton').mockImplementation((message) => {
      told.push(/\d\d:\d\d/.exec(message)?.[0] ?? 'given up');
      const [done, never] = [() => Promise.resolve(), () => new Promise<void>(vi.fn())];
      return { present: done, dismiss: done, setMessage: vi.fn(), onDidDismiss: never };
    });
    TestBed.inject(EventBus).subscribe('cds:connection-status', ({ connected }) => told.push(connected));
    new StorageService().add('APP_terminalMapping', [
      { devicetype: 'CUSTOMERDISPLAY', deviceip: '127.0.0.1', deviceport: '9' },
    ]);
    cds = TestBed.inject(CustomerDisplayService);
    cds.initialize();
  });

  it('is tried three times in all, each time later', () => {
    for (const event of [
      'cds-connection-error',
      'cds-connected',
      'cds-connection-closed',
      'cds-connection-error',
      'cds-connection-error',
    ]) {
      fromShell(event);
      vi.advanceTimersByTime(20_000);
    }
    expect(told).toEqual(['00:10', true, '00:10', '00:20', 'given up', false]);
    expect(sent.filter(([channel]) => channel === 'connect-cds-server')).toHaveLength(4);
    expect(cds.getCDSConnectionStatus()).toBe(false);
  });

  it('is given up at once when it serves another terminal', () => {
    fromShell('cds-connected');
    fromShell('cds-new-message', { message: new TextEncoder().encode('{"event":"CDSINUSE"}\0\0') });
    fromShell('cds-connection-closed');
    expect(told).toEqual([true, false, 'given up', false]);
  });

  it('is taken over from another terminal, though the end of the refused connection is told late', () => {
    fromShell('cds-connected');
    fromShell('cds-new-message', { message: new TextEncoder().encode('{"event":"CDSINUSE"}') });
    cds.initialize();
    fromShell('cds-connection-closed');
    fromShell('cds-connected');
    expect(told).toEqual([true, false, true]);
    expect(cds.getCDSConnectionStatus()).toBe(true);
  });

  it('is not tried again after a logout', () => {
    fromShell('cds-connection-error');
    cds.disconnectCDS();
    vi.advanceTimersByTime(60_000);
    expect(sent).toEqual([['connect-cds-server', { ip: '127.0.0.1', port: 9 }]]);
  });

  it('gets an unchanged order again only after a close or a new connection', () => {
    const order = blankOrder({ type: 2 } as OrderHeader);
    const show = () => cds.sendOrderDetailToCDS(order);
    const reconnect = () => [
      fromShell('cds-connection-closed'),
      vi.advanceTimersByTime(10_000),
      fromShell('cds-connected'),
    ];
    for (const step of [
      show,
      () => fromShell('cds-connected'),
      show,
      show,
      () => cds.orderClosed(),
      show,
      reconnect,
      show,
    ])
      step();
    const events = sent.flatMap(([, { data }]) =>
      data ? (JSON.parse(data) as { event: string }).event : [],
    );
    expect(events).toEqual(['order-detail', 'order-closed', 'order-detail', 'order-detail']);
  });

  it('leaves the change in sight for three seconds, or until the next order has an item', () => {
    const order = (...orderdata: object[]) =>
      ({ ...blankOrder({ type: 2 } as OrderHeader), orderdata }) as never;
    const payment: Partial<PaymentLine> = { amount: 20, type: 'Cash' };
    const paid = { ...blankOrder({ type: 2 } as OrderHeader), paymentdata: [payment as PaymentLine] };
    const tea = {
      product_name: 'Tea',
      quantity: 1,
      printon_receipt: '1',
      tax: [],
      discount: [],
      modifier: [],
    };
    const shown = () =>
      sent.splice(0).flatMap(([, { data }]) => (data ? (JSON.parse(data) as { event: string }).event : []));
    const settle = () => {
      cds.orderSettled(paid, {});
      cds.orderClosed();
      cds.sendOrderDetailToCDS(order());
      expect(shown()).toEqual(['order-settled']);
    };
    fromShell('cds-connected');
    settle();
    vi.advanceTimersByTime(3000);
    expect(shown()).toEqual(['order-closed', 'order-detail']);
    settle();
    cds.sendOrderDetailToCDS(order(tea));
    expect(shown()).toEqual(['order-closed', 'order-detail']);
    settle();
    cds.disconnectCDS();
    expect(shown()).toEqual(['order-closed', 'order-detail']);
  });
});

it('the pole holds its thanks for two seconds, then shows the last thing asked for, or its idle text', () => {
  const pole = TestBed.inject(PoleDisplayService);
  pole.showWelcomeMsg();
  pole.updateStatus('connected');
  pole.setPoleDisplay([{ devicetype: 'POLEDISPLAY', thankYouMsg: 'Ciao' }]);
  pole.showThankYou();
  pole.displayOnPole('Soup');
  pole.displayOnPole('Tea');
  vi.advanceTimersByTime(2000);
  pole.showThankYou();
  vi.advanceTimersByTime(2000);
  expect(sent.map(([, { firstRow }]) => firstRow)).toEqual(['Ciao', 'Tea', 'Ciao', 'Tavlo Veltra']);
});
