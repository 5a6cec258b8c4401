/*
 * Turns the reduced lines that a terminal sends into the full lines that are stored. mergeParts
 * pairs sent with stored parts and hands each pair to a callback here; a part without a stored
 * partner is filled from master data first, and the sent fields are laid over that. Items and
 * modifiers share soldLine, which must run before lineTotal because the total reads the taxes and
 * discounts it prepares. Amounts of taxes and discounts are taken as sent, while line totals are
 * worked out from them.
 */
import { num, round4, tidy } from '../../src/order/engine/amounts.ts';
import { countedTax, divisorOf, isLive, positionId } from '../../src/order/engine/line-facts.ts';
import {
  DiscountKind,
  type ExtraChargeLine,
  type ItemDiscountLine,
  type ModifierLine,
  type OrderItemLine,
  type OrderRecord,
  type SoldLine,
  type TaxLine,
} from '../../src/order/engine/order-record.ts';
import { currencies } from '../catalog/tables.ts';
import { nextId } from '../core/store.ts';
import { chargeFields, discountFields, itemFields, modifierFields, taxFields, userName } from './master.ts';
import { mergeParts, type Overlay } from './merge.ts';

type Parts = Omit<OrderRecord, 'guestdata'>;

/**
 * Says how sent and stored parts are to be merged, and whose order and user the new lines get.
 */
interface Context extends Overlay {
  foliounkid: string;
  userunkid: string;
}

/**
 * The full lines of an order from its sent form. A new part takes what the sent form leaves out from the
 * master data, and keeps it. The amounts are the terminal's: they are what the guest was charged.
 */
export function rebuildParts(stored: Parts | undefined, sent: Parts, context: Context): Parts {
  const { foliounkid, userunkid } = context;
  const lines = mergeParts(
    stored?.orderdata,
    sent.orderdata,
    context,
    (line, before) => item(line, before, context),
    ['modifier', 'discount'],
  );
  // Positions are numbered after the merge, so they follow the merged list and not the sent one.
  // The round-off isn't merged: the sent one replaces the stored one unless it is empty, and keeps
  // the stored id so that it remains the same line.
  return {
    orderdata: lines.map((line, i) => ({ ...line, itemorderid: positionId(i) })),
    discountdata: mergeParts(stored?.discountdata, sent.discountdata, context, (discount, before) => ({
      ...(!before && discountFields(discount.discountunkid)),
      ...discount,
      foliounkid,
      isNew: 0,
    })),
    extrachargedata: mergeParts(stored?.extrachargedata, sent.extrachargedata, context, (charge, before) =>
      extraCharge(charge, before, userunkid),
    ),
    // Money that was taken never drops out.
    paymentdata: mergeParts(
      stored?.paymentdata,
      sent.paymentdata,
      { ...context, stale: true },
      (payment, before) => {
        // Taken out only to keep it from being stored with the payment.
        const { currentvoidpayment, ...kept } = payment;
        const extracharge = mergeParts(
          before?.extracharge,
          payment.extracharge || [],
          context,
          (charge) => charge,
        );
        // A bulk settlement names an account only in the description.
        const paymentmethod = kept.paymentmethod ?? kept.description;
        // The sign also serves as the currency's name. Both are undefined for a currency that
        // isn't in the table.
        const sign = currencies.get(kept.currencyunkid)?.sign;
        return { ...kept, paymentmethod, sign, currencyname: sign, extracharge, add: 1, userpin: '' };
      },
    ),
    tipdata: mergeParts(stored?.tipdata, sent.tipdata, context, (tip) => tip),
    roundoff: (sent.roundoff?.length ? sent.roundoff : (stored?.roundoff ?? [])).map((line) => ({
      ...line,
      foliodetailunkid: stored?.roundoff[0]?.foliodetailunkid ?? nextId(),
      updated: 0,
    })),
    trandata: stored?.trandata ?? [],
  };
}

function item(sent: OrderItemLine, before: OrderItemLine | undefined, context: Context): OrderItemLine {
  // Later spreads win, so master data only fill what the sent line lacks, and only on a line that
  // is new.
  const line = soldLine({ ...(!before && itemFields(sent)), ...sent }, before, context);
  line.price = num(line.apply_rate ?? line.baseprice);
  // The total starts from baseprice and not from the price set above: 4 units at a baseprice of 3
  // start at 12.
  line.totalprice = lineTotal(line, line.baseprice * line.quantity, divisorOf(line));
  line.prediscountprice ??= line.totalprice;
  // Modifiers get the finished line as their parent, because their totals need its quantity and
  // divisor.
  line.modifier = mergeParts(
    before?.modifier,
    sent.modifier,
    context,
    (modifier, was) => modifierLine(modifier, was, line, context),
    ['discount'],
  ).map((modifier, i) => ({ ...modifier, moditemorderid: positionId(i) }));
  return Object.assign(line, { addFlag: 1, difference: 0 });
}

function modifierLine(
  sent: ModifierLine,
  before: ModifierLine | undefined,
  parent: OrderItemLine,
  context: Context,
): ModifierLine {
  const line = soldLine({ ...(!before && modifierFields(sent)), ...sent }, before, context);
  // A modifier's quantity is for one unit of its item: 2 on an item ordered 3 times makes 6 units.
  const units = line.quantity * parent.quantity;
  // Despite its name this is the price of one unit. The amount for all units is totalmodprice.
  line.totalprice = num(line.apply_rate ?? line.price);
  line.totalmodprice = round4(lineTotal(line, line.price * units, divisorOf(parent)));
  if (line.totalmodprice) line.applyrateonsale = '1';
  return Object.assign(line, { addFlag: 1 });
}

/**
 * Changes the line it is given. Both callers pass a fresh object, so the sent line keeps its own
 * fields.
 */
function soldLine<Line extends SoldLine>(line: Line, before: Line | undefined, context: Context): Line {
  line.foliounkid = context.foliounkid;
  line.oldquantity = line.quantity;
  line.userunkid ??= context.userunkid;
  line.createdbyuname = userName(line.userunkid);
  line.modifiedbyuname = userName(line.modifiedBy);
  line.tax = taxes(before?.tax, line.tax);
  // Read from the merged taxes, so the line above must come first. A line without taxes gets an
  // empty group.
  line.taxgroupunkid = line.tax[0]?.taxgroupunkid ?? '';
  line.discount = mergeParts(before?.discount, line.discount, context, (discount, was) => ({
    ...(!was && {
      ...discountFields(discount.discountunkid),
      userunkid: context.userunkid,
      time: line.order_time,
    }),
    ...discount,
    productPrice: num(discount.productPrice ?? discount.calculateon),
    // Its first pricing has turned the percentage into an amount.
    isprorate_amount: 0,
    isNew: 0,
  }));
  return line;
}

/** Undivided, while taxes and discounts are the order's share. */
function lineTotal(line: SoldLine, base: number, divisor: number): number {
  // Discounts that lower the price itself are left out of the sum, as are those that are no longer
  // live.
  const lowers = (discount: ItemDiscountLine) =>
    isLive(discount) && num(discount.ispromodiscount) !== DiscountKind.lowersPrice;
  const discounts = line.discount
    .filter(lowers)
    .reduce((sum, discount) => sum + num(discount.discountamount), 0);
  // With a base of 12, a tax share of 1, a discount share of 2 and a divisor of 2, the total is 12
  // + (1 - 2) * 2 = 10.
  const total = base + (countedTax(line.tax) - discounts) * divisor;
  // As on the terminal, a line with discounts is not rounded.
  return line.discount.length ? tidy(total, base) : round4(total);
}

/** A recalculation renews the change codes of taxes, so they are matched by what they are. */
function taxes(stored: TaxLine[] = [], sent: TaxLine[] = []): TaxLine[] {
  // The result follows the sent list, so a stored tax that wasn't sent drops out.
  return sent.map((tax) => {
    const before = stored.find(({ taxunkid }) => taxunkid === tax.taxunkid);
    // The stored id wins over a sent one, and a tax seen for the first time gets a new id.
    const foliodetailunkid = before?.foliodetailunkid ?? nextId();
    return { ...(before ?? taxFields(tax)), ...tax, foliodetailunkid, updated: 0 };
  });
}

function extraCharge(
  sent: ExtraChargeLine,
  before: ExtraChargeLine | undefined,
  userunkid: string,
): ExtraChargeLine {
  const tax = taxes(before?.tax, sent.tax);
  const fields = !before && { ...chargeFields(sent.extrachargeunkid), userunkid };
  // The total is always worked out anew and replaces a sent one: a rate of 10 with counted taxes
  // of 1 gives 11.
  return { ...fields, ...sent, tax, total: round4(num(sent.rate) + countedTax(tax)), isnew: 0 };
}
