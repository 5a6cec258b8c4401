import { escapeHtml } from '../../core/html.ts';
import { text } from '../../core/texts/text.ts';
import type { AnyDiscount } from '../engine/rewards.ts';

/** For the question that comes before their loss, as HTML; empty without any. */
export function spentRewards(rewards: readonly AnyDiscount[]): string {
  const names = [...new Set(rewards.map(({ remark, discount_name }) => remark || discount_name))];
  return names.length ? `<br><b>${escapeHtml(names.join(', '))}</b> ${text('order.lbl_reward_spent')}` : '';
}
