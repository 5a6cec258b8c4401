import { TestBed } from '@angular/core/testing';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { backOfficeUrl, demo } from '../../testing/back-office.ts';
import { pause } from '../../testing/dialog-gestures.ts';
import { closeTill, Till } from '../../testing/till.ts';
import { Notices } from '../../ui/alert/notices.ts';
import { layoutText, row } from '../engine/layouts.ts';
import { PrintService } from '../print.service.ts';

const TICKETS = { devicetype: 'KOTPRINTER', deviceunkid: 'K', kottemplate: '1' };
const OFF = 'we are unable to connect to the printer with the provided details';

let till: Till;
let service: PrintService;
let order: OrderRecord;
let told: string[];

const printed = () => demo<{ text: string; picture: string }[]>('printed');

beforeEach(async () => {
  till = await Till.open();
  told = [];
  vi.spyOn(TestBed.inject(Notices), 'flash').mockImplementation((words) =>
    Promise.resolve(void told.push(words)),
  );
  service = TestBed.inject(PrintService);
  order = await till.take(1);
  Object.assign(order.orderdata[0], { product_name: 'Pie', kotunkid: 'K', remark: '' });
  till.storage.add('APP_printingtemplates', {
    1: { jsondata: layoutText({ ITEMDETAIL: [row('{qty} {itemname}')] }) },
    2: { jsondata: layoutText({ FOOTER: [row('Total'), row('{eInvoiceQRCode}')] }) },
  });
});

afterEach(async () => {
  vi.restoreAllMocks();
  await closeTill();
});

it.each(['NETWORKPRINTING', 'ETHERNET'])(
  'draws a bill with a code for a text printer by %s',
  async (type) => {
    const { hostname, port } = new URL(backOfficeUrl);
    const device = { devicetype: 'RECEIPTPRINTER', takeawayreceipttemplate: '2', totalCharacters: '32' };
    const address =
      type === 'ETHERNET' ? { deviceip: hostname, deviceport: port } : { deviceip: '127.0.0.1' };
    till.storage.add('APP_terminalMapping', [
      { ...device, ...address, connectiontype: type, isTextPrint: true },
    ]);
    for (const eInvoiceEnabled of ['0', '1']) {
      till.storage.add('companySetting', {
        ...till.storage.read('companySetting'),
        eInvoiceEnabled,
      } as never);
      await service.printReceipt(order);
    }
    await expect.poll(async () => (await printed()).map(({ picture }) => !!picture)).toEqual([false, true]);
    expect(told).toEqual([]);
  },
);

it('waits for a printer that serves another terminal', async () => {
  till.storage.add('APP_terminalMapping', [
    { ...TICKETS, connectiontype: 'NETWORKPRINTING', deviceip: '127.0.0.1', isTextPrint: true },
  ]);
  await demo('printers', { name: 'Kitchen', state: 'off' });
  void service.printKot(order, false);
  await pause(1800);
  await demo('printers', { name: 'Kitchen', state: 'on' });
  await expect.poll(async () => (await printed()).map(({ text }) => text.trim())).toEqual(['1 Pie']);
  expect(told).toEqual([]);
});

it('tells that nobody answers at the print service, for a ticket and for the drawer', async () => {
  const nobody = { connectiontype: 'VELTRASERVICE', deviceip: '127.0.0.1', deviceport: '65531' };
  till.storage.add('APP_terminalMapping', [
    { ...TICKETS, ...nobody, devicename: 'Kitchen' },
    { ...nobody, devicetype: 'CASHDRAWER', devicename: 'Drawer', cashdrawercode: '{27}' },
  ]);
  await service.printKot(order, false);
  service.openCashDrawer();
  await expect.poll(() => told.toSorted()).toEqual([`Drawer: ${OFF}`, `Kitchen: ${OFF}`]);
});
