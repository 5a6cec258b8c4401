/*
 * Works out the expected taxes and totals of an order plan independently of the engine. `line`
 * prices a dish or modifier, with `withoutTax` taking the taxes out of an inclusive price and
 * `taxOn` putting them on the result. The returned function sums the lines, adds the charges in
 * plan order, takes off the order discounts, adds tips and rounds off. Alongside the amounts it
 * carries `drift` and `blur`, which measure how far rounding inside the lines may have moved the
 * total, because `roundOff` must not mistake that for a real difference.
 */
import type { ChosenDiscount } from '../discount-calculator.ts';
import type { OrderMaster } from '../order-master.ts';
import type { Amount, ChargeRate, Flag, TaxRate } from '../order-record.ts';
import type { Exact } from './fraction.fixture.ts';
import type { OrderPlan, PlannedLine } from './random-order.fixture.ts';

interface Taxed {
  taxgroupunkid?: string | null;
  israteinclusive?: Flag;
}

/**
 * The pricing rules once more, written plainly over any exact number type and sharing no code with the
 * engine: with fractions the tests' oracle, with a decimal library the benchmark's yardstick.
 */
export function referenceRules<N extends Exact<N>>(n: (value: Amount) => N, master: OrderMaster) {
  const [zero, hundred] = [n(0), n(100)];
  const r4 = (value: N) => value.toDecimalPlaces(4);
  const sum = (values: N[]) => values.reduce((total, value) => total.plus(value), zero);
  const percent = (of: N, rate: Amount) => of.times(n(rate)).div(hundred);
  const taxesOf = (source: Taxed) => master.taxGroup(source.taxgroupunkid ?? '')?.taxlist ?? [];
  // Only taxes already worked out are in the map, so a tax that names itself or a later one gets
  // nothing from it.
  const named = (tax: TaxRate, values: Map<string, N>) =>
    tax.apply_after_tax ? sum(tax.apply_after_tax.split(',').map((id) => values.get(id) ?? zero)) : zero;

  function taxOn(amount: N, discounted: N, taxes: readonly TaxRate[], quantity: N, exempting = false) {
    const counted = new Map<string, N>();
    const texts = taxes.map((tax) => {
      const base = tax.apply_after_discount === '0' ? amount : discounted;
      const taxable = base.plus(named(tax, counted));
      // A fixed tax is due only when the base, rounded to 4 places, is above 0, so a fully
      // discounted line pays none.
      const fixed = () => (r4(base).gt(zero) ? n(tax.tax_rate).times(quantity) : zero);
      const value = r4(tax.tax_type === '0' ? percent(taxable, tax.tax_rate) : fixed());
      // An exempt tax still shows its value but counts as 0, both in the total and in the base of
      // later taxes. With 10% and then 5% charged on the first as well, 100 gives 10 and 5.50;
      // with the first exempt, the second is 5.
      counted.set(tax.taxunkid, exempting && tax.can_exempt === '1' ? zero : value);
      return `${value.toFixed(4)} on ${taxable.toFixed(4)}`;
    });
    return { total: sum([...counted.values()]), texts };
  }

  // Turns each percentage into its effective rate on the net price. For 10% followed by 5% on top
  // of it the rates are 10 and 5.5, so 115.50 gives 115.50 * 100 / 115.5 = 100. Fixed taxes come
  // off first, and a price they use up gives 0.
  function withoutTax(gross: N, taxes: readonly TaxRate[], quantity: N): N {
    const rates = new Map<string, N>();
    let rest = gross;
    for (const tax of taxes) {
      if (tax.tax_type === '0')
        rates.set(tax.taxunkid, percent(hundred.plus(named(tax, rates)), tax.tax_rate));
      else rest = rest.minus(n(tax.tax_rate).times(quantity));
    }
    return r4(rest).gt(zero) ? rest.times(hundred).div(hundred.plus(sum([...rates.values()]))) : zero;
  }

  function line(planned: PlannedLine<Taxed & { price: Amount }>, units: N, divisor: N, isModifier: boolean) {
    const { source, discounts } = planned;
    // The quantity that falls on one part: 3 units split in 2 give 1.5, and all amounts below are
    // for that part.
    const share = units.div(divisor);
    const taxes = taxesOf(source);
    const inclusive = source.israteinclusive === '1' && taxes.length > 0;
    // A prorated discount is a percentage whatever its type; other fixed ones are an amount per
    // unit.
    const amounts = (kind: string, base: N) =>
      discounts
        .filter((discount) => discount.ispromodiscount === kind)
        .map(({ discount_type, isprorate_amount, value = 0 }) =>
          discount_type === '1' || isprorate_amount ? percent(base, value) : n(value).times(share),
        );

    const gross = n(source.price).times(share);
    const shown = amounts('2', gross);
    const promoted = sum([...amounts('1', gross), ...shown].map(r4));
    const net = inclusive ? withoutTax(gross.minus(promoted), taxes, share) : gross.minus(promoted);
    // An inclusive price is rounded per unit and then multiplied. 7 units at 10 including 10% are
    // 70 gross and 63.63636 net, or 9.0909 each, which makes 63.6363.
    const lowered = inclusive ? r4(net.div(share)).times(share) : net;
    const ordinary = sum(amounts('0', lowered).map(r4));
    // Without discounts the tax is taken on the rounded net of the whole share instead, 63.6364 in
    // that example.
    const taxed = inclusive && discounts.length === 0 ? r4(net) : lowered;
    const exempting = discounts.some((discount) => discount.istaxexempted === '1');
    const tax = taxOn(taxed, taxed.minus(ordinary), taxes, share, exempting);

    const shownTotal = sum(shown.map(r4));
    const base = lowered.plus(shownTotal);
    let total = lowered.plus(tax.total).minus(ordinary);
    // Rounds the undivided line, then splits it, so that the parts add up to the rounded amount.
    if (isModifier || discounts.length === 0) total = r4(total.times(divisor)).div(divisor);
    // Promotions of kind '2' are shown in the base and taken off again here. This also replaces
    // the rounded total above with an unrounded one.
    if (shownTotal.gt(zero)) total = base.plus(tax.total).minus(ordinary).minus(shownTotal);
    let drift = lowered.minus(net);
    // The drift is a net amount, so it is scaled up to the price with tax; a net of 0 would divide
    // by zero.
    if (discounts.length && net.gt(zero)) drift = drift.times(gross.minus(promoted)).div(net);
    const blur = inclusive ? n(taxes.length + 1).div(n(10_000)) : zero;
    return { base, tax, ordinary, promoted, total, drift, blur };
  }

  function charge(row: ChargeRate, bases: Record<Flag, N>): N {
    const taxes = taxesOf(row);
    const value = row.extrachargepercent ?? 0;
    let rate = n(value);
    // A percentage is taken as net, whereas a fixed charge may include its taxes, which are taken
    // out before they are added again.
    if (row.extrachargetype === '1') rate = r4(percent(bases[row.applyon ?? 0], value));
    else if (row.israteinclusive === '1') rate = r4(withoutTax(rate, taxes, n(1)));
    return rate.plus(taxOn(rate, rate, taxes, n(1)).total);
  }

  function roundOff(total: N, drift: N, blur: N): N {
    const rule = master.roundOff;
    if (!rule) return total;
    // The rule gives steps per whole: 20 means steps of 0.05, so 3.37 is 67.4 steps and goes to
    // 67, or 3.35.
    const perWhole = n(rule.replace(/^[+-]/, ''));
    const steps = total.times(perWhole);
    const nearest = steps.plus(n(0.5)).floor().div(perWhole);
    const reach = (amount: N) => blur.plus(amount.gt(zero) ? r4(amount) : zero);
    // A forced direction applies only if the nearest step is further off than rounding explains.
    // The 7 units above total 69.9999, and under "-1" they still give 70, not 69.
    const beyondDrift =
      nearest.gt(total.plus(reach(zero.minus(drift)))) || total.gt(nearest.plus(reach(drift)));
    // Negating, flooring and negating again rounds up: "+1" takes 12.2 to 13.
    if (beyondDrift && rule[0] === '+') return zero.minus(zero.minus(steps).floor()).div(perWhole);
    return beyondDrift && rule[0] === '-' ? steps.floor().div(perWhole) : nearest;
  }

  return (plan: OrderPlan) => {
    const lines = plan.items
      .filter((item) => !item.voided)
      .flatMap((item) => {
        const [quantity, divisor] = [n(item.quantity), n(item.divisor)];
        const modifiers = item.modifiers.map((one) =>
          line(one, quantity.times(n(one.quantity)), divisor, true),
        );
        return [line(item, quantity, divisor, false), ...modifiers];
      });
    const base = sum(lines.map((one) => one.base));
    const ordinary = sum(lines.map((one) => one.ordinary));
    const itemTotal = sum(lines.map((one) => one.total));
    let running = itemTotal;
    for (const row of plan.charges) {
      // The bases are rebuilt for each charge, so one on the running total also covers the charges
      // before it.
      running = running.plus(charge(row, { 0: base, 1: running, 2: base.minus(ordinary) }));
    }
    const orderDiscount = ({ discount_type, discount_apply_on, value = 0 }: ChosenDiscount) =>
      r4(discount_type === '1' ? percent(discount_apply_on === '1' ? running : base, value) : n(value));
    const discount = sum(plan.discounts.map(orderDiscount));
    const [tips, paid] = [sum(plan.tips.map(n)), sum(plan.payments.map(n))];
    const unrounded = r4(running.minus(discount).plus(tips));
    // Charges raise the total in proportion, so the drift of the lines is scaled along with it.
    const drift = sum(lines.map((one) => one.drift)).times(
      itemTotal.gt(zero) ? running.div(itemTotal) : n(1),
    );
    const rounded = roundOff(unrounded, drift, sum(lines.map((one) => one.blur)));
    const final = rounded.toDecimalPlaces(master.digits);
    const out = (value: N) => r4(value).toNumber();
    return {
      taxes: lines.flatMap((one) => one.tax.texts),
      totals: {
        basepriceTotal: out(base),
        taxTotal: out(sum(lines.map((one) => one.tax.total))),
        roundoffTotal: out(rounded.minus(unrounded)),
        totalPaid: out(paid),
        totalTip: out(tips),
        totalExtracharge: out(running.minus(itemTotal)),
        totalDiscount: out(discount),
        totalItemDiscount: out(ordinary),
        totalPromoDiscount: out(sum(lines.map((one) => one.promoted))),
        finalTotal: out(final),
        baldue: out(final.minus(paid)),
        hiddenRoundOff: out(final.minus(rounded)),
        surChargeData: {},
      },
    };
  };
}
