/*
 * Builds an order record step by step with the order engine. The constructor opens a blank order;
 * `add`, `discount`, `tip` and `pay` change that same record in place and return the composer, so
 * calls can be chained. The order of calls matters: an order discount and a payment without an
 * amount are worked out from the totals at that moment, so the items have to be added before them.
 */
import type { DiscountDefinition, PaymentTypeRecord } from '../../src/core/records/master-data.ts';
import { DiscountCalculator, DiscountTarget } from '../../src/order/engine/discount-calculator.ts';
import { OrderItemModel } from '../../src/order/engine/order-item-model.ts';
import type { OrderMaster } from '../../src/order/engine/order-master.ts';
import {
  blankOrder,
  type OrderHeader,
  type OrderRecord,
  type OrderTotals,
} from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { orderTypeKey } from '../../src/order/engine/order-types.ts';
import { PaymentFactory } from '../../src/order/engine/payment-factory.ts';
import { findModifier } from '../catalog/look-ups.ts';
import type { Product } from '../catalog/tables.ts';
import type { Outlet } from '../company/tables.ts';
import { serverMaster } from './master.ts';

type Opening = Pick<OrderHeader, 'guestunkid' | 'ordertype' | 'time' | 'userunkid'> & Partial<OrderHeader>;

/** Takes an order the way a terminal does, for orders that begin on the server. Hand `order` to `saveOrder`. */
export class OrderComposer {
  readonly order: OrderRecord;
  private readonly master: OrderMaster;
  private readonly model: OrderItemModel;
  private readonly calculator: OrderTotalsCalculator;

  constructor(outlet: Outlet, opening: Opening) {
    this.master = {
      ...serverMaster(opening.userunkid, opening.time),
      // Looks up the outlet's extra charge for the order type; a type without settings has none.
      automaticCharges: (type) => outlet.outletconfiglist[orderTypeKey(type)]?.extrachargeunkid,
    };
    this.model = new OrderItemModel(this.master);
    this.calculator = new OrderTotalsCalculator(this.master);
    // `opening` is spread last, so a caller can replace any of these defaults.
    const guestdata = {
      outletunkid: outlet.outletunkid,
      hash_code: this.master.hashCode(),
      display_order_no: '',
      receipt_print_counter: 0,
      guestcheck_print_counter: 0,
      ...opening,
    } as OrderHeader;
    this.order = blankOrder(guestdata);
    this.calculator.applyAutoExtracharge(this.order);
  }

  /** `modifiers` are `modifieritemtranunkid`s. */
  add(product: Product, quantity = 1, modifiers: string[] = []): this {
    // An unknown modifier id is left out without an error. A known one costs its price only if
    // `applyrateonsale` is the text `1`; otherwise it is still listed, at price 0.
    const modifier = modifiers.flatMap((id) => {
      const chosen = findModifier(id);
      const price = chosen?.applyrateonsale === '1' ? chosen.price : 0;
      return chosen ? this.model.prepareModifierItem({ ...chosen, price }, quantity) : [];
    });
    const line = this.model.prepareItem({
      ...product,
      kotunkid: product.kot_deviceunkid,
      quantity,
      modifier,
    });
    // The waiter comes from the header as it is now; a later change there does not reach this
    // line.
    this.order.orderdata.push(Object.assign(line, { waiterunkid: this.order.guestdata.waiterunkid }));
    return this;
  }

  /** An order discount, or an item discount on the last line. */
  discount(definition: DiscountDefinition): this {
    const calculator = new DiscountCalculator(this.master);
    const line = this.order.orderdata[this.order.orderdata.length - 1];
    if (Number(definition.apply_on) === DiscountTarget.order) {
      // Totals are taken anew, so the discount counts on all lines, charges and discounts added so
      // far.
      const { basepriceTotal, finalTotal } = this.totals();
      this.order.discountdata.push(
        calculator.calculateOrderDiscount({ ...definition }, [], basepriceTotal, finalTotal),
      );
    } else {
      // Needs a line, so `add` has to come first. The line's amounts were worked out before it had
      // this discount, hence the recalculation after it.
      line.discount.push(calculator.calculateItemDiscount({ ...definition }, line));
      this.model.recalculateLine(line);
    }
    return this;
  }

  tip(value: number): this {
    // The second argument is the number of tips so far: 0 for the first, 1 for the second.
    this.order.tipdata.push(new PaymentFactory(this.master).initTip({ value }, this.order.tipdata.length));
    return this;
  }

  /** Pays what is due, unless an amount is given. */
  pay(tender: PaymentTypeRecord & { cfaccountunkid?: string }, amount = this.totals().baldue): this {
    // The same amount goes in as `exchangeamount`, so no currency is converted here.
    const entry = { ...tender, amount, exchangeamount: amount, baldue: '0.0000', time: this.master.now() };
    this.order.paymentdata.push(new PaymentFactory(this.master).initPaymentObj(entry));
    this.order.guestdata.generateReceiptNo = 1;
    return this;
  }

  totals(): OrderTotals {
    return this.calculator.calculateOrderAmount(this.order);
  }
}
