/*
 * Answers the loyalty calls from the member table, in which guests are found by their mobile
 * number. A lookup gives points and coupons, or a message for a stranger, while sending and
 * redeeming refuse strangers. Redeeming takes two calls: `sendCode` saves a code with the member,
 * then `redeem` compares it, for points and coupons alike.
 */
import { randomInt } from 'node:crypto';
import { num } from '../../src/order/engine/amounts.ts';
import { discounts } from '../catalog/tables.ts';
import { sendMessage } from '../company/tables.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { type Member, members } from './tables.ts';

const TERMS = { max_redemption_value_in_percentage: 10, min_bill_for_redemption: 5 };
const STRANGER = 'This number is not in the loyalty programme.';

const findMember = (call: Call) => members.find({ mobile: call.text('customer_mobile') });

function details(call: Call): object {
  const member = findMember(call);
  return {
    resultValue: member
      ? { loyalty_points: member.points, coupons: member.coupons, ...TERMS }
      : { message: STRANGER },
  };
}

/** The code is in the outbox. */
function sendCode(call: Call): void {
  const member = findMember(call) ?? refuse(STRANGER);
  // The upper bound is exclusive, so codes run from 1000 to 9999 and have four digits.
  const otp = String(randomInt(1000, 10_000));
  members.save({ ...member, otp });
  sendMessage({ channel: 'SMS', to: member.mobile, subject: 'Your reward', text: `Your code is ${otp}.` });
}

/**
 * Taking `otp` out of the member here keeps it out of the row given to `save`. Both checks precede
 * the save, so a refusal changes nothing.
 */
function redeem(call: Call, points: number, { otp, ...member }: Member): void {
  if (!otp || otp !== call.text('otp')) refuse('This code is wrong.');
  if (points > member.points) refuse('The guest has too few points.');
  members.save({ ...member, points: member.points - points });
}

function redeemCoupon(call: Call): void {
  const member = findMember(call) ?? refuse(STRANGER);
  const coupon =
    member.coupons.find(({ coupon_code }) => coupon_code === call.text('coupon_code')) ??
    refuse('This coupon has been used.');
  const points = num(coupon.extra_fields?.find(({ name }) => name === 'Points Value')?.value);
  // The coupon leaves only this copy; `redeem` saves it together with the points. With 500 points,
  // a coupon of 200 leaves 300.
  redeem(call, points, { ...member, coupons: member.coupons.filter((other) => other !== coupon) });
}

paths({
  'loyalty:customer_loyalty_details': { run: details },
  'loyalty:send_otp': { run: sendCode },
  'loyalty:redeem_coupon': { once: true, run: redeemCoupon },
  'loyalty:redeem_points': {
    once: true,
    run: (call) => redeem(call, Number(call.text('points')), findMember(call) ?? refuse(STRANGER)),
  },
  'frontservice/getLoyaltyDiscount': { ok: 'Success', run: () => ({ data: discounts.all() }) },
});
