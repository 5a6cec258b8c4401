import type { ProviderCoupon } from '../../src/services/loyalty/coupons.rules.ts';
import { table } from '../core/store.ts';

/** A guest of the loyalty provider that the demo plays. */
export interface Member {
  id: string;
  mobile: string;
  points: number;
  /** Each can be redeemed once. */
  coupons: ProviderCoupon[];
  /** The code that was sent last, until it is used. */
  otp?: string;
}

export const members = table<Member, 'id'>('member', 'id', ['mobile']);
