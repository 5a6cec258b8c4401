import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { NO_SESSION, RequestError } from '../core/api/server-reply.ts';
import { EventBus } from '../core/event-bus.ts';
import { OrderApiService } from '../order/api/order-api.service.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { BluetoothSerial } from '../platform/printing/bluetooth-serial.ts';
import { SystemPrint } from '../platform/printing/system-print.ts';
import { backOfficeUrl, demo } from '../testing/back-office.ts';
import { button, pause } from '../testing/dialog-gestures.ts';
import { closeTill, foliosOf, requestsTo, Till } from '../testing/till.ts';
import { AlertService } from '../ui/alert/alert.service.ts';
import { Notices } from '../ui/alert/notices.ts';
import { ManagerGate } from '../ui/manager/manager-gate.ts';
import type { ManagerApproval } from '../ui/manager/manager-check.ts';
import type { HandedPrint } from './cloud-print.ts';
import { CustomBillService } from './custom-bill.service.ts';
import { layoutText, row } from './engine/layouts.ts';
import { NotedTickets } from './noted-tickets.ts';
import { PrintService } from './print.service.ts';

const KITCHEN = {
  connectiontype: 'NETWORKPRINTING',
  deviceip: '127.0.0.1',
  isTextPrint: true,
  totalCharacters: '32',
};
const BAR = { ...KITCHEN, deviceip: '127.0.0.2' };
const TICKETS = { devicetype: 'KOTPRINTER', deviceunkid: 'K', kottemplate: '1' };
const BILLS = { devicetype: 'RECEIPTPRINTER', takeawayreceipttemplate: '2', takeawayguestchecktemplate: '3' };
const REPORT = `<html><p style="width:250px;" onclick="x()">Shift 7</p></html>`;

let till: Till;
let service: PrintService;
let order: OrderRecord;
/** Notices and alerts. */
let told: string[];

const printed = async () =>
  (await demo<{ printer: string; text: string; drawer: boolean }[]>('printed')).map(
    ({ printer, text, drawer }) => `${printer}: ${drawer ? 'drawer' : text.replace(/\s+/g, ' ').trim()}`,
  );
const attach = (...devices: { devicetype: string; [field: string]: unknown }[]) =>
  till.storage.add('APP_terminalMapping', devices);
const shown = (words: string) => expect.poll(() => told.join('\n')).toContain(words);

beforeEach(async () => {
  till = await Till.open();
  told = [];
  vi.spyOn(TestBed.inject(Notices), 'flash').mockImplementation((words) =>
    Promise.resolve(void told.push(words)),
  );
  vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockImplementation((_, words) => {
    told.push(words);
    return Promise.resolve(true);
  });
  service = TestBed.inject(PrintService);
  order = await till.take(2);
  Object.assign(order.orderdata[0], { product_name: 'Pie', kotunkid: 'K', remark: 'hot\x1bp\x00\x19ú' });
  till.storage.add('APP_printingtemplates', {
    1: { jsondata: layoutText({ ITEMDETAIL: [row('{qty} {itemname} {preparationremark}')] }) },
    2: {
      type: 'RECEIPT',
      jsondata: layoutText({
        HEADER: [row('COPY', {}, { duplicatePrintSetting: true })],
        FOOTER: [row('Receipt {receipt_print_counter}<script>x()</script>')],
      }),
    },
    3: { jsondata: layoutText({ FOOTER: [row('Check {guestcheck_print_counter}')] }) },
    4: { jsondata: '{broken' },
  });
});

afterEach(async () => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  await closeTill();
});

it('prints on the other network printers when one is off or its template is broken, and opens no drawer', async () => {
  await demo('printers', { name: 'Kitchen', state: 'off' });
  attach(
    { ...TICKETS, ...KITCHEN },
    { ...TICKETS, ...BAR, devicename: 'Grill', kottemplate: '4' },
    { ...TICKETS, devicename: 'Attic', connectiontype: 'PIGEON' },
    { ...TICKETS, ...BAR },
  );
  void service.printKot(order, false, true);
  order.orderdata.length = 0;
  await expect.poll(printed).toEqual(['Bar: 2 Pie hot p ú']);
  await expect
    .poll(() => told)
    .toEqual([
      'Grill: error while creating print data',
      'Attic: we are unable to connect to the printer with the provided details',
      '127.0.0.1: we are unable to connect to the printer with the provided details',
    ]);
});

it('prints once what was noted while it was being loaded, also where that page has died', async () => {
  attach({ ...TICKETS, ...KITCHEN });
  const noted = TestBed.inject(NotedTickets);
  noted.printKot(structuredClone(order), false, true);
  await Promise.all([service.resume(), service.printKot(order, false, true)]);
  await expect.poll(printed).toEqual(['Kitchen: 2 Pie hot p ú']);
  order.orderdata[0].quantity = 3;
  noted.printKot(order, false, true);
  await service.resume();
  await expect.poll(printed).toEqual(['Kitchen: 2 Pie hot p ú', 'Kitchen: 3 Pie hot p ú']);
});

it('sends a text printer a picture of what its own letters cannot write', async () => {
  const { hostname, port } = new URL(backOfficeUrl);
  attach(
    { ...TICKETS, ...BAR },
    { ...TICKETS, connectiontype: 'ETHERNET', deviceip: hostname, deviceport: port },
  );
  Object.assign(order.orderdata[0], { product_name: 'Чай', remark: '' });
  await service.printKot(order, false);
  const tickets = async () =>
    (await demo<{ printer: string; text: string; picture: string }[]>('printed'))
      .map(({ printer, text, picture }) => [printer, text.trim(), !!picture])
      .sort();
  // A picture over ePOS has no words beside it.
  await expect.poll(tickets).toEqual([
    ['Bar', '2 Чай', true],
    ['Kitchen', '', true],
  ]);
});

it('names a cash drawer that it cannot reach, but not on the web', async () => {
  await demo('printers', { name: 'Kitchen', state: 'off' });
  attach({ ...KITCHEN, devicetype: 'CASHDRAWER' });
  for (const platform of ['web', 'electron']) {
    vi.stubGlobal('PLATFORM', platform);
    service.openCashDrawer();
  }
  await shown('127.0.0.1: we are unable to connect');
  expect(told).toHaveLength(1);
});

it('hands a job over when a slow decision says so, tells of one that is dropped, and answers a sender', async () => {
  attach({ ...TICKETS, ...KITCHEN });
  const events = TestBed.inject(EventBus);
  const sent: object[] = [];
  let decision: boolean | 'not active' = true;
  let isTold = false;
  events.subscribe('cloudprint:cloudprint-data', (job) => sent.push(job));
  events.subscribe('cloudprint:cloudprint-response', (reply) => sent.push(reply));
  events.subscribe('cloudprint:cloudprint-status', (print) =>
    print?.waitUntil(
      pause(1200).then(() => {
        till.storage.add('cloudPrintStatus', decision);
        return isTold && decision;
      }),
    ),
  );
  await service.printKot(order, true);
  decision = 'not active';
  await service.printKot(order, true);
  await shown('be reached');
  expect(await printed()).toEqual([]);
  [isTold, told] = [true, []];
  await service.printKot(order, true);
  expect(told.join()).not.toContain('be reached');

  decision = false;
  const number = order.guestdata.display_order_no;
  await service.printReceived({ type: 'guestCheck', printData: order }, 'T2');
  expect(sent).toMatchObject([
    {
      type: 'kot',
      isReprint: true,
      printOnCaptainPrinter: false,
      printData: { orderdata: [{ quantity: 2 }] },
    },
    {
      sender: 'T2',
      message: expect.stringContaining(`${number}: Please configure Guest Check template`) as string,
    },
  ]);
});

describe('without printers, through the print server', () => {
  let handed: HandedPrint[];
  let isConnected: boolean;
  let answers: boolean;
  const notPrinted = page.getByText('Not printed');
  const answer = ({ mark }: HandedPrint) => service.hearsOfOwnJob(`taken:${mark!}`);

  beforeEach(() => {
    [handed, isConnected, answers] = [[], true, false];
    till.storage.addAll({
      peripheralEnable: 1,
      selectedTerminal: { ...till.storage.read('selectedTerminal')!, cloudserver_terminalunkid: '99' },
      appSetting: { ...till.storage.read('appSetting')!, print_via_cloudserver: 1 },
    });
    TestBed.inject(EventBus).subscribe('cloudprint:cloudprint-data', (job) => {
      handed.push(job as unknown as HandedPrint);
      job.waitUntil(Promise.resolve(isConnected));
      if (answers) answer(handed.at(-1)!);
    });
  });

  it('hands a job over before anything is decided, and lists one that was not sent until it is printed anew', async () => {
    isConnected = false;
    await service.printKot(order, false, true);
    await expect.element(notPrinted).toBeVisible();
    isConnected = true;
    await service.printKot(order, true);
    await expect.element(notPrinted).not.toBeInTheDocument();

    isConnected = false;
    await service.printGuestCheck(order);
    await expect.element(notPrinted).toBeVisible();
    isConnected = true;
    await service.printGuestCheck(order);
    await expect.element(notPrinted).not.toBeInTheDocument();
    const [, , failed, again] = handed;
    expect(again.mark).toBe(failed.mark);

    // With one more dish it is another bill, or a slow server would take it for the one that it has.
    isConnected = false;
    await service.printGuestCheck(order);
    isConnected = true;
    await service.printGuestCheck(till.addLine(order));
    await expect.element(notPrinted).not.toBeInTheDocument();
    const [small, grown] = handed.slice(-2);
    expect(grown.mark).not.toBe(small.mark);
  });

  it('asks a server for an answer before the first ticket, which then waits for its own', async () => {
    answers = true;
    TestBed.inject(EventBus).publish('cloudprint:update-cloudprint-name', { status: 'active' });
    await expect.poll(() => handed).toHaveLength(1);
    answers = false;
    await service.printKot(order, false, true);
    await expect.element(notPrinted).toBeVisible();

    // Another outlet has another one.
    const terminal = till.storage.read('selectedTerminal')!;
    till.storage.add('selectedTerminal', { ...terminal, cloudserver_terminalunkid: '98' });
    TestBed.inject(EventBus).publish('cloudprint:update-cloudprint-name', { status: 'active' });
    await expect.poll(() => handed.at(-1)).toMatchObject({ type: 'greeting' });
  });

  it('marks what is wanted the day after, when the server no longer knows whether it has printed it', async () => {
    isConnected = false;
    await service.printKot(order, false, true);
    const now = Date.now();
    vi.spyOn(Date, 'now').mockImplementation(() => now + 23 * 3_600_000);
    isConnected = true;
    await button('Print').click();
    await expect.poll(() => handed).toMatchObject([{}, { printData: { isRepeat: true } }]);
    expect(handed[0]).not.toMatchObject(handed[1]);
    expect(handed[1].mark).toBe(handed[0].mark);
  });

  it('asks nobody again about labels and the pass where the server has no such printers', async () => {
    const jsondata = JSON.stringify([{ devicetype: 'KOTPRINTER' }]);
    till.storage.add('APP_terminal', [{ terminalunkid: '99', terminal_name: 'Bar', jsondata }]);
    isConnected = false;
    await Promise.all([
      service.printKot(order, false, true),
      service.printCheckersKot(order),
      service.printLabels(order),
    ]);
    await expect.element(notPrinted).toBeVisible();
    isConnected = true;
    await service.printKot(order, true);
    await expect.element(notPrinted).not.toBeInTheDocument();
  });

  it('hands over for the second time what is no reprint that somebody wants, so none is missed', async () => {
    await service.printLabels(order);
    await service.printKot(order, false, true);
    await service.printLabels(order);
    await service.printKot(order, false, true);
    const [, , ...again] = handed;
    expect(again).toMatchObject([{ isReprint: true }, { isReprint: true }]);

    // Now as the server, on which nothing of this order prints.
    till.storage.add('peripheralEnable', 0);
    attach({ ...TICKETS, ...KITCHEN, deviceunkid: 'Grill' });
    order.orderdata[0].printon_kot = 0;
    const replies: object[] = [];
    TestBed.inject(EventBus).subscribe('cloudprint:cloudprint-response', (reply) => replies.push(reply));
    for (const job of again) {
      const { orderdata } = order;
      const printData = { ...(job.printData as OrderRecord), orderdata };
      await service.printReceived({ ...job, printData } as HandedPrint, 'T2');
    }
    expect(replies).toEqual(again.map(({ mark }) => ({ sender: 'T2', message: `taken:${mark!}` })));
  });

  it('waits for the answer of a server that has given one, until that seems to have an older build', async () => {
    const printMore = () => service.printKot(till.addLine(order), false, true);
    await printMore();
    answers = true;
    await printMore();
    await expect.element(notPrinted).not.toBeInTheDocument();

    answers = false;
    await printMore();
    await expect.element(notPrinted).toBeVisible();
    answer(handed.at(-1)!);
    await expect.element(notPrinted).not.toBeInTheDocument();

    await printMore();
    const now = Date.now();
    vi.spyOn(Date, 'now').mockImplementation(() => now + 61_000);
    await printMore();
    await button('Not needed').click();
    await printMore();
    await expect.element(notPrinted).not.toBeInTheDocument();
  });
});

it('tells a sender that it has a job once that is on the disk, and marks what comes a second time', async () => {
  attach({ ...BILLS, ...KITCHEN });
  const replies: object[] = [];
  TestBed.inject(EventBus).subscribe('cloudprint:cloudprint-response', (reply) => replies.push(reply));
  let written!: () => void;
  vi.spyOn(till.storage, 'flush').mockReturnValueOnce(new Promise((resolve) => (written = resolve)));
  const job = { type: 'printReceipt', printData: order, mark: 'M1' } as const;
  const received = service.printReceived(job, 'T2');
  await pause(300);
  expect(replies).toEqual([]);
  expect(till.storage.read('printJournal')).toMatchObject([{ mark: 'M1' }]);
  written();
  await received;
  const receipt = expect.stringMatching(/^Kitchen: Receipt 1/) as string;
  await expect.poll(printed).toEqual([receipt]);
  // Its printer has the end of it, too.
  await expect
    .poll(() => till.storage.read('printJournal'))
    .toEqual([{ mark: 'M1', at: expect.any(Number) as number }]);
  await service.printReceived(job, 'T2');
  await expect.poll(printed).toEqual([receipt, expect.stringMatching(/^Kitchen: Re-print Receipt 1/)]);
  expect(replies).toEqual([1, 2].map(() => ({ sender: 'T2', message: 'taken:M1' })));
});

it('prints the bill that the switches ask for, and a copy only with the right or a manager', async () => {
  attach({ ...BILLS, ...KITCHEN });
  order = await till.save(order);
  const paid = till.pay(structuredClone(order));
  const none = { printOnSave: false, printGuestCheck: true, printOnSettle: false, printOnVoid: false };
  for (const operation of ['saveOrder', 'settleOrder', 'voidOrder'] as const) {
    await service.printingWrapper(operation, order, false, none);
  }
  await service.printingWrapper('saveOrder', order, false, { ...none, printOnSave: true });
  await service.printingWrapper('settleOrder', paid, true, none);

  const privilege = JSON.stringify({ privileges: ['83', '100'], order: ['83', '100'], report: [] });
  till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: '0', privilege });
  const ask = vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation').mockRejectedValue(undefined);
  await service.printingWrapper('printOrder', order, false, none);
  expect(await service.printingWrapper('generatePdf', paid)).toBeUndefined();
  expect([order, paid].map((one) => /Check|Receipt/.exec(service.generatePdf(one)!)?.[0])).toEqual([
    'Check',
    'Receipt',
  ]);
  expect(ask.mock.calls.map(([operation]) => operation)).toEqual(['ReprintGuestcheck', 'ReprintReceipt']);
  await expect
    .poll(printed)
    .toMatchObject(['Kitchen: Check 1', expect.stringMatching(/^Kitchen: Receipt 1/)]);
  await expect
    .poll(() => requestsTo('order/updatePrintCount'))
    .toMatchObject([
      { countertype: 'GUESTCHECK', counter: 1 },
      { countertype: 'RECEIPT', counter: 1 },
    ]);
});

it('takes a guest check for a copy only if one with the same sum has come out', async () => {
  attach({ ...BILLS, ...KITCHEN });
  const privilege = JSON.stringify({ privileges: ['83', '100'], order: ['83', '100'], report: [] });
  till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: '0', privilege });
  const ask = vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation');
  ask.mockResolvedValue({ userunkid: '1' } as ManagerApproval<unknown>);
  const switches = { printOnSave: true, printGuestCheck: false, printOnSettle: true, printOnVoid: false };
  const print = (one: OrderRecord) => service.printingWrapper('printOrder', one, false, switches);
  order = await till.save(order);
  await print(order);
  const grown = till.addLine(structuredClone(order));
  await print(grown);
  expect(ask).not.toHaveBeenCalled();

  await print(grown);
  const shrunk = { ...order, guestdata: grown.guestdata };
  await print(shrunk);
  expect(ask).toHaveBeenCalledTimes(2);
  await expect
    .poll(printed)
    .toEqual([
      expect.stringMatching(/^Kitchen: Receipt 1/),
      expect.stringMatching(/^Kitchen: Receipt 2/),
      expect.stringMatching(/^Kitchen: COPY Receipt 3/),
      expect.stringMatching(/^Kitchen: COPY Receipt 4/),
    ]);
});

it.each<[string, () => Promise<never>]>([
  ['as the line died', () => Promise.reject(new RequestError(0, 'No answer'))],
  ['as the session ended', () => Promise.resolve(NO_SESSION as never)],
])('counts a receipt that was printed %s', async (_, answer) => {
  attach({ ...BILLS, ...KITCHEN });
  const paid = await till.save(till.pay(order));
  const tell = vi.spyOn(TestBed.inject(OrderApiService), 'updatePrintCount');
  tell.mockImplementationOnce(answer);
  await service.printReceipt(paid);
  await expect.poll(() => tell).toHaveBeenCalled();
  TestBed.inject(EventBus).publish('app:InternetStatus', { action: 'networkStatus', data: 'online' });
  await expect.poll(() => foliosOf(paid)).toMatchObject([{ guestdata: { receipt_print_counter: 1 } }]);
});

it('prints and counts a guest check in a full storage', async () => {
  attach({ ...BILLS, ...KITCHEN });
  order = await till.save(order);
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await service.printGuestCheck(order);
  await expect.poll(printed).toEqual(['Kitchen: Check 1']);
  await expect.poll(() => requestsTo('order/updatePrintCount')).toMatchObject([{ counter: 1 }]);
  write.mockRestore();
});

describe('what has not come out', () => {
  const notPrinted = page.getByText('Not printed');
  const switchKitchen = (state: 'on' | 'off') => demo('printers', { name: 'Kitchen', state });
  const isBill = (words: string) => expect.stringMatching(new RegExp(`^Kitchen: ${words}`)) as string;
  const NO_CHECKS = { printOnSave: true, printGuestCheck: false, printOnSettle: true, printOnVoid: false };

  it('is no first print: neither a copy nor a manager, until the guest has his bill', async () => {
    attach({ ...BILLS, ...KITCHEN });
    const privilege = JSON.stringify({ privileges: ['83', '100'], order: ['83', '100'], report: [] });
    till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: '0', privilege });
    const ask = vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation').mockRejectedValue(undefined);
    const print = (one: OrderRecord) => service.printingWrapper('printOrder', one, false, NO_CHECKS);
    order = await till.save(order);
    const paid = till.pay(structuredClone(order));

    await switchKitchen('off');
    await print(order);
    await expect.element(notPrinted).toBeVisible();
    await switchKitchen('on');
    // Asked for again, it takes the place of the one in the notice.
    await print(order);
    await expect.element(notPrinted).not.toBeInTheDocument();
    await expect.poll(printed).toEqual([isBill('Receipt 1')]);

    // The bill was no receipt yet.
    await switchKitchen('off');
    await service.printingWrapper('settleOrder', paid, false, NO_CHECKS);
    await button('Not needed').click();
    await switchKitchen('on');
    expect(ask).not.toHaveBeenCalled();
    await print(paid);
    await expect.poll(printed).toEqual([isBill('Receipt 1'), isBill('Receipt 1')]);
    await print(paid);
    expect(ask.mock.calls.map(([operation]) => operation)).toEqual(['ReprintReceipt']);
    expect(await requestsTo('order/updatePrintCount')).toMatchObject([
      { countertype: 'GUESTCHECK', counter: 1 },
      { countertype: 'RECEIPT', counter: 1 },
    ]);
  });

  it('is none of the bills that are copied, though another one with more dishes took its place', async () => {
    attach({ ...BILLS, ...KITCHEN });
    const privilege = JSON.stringify({ privileges: ['83', '100'], order: ['83', '100'], report: [] });
    till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: '0', privilege });
    const ask = vi.spyOn(TestBed.inject(ManagerGate), 'managerConfirmation').mockRejectedValue(undefined);
    const print = (one: OrderRecord) => service.printingWrapper('printOrder', one, false, NO_CHECKS);
    order = await till.save(order);
    await switchKitchen('off');
    await print(order);
    await expect.element(notPrinted).toBeVisible();
    await switchKitchen('on');
    const grown = till.addLine(order);
    await print(grown);
    await expect.poll(printed).toEqual([isBill('Receipt 1')]);

    // Also after one that the guest has.
    await switchKitchen('off');
    const whole = till.addLine(grown);
    await print(whole);
    await expect.element(notPrinted).toBeVisible();
    await switchKitchen('on');
    await print(whole);
    await expect.poll(printed).toEqual([isBill('Receipt 1'), isBill('Receipt 2')]);
    expect(ask).not.toHaveBeenCalled();
    await print(whole);
    expect(ask.mock.calls.map(([operation]) => operation)).toEqual(['ReprintReceipt']);
  });

  it('waits for its answer, though the clock is put right by half a day, and a logout comes between', async () => {
    attach({ ...TICKETS, ...KITCHEN });
    await switchKitchen('off');
    await service.printKot(order, false);
    await expect.element(notPrinted).toBeVisible();
    await switchKitchen('on');
    const now = Date.now();
    vi.spyOn(Date, 'now').mockImplementation(() => now + 13 * 3_600_000);
    // The next user has given the password, but not yet chosen a terminal.
    till.storage.add('islogin', false);
    await button('Print').click();
    await expect.element(page.getByText(/after the next login/)).toBeVisible();
    expect(await printed()).toEqual([]);

    // This one has no printer in the kitchen.
    attach();
    till.storage.add('islogin', true);
    const noPrinter = `No printer for: ${order.guestdata.display_order_no}`;
    await service.resume();
    await shown(noPrinter);
    told = [];
    await button('Print').click();
    await shown(noPrinter);

    attach({ ...TICKETS, ...KITCHEN });
    await button('Print').click();
    await expect.poll(printed).toEqual([isBill('2 Pie')]);
    await expect.element(notPrinted).not.toBeInTheDocument();
  });

  it('is no longer missing once the same dishes were printed anew', async () => {
    attach({ ...TICKETS, ...KITCHEN });
    await switchKitchen('off');
    await service.printKot(order, false);
    await expect.element(notPrinted).toBeVisible();
    await switchKitchen('on');
    await service.printKot({ ...order, orderdata: [] }, true);
    await expect.element(notPrinted).toBeVisible();
    await service.printKot(order, true);
    await expect.element(notPrinted).not.toBeInTheDocument();
    expect(await printed()).toEqual([isBill('2 Pie')]);
  });

  it('is told, where a dish has no printer, or the way through the print server is switched off', async () => {
    attach({ ...TICKETS, ...KITCHEN, deviceunkid: 'Grill' });
    await service.printKot(order, false, true);
    await shown('No printer for: Pie');

    attach();
    await service.printKot(order, false, true);
    till.storage.add('peripheralEnable', 1);
    till.storage.add('selectedTerminal', {
      ...till.storage.read('selectedTerminal')!,
      cloudserver_terminalunkid: '99',
    });
    expect(told).toHaveLength(1);
    await service.printKot(order, true);
    await shown('The kitchen ticket was not printed');
    await expect.element(notPrinted).toBeVisible();
  });
});

it("keeps a receipt by e-mail while offline, without its template's scripts and tags for paper", async () => {
  attach({ ...BILLS, connectiontype: 'SENDVIAEMAIL' });
  const templates = till.storage.read('APP_printingtemplates')!;
  const rows = [row('Receipt {receipt_print_counter}<script>x()</script>'), row('{logo}{noOfCopies} copy')];
  till.storage.add('APP_printingtemplates', { ...templates, 2: { jsondata: layoutText({ FOOTER: rows }) } });
  // The receipt is the message: it needs no text.
  till.storage.add('notificationDetails', [{ eventname: '', notificationthrough: 'EMAIL', outletunkid: '' }]);
  till.setOnline(false);
  await service.printReceipt(order);
  await shown('Please configure Receipt template');
  const html = expect.stringMatching(
    /^<html><style>table \{width: 425px.*>Receipt 1<\/td>.*>1 copy<\/td>/s,
  ) as string;
  await expect
    .poll(() => till.database.getAllNotification())
    .toMatchObject([{ eventname: 'ONRECEIPTPRINTING', html }]);
});

it('says whether a mini report was printed', async () => {
  attach(
    { devicetype: 'MINIREPORT', ...KITCHEN, inch: '3' },
    { devicetype: 'MINIREPORT', connectiontype: 'NATIVEPRINTING', devicename: 'Bar' },
  );
  await demo('printers', { name: 'Bar', state: 'off' });
  expect(await service.printMiniReport(REPORT)).toBe(true);
  expect(await printed()).toEqual(['Kitchen: Shift 7']);
  await demo('printers', { name: 'Kitchen', state: 'off' });
  expect(await service.printMiniReport(REPORT)).toBe(false);

  attach({ devicetype: 'MINIREPORT', connectiontype: 'VELTRASERVICE' });
  expect(await service.printMiniReport(REPORT)).toBe(false);
  await shown('No device has been configure');
});

it('gives a desktop shell one message for all pages, and only the first of its drawers', async () => {
  const send = vi.fn();
  vi.stubGlobal('desktopShell', { send, on: () => () => undefined });
  const native = { connectiontype: 'NATIVEPRINTING', devicename: 'Epsilon' };
  const drawer = { ...native, devicetype: 'CASHDRAWER', cashdrawercode: '{1}' };
  attach({ ...TICKETS, ...native }, { ...TICKETS, ...native, devicetype: 'CAPTAINPRINTER' }, drawer, {
    ...drawer,
    cashdrawercode: '{2}',
  });
  order.orderdata[0].captain_deviceunkid = 'K';
  await service.printKot(order, false, true);
  await expect.poll(() => send.mock.calls).toHaveLength(1);
  service.openCashDrawer();
  const entry = {
    device: 'Epsilon',
    devicetype: 'KOT',
    printTitle: order.guestdata.display_order_no,
    logoPath: 'oldPrinter',
  };
  expect(send.mock.calls).toMatchObject([
    [
      'print-electron',
      [
        { ...entry, printType: 'KOT' },
        { ...entry, printType: 'CAPTAIN' },
      ],
    ],
    ['cashdrawer-electron', [{ device: 'Epsilon', code: '{1}' }]],
  ]);
});

it('reaches printers and drawers through the print service, and prints the custom bill there', async () => {
  const { servicePort } = await demo<{ servicePort: number }>('printers');
  const served = { connectiontype: 'VELTRASERVICE', deviceip: '127.0.0.1', deviceport: servicePort };
  attach(
    { ...BILLS, ...served, devicename: 'Receipt' },
    { ...served, devicetype: 'CASHDRAWER', devicename: 'Bar', cashdrawercode: '{27, 112, 1, 25, 250}' },
    { ...served, devicetype: 'MINIREPORT', devicename: 'Labels' },
  );
  service.openCashDrawer();
  await service.printGuestCheck(order);
  await expect.poll(printed).toEqual(['Bar: drawer', 'Receipt: Check 1']);
  vi.stubGlobal('customBillCompanies', { custom_reciept: ['10001'], custom_reciept_1: ['10001'] });
  await TestBed.inject(CustomBillService).generatePrintBillsFormat(order);
  expect((await printed())[2]).toMatch(/^Labels: Brindlecove Kitchen .* Pie 2 .* Bill Amount .* Round Off/);
});

it("hands the system's print dialog a bill with its logo", async () => {
  const print = vi.spyOn(TestBed.inject(SystemPrint), 'print').mockResolvedValue();
  vi.stubGlobal('veltra', { logo: 'data:,waves' });
  till.storage.add('APP_printingtemplates', { 2: { jsondata: layoutText({ FOOTER: [row('{logo}')] }) } });
  attach({ ...BILLS, connectiontype: 'BROWSER', devicename: 'Office' });
  await service.printReceipt(order);
  await expect.poll(() => print.mock.lastCall?.[0]).toContain('<img src="data:,waves"');
});

it('keeps the job of an ePOS printer that is off, and prints it once', async () => {
  const { hostname, port } = new URL(backOfficeUrl);
  attach({
    ...TICKETS,
    connectiontype: 'ETHERNET',
    devicename: 'Pass',
    deviceip: hostname,
    deviceport: port,
  });
  await demo('printers', { name: 'Kitchen', state: 'off' });
  order.orderdata[0].remark = '</text><pulse/>';
  await service.printKot(order, false);
  await shown('Pass: we are unable to connect');
  await demo('printers', { name: 'Kitchen', state: 'on' });
  await expect.poll(printed).toEqual(['Kitchen: 2 Pie </text><pulse/>']);
  await pause(2200);
  expect(await printed()).toHaveLength(1);
});

it.each(['NETWORKPRINTING', 'NATIVEPRINTING', 'VELTRASERVICE', 'ETHERNET'])(
  'lets nothing leave by %s until the disk has it that the printer may have got it',
  async (connectiontype) => {
    const { servicePort } = await demo<{ servicePort: number }>('printers');
    const { hostname, port } = new URL(backOfficeUrl);
    const address = {
      VELTRASERVICE: { deviceip: '127.0.0.1', deviceport: servicePort },
      ETHERNET: { deviceip: hostname, deviceport: port },
    }[connectiontype];
    attach({ ...TICKETS, ...KITCHEN, devicename: 'Kitchen', ...address, connectiontype });
    let written!: () => void;
    vi.spyOn(till.storage, 'flush').mockReturnValue(new Promise((resolve) => (written = resolve)));
    await service.printKot(order, false);
    await expect.poll(() => JSON.stringify(till.storage.read('printJournal'))).toContain('perhaps');
    await pause(300);
    expect(await printed()).toEqual([]);
    written();
    await expect.poll(printed).toHaveLength(1);
  },
);

it('gives up a Bluetooth printer after five attempts, and writes to the next in small pieces', async () => {
  const link = TestBed.inject(BluetoothSerial);
  const pieces: string[] = [];
  vi.spyOn(link, 'switchOn').mockResolvedValue();
  const connect = vi
    .spyOn(link, 'connect')
    .mockImplementation((address) =>
      address === 'A' ? Promise.reject(new Error('A is away')) : Promise.resolve(),
    );
  vi.spyOn(link, 'write').mockImplementation((_, bytes) =>
    Promise.resolve(void pieces.push(String.fromCharCode(...bytes))),
  );
  const disconnect = vi.spyOn(link, 'disconnect').mockResolvedValue();
  const bluetooth = { ...TICKETS, connectiontype: 'BLUETOOTH', isTextPrint: true, totalCharacters: 15 };
  attach({ ...bluetooth, devicename: 'Belt', deviceaddress: 'A' }, { ...bluetooth, deviceaddress: 'B' });
  order.orderdata[0].remark = 'ABCDEFGHI';
  await service.printKot(order, false);
  await shown('Belt: error while connecting to bluetooth A is away');
  await expect.poll(() => disconnect.mock.calls).toEqual([['B']]);
  expect(connect.mock.calls.join('')).toBe('AAAAAB');
  expect(pieces).toContain('2 Pie ABCD');
  expect(pieces.at(-1)).toBe('\x1b@\x1dVB\x00');
});
