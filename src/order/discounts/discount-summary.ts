import { escapeHtml } from '../../core/html.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { checkProcessDiscount, type ScannedLine } from './discount.rules.ts';

/** HTML that tells which lines have the discount already, and which are left out for what reason. */
export function discountSummary(scanned: readonly ScannedLine[], showDefaultName: boolean): string {
  const names = (test: (line: ScannedLine) => boolean) =>
    scanned
      .filter(test)
      .map(({ line }) => escapeHtml((!showDefaultName && line.alternate_name) || line.product_name));
  return (
    alreadyApplied(names((line) => checkProcessDiscount(line, 'REMOVEALLANDAPPLY'))) +
    leftOut(
      names((line) => line.isCategoryRestricted),
      names(({ line, isCategoryRestricted }) => !isCategoryRestricted && !isOn(line.discountable)),
      names((line) => line.isDiscountAmountGreaterThanPrice),
    )
  );
}

const bold = (words: string) => `<b>${words}</b>`;

function alreadyApplied(names: string[]): string {
  if (names.length === 0) return '';
  const list = names.map((name) => `<li>${name}</li>`).join('');
  return `<div>${bold(text('order.lbl_note'))} ${text('order.lbl_already_discount_msg')}<ul>${list}</ul></div>`;
}

function leftOut(otherCategory: string[], notDiscountable: string[], tooSmall: string[]): string {
  const reasons = [
    otherCategory.length &&
      `${text('order.lbl_selected_discount_is_msg')} ${bold(text('order.lbl_not_applicable_category_msg'))}`,
    notDiscountable.length &&
      `${text('order.lbl_they_are_msg')} ${bold(text('order.lbl_not_discountable_msg'))}`,
    tooSmall.length &&
      `${text('order.lbl_the_discount_msg')} ${bold(text('order.lbl_amount_greater_msg'))} ${text('order.lbl_than_price_msg')}`,
  ].filter(Boolean);
  if (reasons.length === 0) return '';

  const sentence = [
    text('order.lbl_following_items_msg'),
    bold(text('order.lbl_ignored_msg')),
    text('order.lbl_operation_because_msg'),
    ...(reasons.length > 1 ? [text('order.lbl_either_msg')] : []),
    reasons.join(` ${text('order.lbl_or_msg')} `),
  ].join(' ');
  const lists = [otherCategory, [...notDiscountable, ...tooSmall]].map(
    (names) => `<p>${names.join(', ')}</p>`,
  );
  return `<p>${bold(text('order.lbl_note'))} <span>${sentence}.</span></p><br/>${lists.join('')}`;
}
