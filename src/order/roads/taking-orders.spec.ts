import { TestBed } from '@angular/core/testing';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { MenuProduct } from '../../core/records/menu-records.ts';
import type { GeneralConfig, TerminalConfig } from '../../core/records/outlet-records.ts';
import { demo } from '../../testing/back-office.ts';
import { outcome } from '../../testing/dialog-gestures.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import { answer, approveAsManager, dialogWith } from '../items/taking-order.fixture.ts';
import { closeTill, fault, refuseOnce, requestsTo, Till } from '../../testing/till.ts';
import { storedMaster } from '../stored-master.ts';

const WORKING_DATE = 'dayclose/getCurrentWorkingDate';

let till: Till;
beforeEach(async () => {
  till = await Till.open('cashier');
});
afterEach(closeTill);

function setGeneral(general: GeneralConfig): void {
  const terminal = till.storage.get('selectedTerminal') as TerminalConfig;
  Object.assign(terminal.outletconfig.general ?? {}, general);
  till.storage.add('selectedTerminal', terminal);
}

describe('the day-close gate', () => {
  it('asks for a manager after hours, except for deliveries and in an outage', async () => {
    setGeneral({ systemdate: '2099-01-01 00:00:00' });
    expect((await till.orderOp.initNewOrder(OrderTypeCode.Delivery)).guestdata.ordertype).toBe('DELIVERY');

    const refused = outcome(till.orderOp.initNewOrder(OrderTypeCode.DineIn));
    await answer('Manager approval', 'Cancel');
    expect(await refused).toEqual({ rejected: false });

    const approved = till.orderOp.initNewOrder(OrderTypeCode.DineIn);
    await approveAsManager();
    expect((await approved).extrachargedata).toHaveLength(1);

    // Without a connection nobody could allow it, and the guests are there.
    const begun = till.orderOp.initNewOrder(OrderTypeCode.DineIn);
    await dialogWith('Manager approval');
    TestBed.inject(NetworkStatusService).onNetworkDisconnect();
    expect((await begun).extrachargedata).toHaveLength(1);
    expect((await till.orderOp.initNewOrder(OrderTypeCode.DineIn)).extrachargedata).toHaveLength(1);
  });

  it('reminds who needs no manager once, at his first new order after hours', async () => {
    till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: 1 });
    const reminded = vi.fn();
    TestBed.inject(EventBus).subscribe('user:dayClose', reminded);
    setGeneral({ notifydayclose: '1' });
    await till.orderOp.initNewOrder(OrderTypeCode.TakeAway);
    expect(reminded).not.toHaveBeenCalled();
    setGeneral({ workingdate: '2024-05-01' });
    for (let order = 0; order < 2; order++) await till.orderOp.initNewOrder(OrderTypeCode.TakeAway);
    expect(reminded).toHaveBeenCalledOnce();
  });

  it('logs out a terminal whose day was closed elsewhere, with one alert', async () => {
    setGeneral({ workingdate: '2024-05-01' });
    const loggedOut = new Promise((resolve) => TestBed.inject(EventBus).subscribe('user:loggedout', resolve));
    till.orderOp.showDayCloseMessage();
    till.orderOp.showDayCloseMessage();
    await answer('Carlos Ibarra', 'Log out');
    await loggedOut;
    expect(await requestsTo(WORKING_DATE)).toHaveLength(1);
  });

  it('does not take a failed request for a closed day', async () => {
    setGeneral({ workingdate: '2024-05-01' });
    await fault(WORKING_DATE, 'http');
    expect(await till.orderOp.checkSystemDate()).toBe(false);
  });
});

it('uploads the reason of an order cancelled offline with the next synchronisation', async () => {
  const entry = { description: 'Guest left', operation: 'Cancel Order', datetime: '2024-05-01 12:00:00' };
  await expect(till.orderOp.saveAuditTrailOffline('voidOrder', entry)).rejects.toThrow('invalid type');
  await till.orderOp.saveAuditTrailOffline('cancelOrder', entry);
  await till.synchronise();
  expect(await demo('table/audit?description=Guest left')).toHaveLength(1);
});

it('keeps one menu layout: the last that the back office took, or that was chosen offline', async () => {
  const layouts = () => new Common().getTerminalConfig().jsondata?.match(/"column":\d/g);
  const { terminalunkid } = new Common().getTerminalConfig();
  const addedElsewhere = { devicetype: 'KOTPRINTER', devicename: 'Bar' };
  await demo('table/terminal', { where: { terminalunkid }, set: { devicelist: [addedElsewhere] } });
  await till.orderOp.saveMenuDisplayConfig({ column: 3 });
  expect(await demo(`table/terminal?terminalunkid=${terminalunkid}`)).toMatchObject([
    { devicelist: [addedElsewhere, { displaySetting: { column: 3 } }] },
  ]);
  await refuseOnce('terminal/edit', 'No');
  await till.orderOp.saveMenuDisplayConfig({ column: 4 });
  expect(layouts()).toEqual(['"column":3']);

  till.setOnline(false);
  await till.orderOp.saveMenuDisplayConfig({ column: 5 });
  expect(layouts()).toEqual(['"column":5']);
  expect(await requestsTo('terminal/edit')).toHaveLength(2);
});

it('gives an open dish back under the name that was typed for it, in every language', async () => {
  const [alternate_name, typed] = ['Autre chose', 'Sea bass'];
  const where = { SKU: 'OPENNAME' };
  await demo('table/product', { where, set: { alternate_name, alternate_name_print: alternate_name } });
  const [product] = await demo<MenuProduct[]>('table/product?SKU=OPENNAME');
  const order = await till.take();
  const names = [product.product_name, typed];
  order.orderdata = names.map((product_name) =>
    new OrderItemModel(storedMaster).prepareItem({ ...product, product_name, quantity: 1 }),
  );
  const { guestdata } = await till.save(order);
  const printed = async () =>
    (await till.orderOp.getOrder(guestdata)).orderdata.map((line) => line.alternate_name_print);
  expect(await printed()).toEqual([alternate_name, typed]);

  await till.database.truncateOrder();
  await till.synchronise();
  till.setOnline(false);
  expect(await printed()).toEqual([alternate_name, typed]);
});

it('asks about the guest where the order type has a question', () => {
  expect([1, 2, 3, 4, 5, 6].map(till.orderOp.canShowGuestModal)).toEqual([
    true,
    false,
    true,
    false,
    true,
    false,
  ]);
});

it("prices an item by the rate plan, and leaves one alone that the plan doesn't name", async () => {
  const [rate] = await demo<{ menupriceunkid: string; productunkid: string; price: string }[]>('table/price');
  const item = { productunkid: rate.productunkid, price: '999' };
  expect(await till.orderOp.getItemAsPerRate('0', { ...item })).toEqual(item);
  expect(Number((await till.orderOp.getItemAsPerRate(rate.menupriceunkid, item)).price)).toBe(
    Number(rate.price),
  );
});
