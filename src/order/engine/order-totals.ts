import { isBlank, isOn, num, percentOf, round4, roundTo, sameId, text4 } from './amounts.ts';
import { countedTax, isVoided } from './line-facts.ts';
import { LineSums } from './line-sums.ts';
import type { OrderMaster } from './order-master.ts';
import {
  VoidKind,
  type Amount,
  type ChargeRate,
  type ExtraChargeLine,
  type Flag,
  type OrderDiscountLine,
  type OrderRecord,
  type OrderTotals,
  type PaymentLine,
  type RoundOffLine,
} from './order-record.ts';
import { NO_DRIFT, roundByRule } from './round-off.ts';
import { hasRates, toBaseCurrency } from './settlement/exchange.ts';
import { TaxCalculator } from './tax-calculator.ts';

/** The payment that is being entered, as far as its surcharge goes. */
export interface PendingPayment {
  objPayment: {
    extrachargeunkid?: string | null;
    /** "1" fixed, else a percentage of the tender: the other way round than on an extra charge. */
    extrachargetype?: Flag | null;
    extrachargepercent?: Amount | null;
  };
  objScreen: { moneytender: Amount; currencyunkid?: string; basecurrencyunkid?: string };
}

const ChargeBasis = { runningTotal: 1, discountedBase: 2 } as const;

/** The totals of an order with all that depends on them: charges, order discounts, surcharge, round-off. */
export class OrderTotalsCalculator {
  private readonly master: OrderMaster;
  private readonly taxCalculator: TaxCalculator;

  constructor(master: OrderMaster) {
    this.master = master;
    this.taxCalculator = new TaxCalculator(master);
  }

  /** Takes the lines as they were priced; writes charges, order discounts and round-off back into the order. */
  calculateOrderAmount(order: OrderRecord, payment?: PendingPayment | null): OrderTotals {
    const lines = new LineSums(order.orderdata);
    const base = lines.base.value;
    const charges = this.updateCharges(order.extrachargedata, lines);
    const charged = lines.running.value + charges;

    // Into the same records: screens calculate while a dialog holds them.
    this.updateOrderDiscounts(order.discountdata, base, charged).forEach((discount, index) =>
      Object.assign(order.discountdata[index], discount),
    );
    const discounts = sumOfCounted(order.discountdata, (discount) => discount.discountamount);
    const tips = sumOfCounted(order.tipdata, (tip) => tip.amount);
    const { paid, surcharges } = sumPayments(order.paymentdata);
    const surcharge = payment ? this.calculateSurcharge(order, payment) : undefined;

    const gross = charged + surcharges + tips + (surcharge?.total ?? 0);
    const unrounded = round4(gross - discounts, Math.max(gross, base));
    // A charge in percent takes its share of the drift.
    const growth = lines.running.value > 0 ? charged / lines.running.value : 1;
    const drift = { ...lines.drift, signed: lines.drift.signed * growth };
    const roundoffTotal = num(this.applyRoundOff(order.roundoff, unrounded, drift));
    const rounded = round4(unrounded + roundoffTotal);
    const finalTotal = roundTo(rounded, this.master.digits);
    const hiddenRoundOff = round4(finalTotal - rounded);
    order.roundoff[0].amount = text4(roundoffTotal + hiddenRoundOff);

    return {
      basepriceTotal: round4(base),
      taxTotal: round4(lines.tax),
      roundoffTotal,
      totalPaid: paid,
      totalTip: round4(tips),
      totalExtracharge: round4(charges + surcharges),
      totalDiscount: round4(discounts),
      totalItemDiscount: round4(lines.ordinaryDiscount),
      totalPromoDiscount: round4(lines.promoDiscount),
      finalTotal,
      baldue: round4(finalTotal - paid),
      hiddenRoundOff,
      surChargeData: surcharge ?? {},
    };
  }

  /** What that order discount would be given on now: with those before it, and without payments and tips. */
  basisOfDiscount(order: OrderRecord, index: number): number {
    const { basepriceTotal, finalTotal } = this.calculateOrderAmount(
      structuredClone({
        ...order,
        discountdata: order.discountdata.slice(0, index),
        paymentdata: [],
        tipdata: [],
      }),
    );
    return isOn(order.discountdata[index].discount_apply_on) ? finalTotal : basepriceTotal;
  }

  /** Completes the given record in place, so hand it a copy of a master row. */
  calculateExtracharge<T extends ChargeRate>(
    charge: T,
    runningTotal: number,
    baseTotal: number,
  ): T & ExtraChargeLine {
    const basis = num(charge.applyon) === ChargeBasis.runningTotal ? runningTotal : baseTotal;
    let rate = num(isBlank(charge.rate) ? charge.extrachargepercent : charge.rate);
    if (isOn(charge.extrachargetype)) rate = percentOf(basis, num(charge.extrachargepercent));

    const taxes = this.taxCalculator.taxesOfGroup(charge.taxgroupunkid);
    const reversed = isOn(charge.israteinclusive) && this.taxCalculator.calculateReverseTax(rate, '', taxes);
    const { totalTax, taxList } = reversed || this.taxCalculator.calculateTax(rate, '', taxes);
    if (reversed) rate = num(reversed.baseprice);

    const { updated } = charge as Partial<ExtraChargeLine>;
    return Object.assign(charge, {
      rate,
      total: round4(rate + totalTax),
      tax: taxList,
      time: this.master.now(),
      void: VoidKind.normal,
      isnew: -1,
      userunkid: this.master.userId,
      voidtime: '',
      voiduserunkid: '',
      hash_code: this.master.hashCode(),
      updated: isBlank(updated) ? 0 : updated,
    });
  }

  /** Percentage charges get their amounts from the next `calculateOrderAmount`. */
  applyAutoExtracharge(order: OrderRecord): void {
    const ids = this.master.automaticCharges?.(order.guestdata.ordertype) ?? '';
    for (const id of String(ids).split(',')) {
      const row = this.master.extraCharge(id.trim());
      if (row) order.extrachargedata.push(this.calculateExtracharge({ ...row }, 0, 0));
    }
  }

  /** Copies of the discounts with their amounts for these totals. */
  updateOrderDiscounts(
    discounts: readonly OrderDiscountLine[],
    baseTotal: number,
    runningTotal: number,
  ): OrderDiscountLine[] {
    return discounts.map((discount) => {
      const copy = { ...discount };
      const cappedReward = !isBlank(discount.loyalty) && num(discount.max_discount) > 0;
      if (cappedReward || isVoided(discount)) return copy;

      const basis = isOn(discount.discount_apply_on) ? runningTotal : baseTotal;
      const value = num(discount.value);
      copy.discountamount = text4(isOn(discount.discount_type) ? percentOf(basis, value, baseTotal) : value);
      if (copy.foliodetailunkid && num(copy.discountamount) !== num(discount.discountamount))
        copy.updated = 1;
      return copy;
    });
  }

  calculateSurcharge(
    order: OrderRecord,
    { objPayment, objScreen }: PendingPayment,
  ): ExtraChargeLine | undefined {
    const row = objPayment.extrachargeunkid
      ? this.master.extraCharge(objPayment.extrachargeunkid)
      : undefined;
    if (!row) return undefined;

    const value = num(objPayment.extrachargepercent);
    const surcharge: ExtraChargeLine = this.calculateExtracharge({ ...row, rate: value }, 0, 0);
    const tender = sameId(objScreen.currencyunkid, objScreen.basecurrencyunkid)
      ? num(objScreen.moneytender)
      : this.toBaseCurrency(objScreen.moneytender, objScreen.currencyunkid);
    const total = isOn(objPayment.extrachargetype) ? value : (tender * value) / 100;
    surcharge.total = roundByRule(total, order.roundoff[0]?.description);
    surcharge.tax = [];
    return surcharge;
  }

  /**
   * Creates or updates the round-off line and answers the difference. With `drift`, three inclusive items
   * at 10 that add up to 30.0001 are not rounded up to 31.
   */
  applyRoundOff(roundoff: RoundOffLine[], total: Amount, drift = NO_DRIFT): string {
    const line = roundoff.at(0);
    const rule = line ? line.description : this.master.roundOff;
    const amount = text4(roundByRule(num(total), rule, drift) - num(total), num(total));
    if (!line) {
      roundoff.push({
        amount,
        time: this.master.now(),
        void: VoidKind.normal,
        userunkid: this.master.userId,
        itemno: 'ITMNO_1',
        description: rule,
        hash_code: this.master.hashCode(),
        updated: 0,
      });
    } else if (num(line.amount) !== num(amount)) {
      line.amount = amount;
      line.updated = 1;
    }
    return amount;
  }

  calculateRoundOff(value: Amount, rule?: Amount | null): string {
    return text4(roundByRule(num(value), rule));
  }

  /** The amount itself when the currency is unknown. */
  toBaseCurrency(amount: Amount, currencyId: string | undefined): number {
    const currency = currencyId ? this.master.currency?.(currencyId) : undefined;
    return currency && hasRates(currency) ? toBaseCurrency(amount, currency) : num(amount);
  }

  /** Each percentage of the running total sees the charges before it. Answers the sum. */
  private updateCharges(charges: readonly ExtraChargeLine[], lines: LineSums): number {
    const base = lines.base.value;
    let sum = 0;
    for (const charge of charges) {
      if (isVoided(charge)) continue;
      if (isOn(charge.extrachargetype)) {
        let basis = base;
        if (num(charge.applyon) === ChargeBasis.runningTotal) basis = lines.running.value + sum;
        if (num(charge.applyon) === ChargeBasis.discountedBase) basis = base - lines.ordinaryDiscount;
        this.setRate(charge, percentOf(basis, num(charge.extrachargepercent), base));
      }
      sum += num(charge.total);
    }
    return sum;
  }

  private setRate(charge: ExtraChargeLine, rate: number): void {
    // Taxing anew stamps the time, which would make an untouched order look changed.
    if (rate === charge.rate && round4(rate + countedTax(charge.tax)) === charge.total) return;
    const { totalTax, taxList } = this.taxCalculator.calculateTax(rate, '', charge.tax);
    const total = round4(rate + totalTax);
    if (charge.foliodetailunkid && total !== num(charge.total)) charge.updated = 1;
    charge.rate = rate;
    charge.total = total;
    charge.tax = taxList;
  }
}

function sumOfCounted<T extends { void: VoidKind }>(parts: T[] | undefined, amountOf: (part: T) => Amount) {
  let sum = 0;
  for (const part of parts ?? []) if (!isVoided(part)) sum += num(amountOf(part));
  return sum;
}

function sumPayments(payments: readonly PaymentLine[]): { paid: number; surcharges: number } {
  let paid = 0;
  let surcharges = 0;
  for (const payment of payments) {
    if (isVoided(payment) || num(payment.void) === VoidKind.failOnlinePayment) continue;
    paid += num(payment.amount);
    surcharges += sumOfCounted(payment.extracharge, (surcharge) => surcharge.total);
  }
  return { paid: round4(paid), surcharges };
}
