import { TestBed } from '@angular/core/testing';
import { Common } from '../core/common.ts';
import { OrderTypeCode } from '../core/enumerations.ts';
import { Privilege } from '../core/privileges.ts';
import { DiscountService } from '../order/discounts/discount.service.ts';
import { isOn } from '../order/engine/amounts.ts';
import { DiscountCalculator } from '../order/engine/discount-calculator.ts';
import { OrderItemModel } from '../order/engine/order-item-model.ts';
import type { ExtraChargeLine, OrderRecord, TipLine } from '../order/engine/order-record.ts';
import { ItemService } from '../order/items/item.service.ts';
import { answer, openDialogs } from '../order/items/taking-order.fixture.ts';
import { SettlementDialog } from '../order/ports.ts';
import { selected } from '../order/roads/voiding.fixture.ts';
import { storedMaster } from '../order/stored-master.ts';
import { MergeOrderService } from '../services/regroup/merge-order.service.ts';
import { TransferTarget } from '../services/regroup/transfer-target.ts';
import { CashCorrection } from '../services/settlement/cash-correction.ts';
import { button, outcome } from '../testing/dialog-gestures.ts';
import { closeTill, Till } from '../testing/till.ts';
import { NoChargeService } from './order-screen/button-bar/no-charge.service.ts';
import { Counter } from './order-screen/order-screen.fixture.ts';
import { CardDialogs } from './order-screen/order-side/card-dialogs.ts';
import { LineActionsService } from './order-screen/order-side/lines/line-actions.service.ts';
import { BulkSettling } from './shared/bulk-settling.service.ts';
import { RegroupDialogs } from './shared/division/regroup-dialogs.ts';

/** What is still allowed to everybody, and gives the step that takes the right. */
type Road = (till: Till) => Promise<() => unknown>;

const calculator = new DiscountCalculator(storedMaster);

const changeLine = (order: OrderRecord, action: 'add' | 'remove' | 'voiditem') => {
  TestBed.inject(ItemService).setOrder(order);
  return TestBed.inject(LineActionsService).run(order, 0, { action, item: order.orderdata[0], index: 0 });
};

const changeSaved =
  (action: 'remove' | 'voiditem'): Road =>
  async (till) => {
    const order = await till.save(await till.take(2));
    return () => changeLine(order, action);
  };

const takeOff =
  (kind: 'extracharge' | 'tip', name: string): Road =>
  async (till) => {
    const order = await till.take();
    const saved = { foliodetailunkid: '7', chargename: name, total: 7, amount: 7, void: 0 };
    order.extrachargedata = [saved as unknown as ExtraChargeLine];
    order.tipdata = [saved as unknown as TipLine];
    return async () => {
      void TestBed.inject(CardDialogs).editDetails(order, kind);
      await button(`Void ${name}`).click();
      if (kind === 'extracharge') await answer('Do you want to delete', 'Delete');
    };
  };

const atSourcePrices = (till: Till, order: OrderRecord): OrderRecord => {
  const source = till.storage.read('APP_businesssource')!.find((row) => row.menupriceunkid)!;
  order.guestdata.businesssourceunkid = source.businesssourceunkid;
  order.orderdata[0].menupriceunkid = source.menupriceunkid;
  return order;
};

/** Its dialog may have to be loaded first. */
async function press(selector: string): Promise<void> {
  const control = () => document.querySelector<HTMLElement>(selector);
  await expect.poll(control).toBeTruthy();
  control()!.click();
}

const voidPaid =
  (addsDish: boolean): Road =>
  async (till) => {
    const paid = await till.save(till.pay(await till.take()));
    const order = addsDish ? await till.save(till.addLine(paid)) : paid;
    const shown = { ...order, paymentdata: addsDish ? [] : order.paymentdata };
    return async () => {
      void outcome(till.orderOp.initVoidOrder([selected(shown)]));
      await answer('Void or wastage', 'Void');
    };
  };

/** Of three dishes, so many are paid. */
const movePaid =
  (count: number): Road =>
  async (till) => {
    const paid = await till.save(till.pay(await till.take(count)));
    const order = await till.save(till.addLine(paid, 3 - count));
    const target = { ...(await till.take()), orderdata: [] };
    vi.spyOn(TestBed.inject(TransferTarget), 'chooseOrder').mockResolvedValue(target);
    return async () => {
      void outcome(TestBed.inject(RegroupDialogs).transfer(order, () => Promise.resolve(false)));
      await press('division-editor .left .move');
      await button('Continue').click();
    };
  };

/**
 * Where each right that guards money is asked: every road to that money, and the words that stop whoever lacks the
 * right. They say what it is about, for a manager approves no more than that. Who builds a road adds it here.
 */
const ROADS: [right: keyof typeof Privilege, road: string, Road, stop: string | RegExp][] = [
  [
    'itemDiscount',
    'a discount on a dish',
    async (till) => {
      const { orderdata } = await till.take(2);
      return async () => {
        void TestBed.inject(DiscountService).applyItemDiscount(orderdata[0], 'TAKEAWAY');
        await answer('Staff 30%', 'Staff 30%');
      };
    },
    'Staff 30%: 2 ',
  ],
  [
    'itemDiscount',
    'one more of a discounted dish',
    async (till) => {
      const order = await till.take();
      const [line] = order.orderdata;
      const staff = calculator.getItemDiscount(2).find((row) => row.discount_name === 'Staff 30%')!;
      line.discount.push(calculator.calculateItemDiscount(staff, line));
      new OrderItemModel(storedMaster).recalculateLine(line);
      return () => changeLine(order, 'add');
    },
    'Staff 30%: 1 ',
  ],
  [
    'orderDiscount',
    'a discount on an order',
    async (till) => {
      const order = await till.take();
      return async () => {
        void TestBed.inject(DiscountService).applyOrderDiscount(order);
        await answer('Select Discount', 'Regular guest 10%');
      };
    },
    /Regular guest 10%: \S+, \d/,
  ],
  [
    'orderDiscount',
    'paying with a discount that has grown since, by dishes',
    async (till) => {
      const order = await till.take();
      const { basepriceTotal, finalTotal } = till.orderOp.calculateOrderAmount(order);
      const regular = calculator.getOrderDiscount(2)[0];
      order.discountdata.push(calculator.calculateOrderDiscount(regular, [], basepriceTotal, finalTotal));
      const saved = await till.save(till.addLine(await till.save(order), 3));
      return () => TestBed.inject(SettlementDialog).open(saved);
    },
    ' → ',
  ],
  [
    'orderDiscount',
    'dishes on an order that a discount makes free, which nobody pays',
    async (till) => {
      const order = await till.take();
      const { basepriceTotal, finalTotal } = till.orderOp.calculateOrderAmount(order);
      const afterTax = calculator.getOrderDiscount(2).find((row) => isOn(row.discount_apply_on))!;
      const free = { ...afterTax, value: '100' };
      order.discountdata.push(calculator.calculateOrderDiscount(free, [], basepriceTotal, finalTotal));
      const counter = await (await Counter.at(till)).open(await till.save(order));
      await counter.add();
      return async () => {
        await counter.press('Save');
        await answer('Nothing is due', 'Yes');
      };
    },
    ' → ',
  ],
  [
    'noCharge',
    'dishes on a saved no-charge order',
    async (till) => {
      const order = await till.take(1, OrderTypeCode.NoCharge);
      const accounts = till.storage.read('APP_NoChargeAccounts')!;
      order.guestdata.nochargeaccount = accounts.find(
        (row) => row.business_name === 'Staff meals',
      )!.cfaccountunkid;
      const saved = await till.save(till.pay(order));
      return () => TestBed.inject(NoChargeService).charge(till.addLine(saved));
    },
    'costs the house more',
  ],
  ['voidItem', 'a saved dish', changeSaved('voiditem'), /manager's approval\. *2 /],
  ['voidItem', 'one of two saved dishes', changeSaved('remove'), /manager's approval\. *1 /],
  ['voidItem', 'a saved extra charge', takeOff('extracharge', 'Corkage'), 'Corkage 7.00'],
  ['voidItem', 'a saved tip, which could pay for dishes', takeOff('tip', 'Tip-1'), 'Tip 7.00'],
  ['voidItem', 'moving dishes off a bill that is partly paid', movePaid(1), /manager's approval\. *\d /],
  [
    'voidSettlement',
    'moving dishes to an order on which nobody has paid them',
    movePaid(2),
    /too much: \d.*Only a manager can void the payment in Settle/,
  ],
  [
    'voidSettlement',
    'giving cash back for what a paid order no longer costs',
    async (till) => {
      const order = await till.save(till.pay(till.addLine(await till.take())));
      const before = structuredClone(order);
      Object.assign(order.orderdata[0], { void: 1, updated: -1, voiduserunkid: new Common().getUserID() });
      return () => TestBed.inject(CashCorrection).of(order, before);
    },
    /Giving cash back needs a manager's approval\. *\S+, \d/,
  ],
  ['voidSettledOrder', 'voiding a paid order', voidPaid(false), /manager's approval\. *\S+, \d/],
  [
    'voidSettledOrder',
    'voiding a paid order that got one more dish',
    voidPaid(true),
    /manager's approval\. *\S+, \d/,
  ],
  [
    'settleOrder',
    'settling several orders at once',
    async (till) => {
      const orders = [await till.save(await till.take()), await till.save(await till.take())];
      const listed = orders.map(({ guestdata }) => ({
        ...guestdata,
        foliounkid: guestdata.foliounkid!,
        due: 5,
      }));
      return () => TestBed.inject(BulkSettling).settle(listed);
    },
    "don't have access to settle",
  ],
  [
    'recallSettledOrder',
    'recalling an order that was paid since the list was read',
    async (till) => {
      const { guestdata } = await till.save(till.pay(await till.take()));
      return () => till.orderOp.recallOrder({ ...guestdata, due: 5 });
    },
    "don't have access to recall",
  ],
  [
    'changeRatePlan',
    'another business source for dishes that have the prices of this one',
    async (till) => {
      const order = atSourcePrices(till, await till.take());
      const terminal = till.storage.read('selectedTerminal')!;
      const takeaway = { ...terminal.outletconfig?.takeaway, businesssource: '1' };
      till.storage.add('selectedTerminal', {
        ...terminal,
        outletconfig: { ...terminal.outletconfig, takeaway },
      });
      return async () => {
        void TestBed.inject(CardDialogs).editOrderInformation(order);
        await press('order-information .pick');
      };
    },
    'so that stays',
  ],
  [
    'changeRatePlan',
    'merging dishes that have the prices of their source into an order of another one',
    async (till) => {
      const orders = [
        await till.save(atSourcePrices(till, await till.take())),
        await till.save(await till.take()),
      ];
      return async () => {
        void TestBed.inject(MergeOrderService)
          .mergeOrders(orders)
          .catch(() => undefined);
        await answer('Discounts will be discarded', 'Merge');
        await answer('Select Parent Order', orders[1].guestdata.display_order_no);
      };
    },
    'so that stays',
  ],
  [
    'changeRatePlan',
    'moving dishes that have the prices of their source to an order of another one',
    async (till) => {
      const order = await till.save(atSourcePrices(till, till.addLine(await till.take())));
      const other = await till.save(await till.take());
      vi.spyOn(TestBed.inject(TransferTarget), 'chooseOrder').mockResolvedValue(other);
      return async () => {
        void outcome(TestBed.inject(RegroupDialogs).transfer(order, () => Promise.resolve(false)));
        await press('division-editor .left .move');
        await button('Continue').click();
      };
    },
    'so that stays',
  ],
];

afterEach(closeTill);

it.each(ROADS)('%s guards %s', async (right, _, road, stop) => {
  const till = await Till.open('admin');
  const lastStep = await road(till);
  const user = till.storage.read('userSetting')!;
  const privileges = Object.values(Privilege).filter((code) => code !== Privilege[right]);
  till.storage.add('userSetting', { ...user, sysdefined: 0, privilege: JSON.stringify({ privileges }) });

  let refusal = '';
  Promise.resolve(lastStep()).catch((reason: unknown) => (refusal = String(reason)));
  await expect
    .poll(() => [refusal, ...openDialogs().map(({ textContent }) => textContent)].join(), { timeout: 20_000 })
    .toMatch(stop);
});
