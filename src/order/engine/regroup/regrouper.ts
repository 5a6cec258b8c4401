import { isBlank, num, round4, sameId } from '../amounts.ts';
import { asUntold, isHeld } from '../kitchen.ts';
import { divisorOf, isLive, isSoldByWeight, positionId } from '../line-facts.ts';
import { indexToMergeInto, sameDiscounts, sameModifiers, sameRemark, sameTaxes } from '../line-matching.ts';
import { OrderItemModel } from '../order-item-model.ts';
import type { DeviceMaster } from '../order-master.ts';
import { OrderParams } from '../order-params.ts';
import {
  ABSORBED,
  blankOrder,
  type ExtraChargeLine,
  type Flag,
  type OrderHeader,
  type OrderItemLine,
  type OrderRecord,
  ReceiptType,
  type StoredPart,
  VoidKind,
} from '../order-record.ts';
import { OrderTotalsCalculator } from '../order-totals.ts';
import {
  dividedLine,
  isFixedCharge,
  isFixedDiscount,
  percentagesOf,
  repricedLine,
  scaledCharge,
  scaledDiscount,
  settleCap,
  soldLinesOf,
} from './portions.ts';

/** By client key: the orders that a split, merge or transfer has made, changed and used up. Saved as one. */
export type SplitMergeTransferSet = Record<string, OrderRecord>;

export type OrderContent = Pick<OrderRecord, 'orderdata' | 'extrachargedata' | 'discountdata'>;

/** Why quantities can't be transferred: a target line would hold too many, or the source no longer has them. */
export type TransferObstacle = 'too many' | 'changed';

const MOST_ON_A_LINE = 999;

/** Two terminals can give one key. A saved order, which is known by its id, then stands under another. */
export function setOf(orders: OrderRecord[]): SplitMergeTransferSet {
  const isSaved = ({ guestdata }: OrderRecord) => !!guestdata.foliounkid;
  const set: SplitMergeTransferSet = {};
  for (const order of [...orders.filter((order) => !isSaved(order)), ...orders.filter(isSaved)]) {
    let key = order.guestdata.guestunkid;
    while (key in set) key += '0';
    set[key] = order;
  }
  return set;
}

/** Makes new orders of saved ones. What it is given stays as it is. */
export class Regrouper {
  private readonly master: DeviceMaster;
  private readonly itemModel: OrderItemModel;
  private readonly totals: OrderTotalsCalculator;

  constructor(master: DeviceMaster) {
    this.master = master;
    this.itemModel = new OrderItemModel(master);
    this.totals = new OrderTotalsCalculator(master);
  }

  splitOrderEqually(order: OrderRecord, count: number): SplitMergeTransferSet {
    const stamp = { modified_time: this.master.now(), modifiedBy: this.master.userId };
    const share = (): OrderContent => ({
      orderdata: order.orderdata.filter(isLive).map((line) => ({ ...dividedLine(line, count), ...stamp })),
      extrachargedata: order.extrachargedata
        .filter(isLive)
        .map((charge) => scaledCharge(charge, round4(num(charge.rate) / count))),
      discountdata: order.discountdata.filter(isLive).map((discount) => ({
        ...scaledDiscount(settleCap(discount), round4(num(discount.discountamount) / count)),
        ...stamp,
        devideBy: count,
      })),
    });
    const set = this.split(order, Array.from({ length: count }, share));
    const source = Object.values(set).find(({ guestdata }) => guestdata.updated === ABSORBED)!;
    Object.assign(source.guestdata, { isvoid: 1, splitby: count });
    return set;
  }

  /** One new order for each content, numbered in their order. */
  split(order: OrderRecord, contents: OrderContent[]): SplitMergeTransferSet {
    const source = this.absorbed(order, { issplited: true });
    const made = contents.map((content) =>
      this.newOrder({ ...order.guestdata, issplited: true, time: this.master.now() }, content),
    );
    this.dealOutApprovals(order, made);
    made[0].deleteguestdata = [source.guestdata];
    return setOf([...made, source]);
  }

  /** One new order with the parent's header, everybody's lines and charges; order discounts and tips end here. */
  merge(parent: OrderRecord, children: OrderRecord[], layout: Flag): SplitMergeTransferSet {
    const liveLines = ({ orderdata }: OrderRecord) => structuredClone(orderdata.filter(isLive));
    const own = liveLines(parent);
    const others = new Set(children.flatMap(liveLines));
    for (const line of own) {
      for (const other of others) {
        if (isSameItem(line, other, Number(layout)) && others.delete(other)) addFraction(line, other);
      }
    }
    const orderdata = [...own, ...others].map((line, index) => this.mergedLine(line, index));
    const all = [parent, ...children];
    const pax = Math.max(0, ...all.map(({ guestdata }) => num(guestdata.pax)));
    const merged = this.newOrder(
      { ...parent.guestdata, pax, isvoid: 0, modified_datetime: this.master.now() },
      { orderdata, extrachargedata: mergedCharges(parent, children), discountdata: [] },
    );
    return setOf([merged, ...all.map((order) => this.absorbed(order, { isvoid: 1 }))]);
  }

  /**
   * Voids the quantities of `moved` in the source and orders them in the target: both, or neither. A new target gives
   * the guests the percentages that they had.
   */
  transfer(
    from: OrderRecord,
    to: OrderRecord,
    moved: readonly OrderItemLine[],
  ): [source: OrderRecord, target: OrderRecord] | TransferObstacle {
    const [source, target] = structuredClone([from, to]);
    for (const { foliodetailunkid, quantity } of moved) {
      const index = source.orderdata.findIndex((line) => sameId(line.foliodetailunkid, foliodetailunkid));
      const line = source.orderdata[index] as OrderItemLine | undefined;
      if (!line || !isLive(line) || line.quantity < quantity) return 'changed';
      if (!this.addToTarget(target, line, quantity)) return 'too many';
      source.orderdata.splice(index, 1, ...this.takenFromSource(line, quantity));
    }
    if (!target.guestdata.foliounkid) {
      const discounts = percentagesOf(source);
      this.renew(...discounts);
      target.discountdata.push(...discounts);
    }
    for (const order of [source, target]) this.totals.calculateOrderAmount(order);
    this.dealOutApprovals(from, to.guestdata.foliounkid ? [source] : [source, target]);
    return [source, target];
  }

  /**
   * What a percentage was approved on goes with the dishes. Else each of the orders could grow to all of it again, and
   * nobody would be asked.
   */
  private dealOutApprovals(from: OrderRecord, orders: OrderRecord[]): void {
    const approved = percentagesIn(from).map((index) => {
      const { calculateon } = from.discountdata[index];
      const basis = this.totals.basisOfDiscount(from, index);
      return isBlank(calculateon) || !basis ? undefined : Math.min(1, num(calculateon) / basis);
    });
    for (const order of orders) {
      for (const [place, index] of percentagesIn(order).entries()) {
        const part = approved[place];
        if (part === undefined) continue;
        order.discountdata[index].calculateon = round4(this.totals.basisOfDiscount(order, index) * part);
      }
    }
  }

  private absorbed(order: OrderRecord, marks: Partial<OrderHeader>): OrderRecord {
    const modified_datetime = this.master.now();
    return { ...order, guestdata: { ...order.guestdata, ...marks, updated: ABSORBED, modified_datetime } };
  }

  /** Whatever was printed or told of the old order, this one is another. */
  private newOrder(
    { foliounkid, receiptno, FISCAL, ...header }: OrderHeader,
    content: OrderContent,
  ): OrderRecord {
    const { time, ...identity } = new OrderParams(this.master).getTimingAndNumberForNewOrder();
    const parts = structuredClone(content);
    for (const line of parts.orderdata) this.renewLine(line);
    for (const charge of parts.extrachargedata) this.renew(charge, ...charge.tax);
    this.renew(...parts.discountdata);
    const unprinted = { receipt_print_counter: 0, guestcheck_print_counter: 0 };
    return { ...blankOrder({ ...header, ...identity, ...unprinted, updated: 0 }), ...parts };
  }

  private renewLine(line: OrderItemLine): void {
    delete line.parentunkid;
    for (const sold of soldLinesOf(line)) this.renew(sold, ...sold.tax, ...sold.discount);
    for (const modifier of line.modifier) {
      Object.assign(modifier, { modified_time: this.master.now(), modifiedBy: this.master.userId });
    }
  }

  /** Makes them parts that the back office has never seen. */
  private renew(...parts: StoredPart[]): void {
    for (const part of parts) {
      delete part.foliodetailunkid;
      delete part.foliounkid;
      Object.assign(part, { hash_code: this.master.hashCode(), updated: 0 });
    }
  }

  private mergedLine(line: OrderItemLine, index: number): OrderItemLine {
    reduceIfWhole(line);
    line.itemorderid = positionId(index);
    line.modified_time = this.master.now();
    line.modifier.forEach((modifier, at) => (modifier.moditemorderid = positionId(at)));
    dropVoidedParts(line);
    return this.itemModel.recalculateLine(line, true);
  }

  private addToTarget({ orderdata }: OrderRecord, source: OrderItemLine, quantity: number): boolean {
    const line = repricedLine(this.master, source, quantity);
    dropVoidedParts(line);
    // Joined with a fired line, a held one would never reach the kitchen.
    const alike = orderdata.filter((other) => isHeld(other) === isHeld(line));
    const same = alike[indexToMergeInto(ReceiptType.bySeat, alike, line)] as OrderItemLine | undefined;
    if (same) {
      if (same.quantity + quantity > MOST_ON_A_LINE) return false;
      this.itemModel.addQuantity(same, quantity);
      return true;
    }
    this.renewLine(line);
    const now = this.master.now();
    const ordered = { order_time: now, modified_time: now, modifiedBy: this.master.userId };
    for (const sold of soldLinesOf(line)) Object.assign(sold, ordered, { addFlag: 0, oldquantity: 0 });
    const [added] = asUntold([line]);
    orderdata.push({ ...added, itemorderid: positionId(orderdata.length) });
    return true;
  }

  /** The line voided whole, or a voided part followed by the rest. Without a reason, as only what has moved is. */
  private takenFromSource(line: OrderItemLine, quantity: number): OrderItemLine[] {
    const taken: OrderItemLine = {
      ...repricedLine(this.master, line, quantity),
      void: VoidKind.voidItem,
      voiduserunkid: this.master.userId,
      voidtime: this.master.now(),
      reason: '',
      addFlag: -1,
    };
    this.itemModel.updateItemFlag(taken);
    for (const discount of soldLinesOf(taken).flatMap((sold) => sold.discount)) discount.updated = -1;
    if (quantity === line.quantity) return [taken];
    this.itemModel.removeQuantity(line, quantity);
    return [this.itemModel.removeFoliodetailIds(taken), line];
  }
}

/** The places of those discounts that `percentagesOf` gives. */
function percentagesIn({ discountdata }: OrderRecord): number[] {
  return [...discountdata.keys()].filter((index) => {
    const discount = discountdata[index];
    return isLive(discount) && !isFixedDiscount(settleCap(discount));
  });
}

/** A percentage that the parent has as well grows with the order; another one stays the amount that it was. */
function mergedCharges(parent: OrderRecord, children: OrderRecord[]): ExtraChargeLine[] {
  const own = parent.extrachargedata.filter(isLive);
  const others = children
    .flatMap(({ extrachargedata }) => extrachargedata.filter(isLive))
    .filter(
      (charge) =>
        isFixedCharge(charge) ||
        !own.some(({ extrachargeunkid }) => sameId(extrachargeunkid, charge.extrachargeunkid)),
    );
  return [
    ...own,
    ...others.map((charge) =>
      isFixedCharge(charge) ? charge : { ...charge, extrachargetype: 0, extrachargepercent: charge.rate },
    ),
  ];
}

function isSameItem(a: OrderItemLine, b: OrderItemLine, layout: number): boolean {
  const bySeat = layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.bySeat;
  const byCourse = layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.byCourse;
  return (
    (bySeat || byCourse || layout === ReceiptType.plain) &&
    (!bySeat || num(a.pax) === num(b.pax)) &&
    (!byCourse || sameId(a.courseunkid, b.courseunkid)) &&
    sameId(a.productunkid, b.productunkid) &&
    !isSoldByWeight(a) &&
    a.product_name === b.product_name &&
    num(a.baseprice) === num(b.baseprice) &&
    sameId(a.waiterunkid, b.waiterunkid) &&
    isHeld(a) === isHeld(b) &&
    sameRemark(a, b) &&
    sameTaxes(a.tax, b.tax) &&
    sameLiveParts(a, b)
  );
}

function sameLiveParts(a: OrderItemLine, b: OrderItemLine): boolean {
  const [x, y] = structuredClone([a, b]).map(dropVoidedParts);
  return sameDiscounts(x.discount, y.discount) && sameModifiers(x.modifier, y.modifier);
}

function dropVoidedParts(line: OrderItemLine): OrderItemLine {
  line.modifier = line.modifier.filter(isLive);
  for (const sold of soldLinesOf(line)) sold.discount = sold.discount.filter(isLive);
  return line;
}

/** No common factor is taken out: a half and a quarter are 6/8. */
function addFraction(line: OrderItemLine, other: OrderItemLine): void {
  const [own, others] = [divisorOf(line), divisorOf(other)];
  if (own === others) {
    line.quantity = round4(line.quantity + other.quantity);
    reduceIfWhole(line);
  } else {
    line.quantity = round4(line.quantity * others + other.quantity * own);
    line.devideBy = own * others;
  }
}

function reduceIfWhole(line: OrderItemLine): void {
  if (line.quantity % divisorOf(line)) return;
  line.quantity /= divisorOf(line);
  line.devideBy = 1;
}
