import { num, round4 } from '../amounts.ts';
import { isLive } from '../line-facts.ts';
import type { OrderMaster } from '../order-master.ts';
import {
  blankOrder,
  type ExtraChargeLine,
  type OrderDiscountLine,
  type OrderItemLine,
  type OrderRecord,
  type OrderTotals,
} from '../order-record.ts';
import { OrderTotalsCalculator } from '../order-totals.ts';
import {
  isFixedCharge,
  isFixedDiscount,
  percentagesOf,
  repricedLine,
  scaledCharge,
  scaledDiscount,
  scaledLine,
  settleCap,
} from './portions.ts';
import type { OrderContent } from './regrouper.ts';

export type Side = 'left' | 'right';
export type ShareKind = 'items' | 'Extracharge' | 'Discount';

/** So much of one part of the order: a quantity of a line, an amount of a fixed charge or discount. */
export interface Share {
  readonly kind: ShareKind;
  /** Its place in the order's list of that kind. */
  readonly index: number;
  readonly size: number;
}

/** A percentage has no share: every split has its own, and it can't be moved. */
export interface Row<Part> {
  part: Part;
  share?: Share;
}

/** A split with all amounts worked out. */
export interface SplitContent {
  items: Required<Row<OrderItemLine>>[];
  Extracharge: Row<ExtraChargeLine>[];
  Discount: Row<OrderDiscountLine>[];
  totalQuantity: number;
  orderTotal: OrderTotals;
  /** The same parts, as a new order takes them. */
  parts: OrderContent;
}

type Split = readonly Share[];

interface Step {
  splits: readonly Split[];
  /** By side, the place in `splits` of the one that is shown. */
  shown: Record<Side, number>;
  /** The ticked shares, with how much of each is to move. */
  ticks: Map<Share, number>;
}

export const otherSide = (side: Side): Side => (side === 'left' ? 'right' : 'left');

const copyOf = ({ splits, shown, ticks }: Step): Step => ({
  splits,
  shown: { ...shown },
  ticks: new Map(ticks),
});

/**
 * An order being dealt out over splits, two of them shown, with undo and redo. A split only says how much it
 * has of each part; amounts always come from the order itself, so no number of moves makes them drift.
 */
export class OrderDivision {
  private readonly master: OrderMaster;
  private readonly order: OrderRecord;
  private readonly purpose: 'split' | 'transfer';
  private readonly contents = new WeakMap<Split, SplitContent>();
  private steps: Step[];
  private position = 0;
  private now: Step;

  /** `groupOf` gives the lines' first splits, ascending by its answer. In a transfer only lines move. */
  constructor(
    master: OrderMaster,
    order: OrderRecord,
    purpose: 'split' | 'transfer',
    groupOf: (line: OrderItemLine) => number = () => 0,
  ) {
    this.master = master;
    this.purpose = purpose;
    this.order = {
      ...order,
      orderdata: order.orderdata
        .filter(isLive)
        .map((line) => ({ ...line, modifier: line.modifier.filter(isLive) })),
      extrachargedata: order.extrachargedata.filter(isLive),
      discountdata: order.discountdata.filter(isLive).map(settleCap),
    };
    this.steps = [{ splits: this.firstSplits(groupOf), shown: { left: 0, right: 1 }, ticks: new Map() }];
    this.now = copyOf(this.steps[0]);
  }

  get splits(): SplitContent[] {
    return this.now.splits.map((split) => this.contentOf(split));
  }

  get shown(): Readonly<Record<Side, number>> {
    return this.now.shown;
  }

  get canSave(): boolean {
    return this.now.splits.filter((split) => split.some(({ kind }) => kind === 'items')).length > 1;
  }

  get canUndo(): boolean {
    return this.position > 0;
  }

  get canRedo(): boolean {
    return this.position < this.steps.length - 1;
  }

  get canReset(): boolean {
    const asText = ({ splits, shown }: Step) => JSON.stringify([splits, shown]);
    return asText(this.now) !== asText(this.steps[0]);
  }

  on(side: Side): SplitContent {
    return this.contentOf(this.splitOn(side));
  }

  show(side: Side, place: number): void {
    if (place !== this.now.shown[otherSide(side)]) this.now.shown[side] = place;
  }

  /** How much of it the next move takes; undefined while it isn't ticked. */
  pending(share: Share): number | undefined {
    return this.now.ticks.get(share);
  }

  tick(share: Share, size = share.size): void {
    this.now.ticks.set(share, size);
  }

  toggle(share: Share): void {
    if (!this.now.ticks.delete(share)) this.tick(share);
  }

  allTicked(side: Side, kind: ShareKind): boolean {
    const shares = this.splitOn(side).filter((share) => share.kind === kind);
    return shares.length > 0 && shares.every((share) => this.now.ticks.has(share));
  }

  toggleAll(side: Side, kind: ShareKind): void {
    const ticked = this.allTicked(side, kind);
    for (const share of this.splitOn(side)) {
      if (share.kind === kind && this.now.ticks.has(share) === ticked) this.toggle(share);
    }
  }

  ticked(side: Side): Share[] {
    return this.splitOn(side).filter((share) => this.now.ticks.has(share));
  }

  /**
   * Moves shares of that side to the other: a ticked one by its pending size, else whole.
   * Answers those that stayed because that size is nothing, or more than there is.
   */
  move(side: Side, shares = this.ticked(side)): Share[] {
    const { ticks, shown } = this.now;
    const sizeOf = (share: Share) => round4(ticks.get(share) ?? share.size);
    const invalid = shares.filter((share) => !(sizeOf(share) > 0 && sizeOf(share) <= share.size));
    if (invalid.length === shares.length) return invalid;

    let [from, to] = [this.splitOn(side), this.splitOn(otherSide(side))];
    for (const share of shares) {
      if (invalid.includes(share)) continue;
      from = withMore(from, share, -sizeOf(share));
      to = withMore(to, share, sizeOf(share));
    }
    const splits = this.now.splits.with(shown[side], from).with(shown[otherSide(side)], to);
    const stillTicked = splits.flat().filter((share) => ticks.has(share));
    const pending = (share: Share) => (invalid.includes(share) ? ticks.get(share)! : share.size);
    this.record({ splits, shown, ticks: new Map(stillTicked.map((share) => [share, pending(share)])) });
    return invalid;
  }

  addSplit(): void {
    const { splits, shown, ticks } = this.now;
    this.record({ splits: [...splits, []], shown: { ...shown, right: splits.length }, ticks });
  }

  /** A step like any other, which can be undone. */
  reset(): void {
    this.record(this.steps[0]);
  }

  undo(): void {
    if (this.canUndo) this.now = copyOf(this.steps[--this.position]);
  }

  redo(): void {
    if (this.canRedo) this.now = copyOf(this.steps[++this.position]);
  }

  private record(step: Step): void {
    this.steps = [...this.steps.slice(0, ++this.position), step];
    this.now = copyOf(step);
  }

  private splitOn(side: Side): Split {
    return this.now.splits[this.now.shown[side]];
  }

  private firstSplits(groupOf: (line: OrderItemLine) => number): Split[] {
    const { orderdata, extrachargedata, discountdata } = this.order;
    const groups = [...new Set(orderdata.map(groupOf))].sort((a, b) => a - b);
    const splits = Array.from({ length: Math.max(groups.length, 2) }, (): Share[] => []);
    orderdata.forEach((line, index) =>
      splits[groups.indexOf(groupOf(line))].push({ kind: 'items', index, size: line.quantity }),
    );
    if (this.purpose === 'transfer') return splits;
    extrachargedata.forEach((charge, index) => {
      if (isFixedCharge(charge))
        splits[0].push({ kind: 'Extracharge', index, size: round4(num(charge.rate)) });
    });
    discountdata.forEach((discount, index) => {
      if (isFixedDiscount(discount))
        splits[0].push({ kind: 'Discount', index, size: round4(num(discount.value)) });
    });
    return splits;
  }

  private contentOf(split: Split): SplitContent {
    let content = this.contents.get(split);
    if (!content) this.contents.set(split, (content = this.workOut(split)));
    return content;
  }

  private workOut(split: Split): SplitContent {
    const { order, master } = this;
    const isSplit = this.purpose === 'split';
    const items = split
      .filter(({ kind }) => kind === 'items')
      .map((share) => {
        const line = order.orderdata[share.index];
        return {
          share,
          part: isSplit ? scaledLine(line, share.size) : repricedLine(master, line, share.size),
        };
      });
    // In the order's own sequence: a percentage of the running total sees the charges before it.
    const rows = <Part>(
      kind: ShareKind,
      parts: Part[],
      isFixed: (part: Part) => boolean,
      scaled: (part: Part, size: number) => Part,
    ) =>
      (isSplit ? parts : []).flatMap((part, index): Row<Part>[] => {
        if (!isFixed(part)) return [{ part: structuredClone(part) }];
        const share = split.find((one) => one.kind === kind && one.index === index);
        return share ? [{ share, part: scaled(part, share.size) }] : [];
      });
    const Extracharge = rows('Extracharge', order.extrachargedata, isFixedCharge, scaledCharge);
    const Discount = rows('Discount', order.discountdata, isFixedDiscount, scaledDiscount);
    const parts = {
      orderdata: items.map(({ part }) => part),
      extrachargedata: Extracharge.map(({ part }) => part),
      discountdata: Discount.map(({ part }) => part),
    };
    const orderTotal = new OrderTotalsCalculator(master).calculateOrderAmount(this.billOf(split, parts));
    const totalQuantity = round4(items.reduce((sum, { share }) => sum + share.size, 0));
    return { items, Extracharge, Discount, totalQuantity, orderTotal, parts };
  }

  /** In a transfer, what stays keeps all else that is on the order, and what moves is shown as a new order. */
  private billOf(split: Split, parts: OrderContent): OrderRecord {
    const { order, master } = this;
    const bill = { ...blankOrder(order.guestdata), ...parts };
    if (this.purpose === 'split') return bill;
    if (split === this.now.splits[0])
      return { ...structuredClone({ ...order, orderdata: [] }), orderdata: parts.orderdata };
    if (split.length) new OrderTotalsCalculator(master).applyAutoExtracharge(bill);
    return { ...bill, discountdata: percentagesOf(order) };
  }
}

/** The split with more, or less, of that part: in its place, at the end when it is new, gone when none is left. */
function withMore(split: Split, { kind, index }: Share, change: number): Split {
  const at = split.findIndex((share) => share.kind === kind && share.index === index);
  if (at < 0) return [...split, { kind, index, size: change }];
  const size = round4(split[at].size + change);
  return size ? split.with(at, { kind, index, size }) : split.toSpliced(at, 1);
}
