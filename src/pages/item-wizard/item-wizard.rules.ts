import { isEmpty } from '../../core/records/values.ts';
import type { ItemWizardAnswers } from '../../order/items/item-dialogs.ts';
import { type ItemRuleResult, QuantityQuestion } from '../../order/items/item-order-rules.ts';
import type { WorkingItem } from '../../order/items/item-records.ts';
import { MAX_QUANTITY, MAX_SEAT, priceLimits, SMALLEST_WEIGHT } from '../../order/items/line.rules.ts';

export type NumberStep = 'seat' | 'price' | 'qty';
export type WizardStep = 'name' | 'course' | NumberStep;

/** What has been entered so far; of the course, its id. */
export type WizardValues = Record<WizardStep, string>;

export interface Bounds {
  min: number;
  max: number;
}

type Questions = Pick<ItemRuleResult, 'askName' | 'askCourse' | 'askPax' | 'isOpenPrice' | 'askQty'>;

export function stepsOf({ askName, askCourse, askPax, isOpenPrice, askQty }: Questions): WizardStep[] {
  const asked = { name: askName, course: askCourse, seat: askPax, price: isOpenPrice, qty: askQty };
  return (Object.keys(asked) as WizardStep[]).filter((step) => asked[step]);
}

export function boundsOf(
  item: Parameters<typeof priceLimits>[0],
  askQty: QuantityQuestion,
): Record<NumberStep, Bounds> {
  return {
    seat: { min: 1, max: MAX_SEAT },
    price: priceLimits(item),
    qty: { min: askQty === QuantityQuestion.weight ? SMALLEST_WEIGHT : 1, max: MAX_QUANTITY },
  };
}

export function isWithin(entry: string, { min, max }: Bounds): boolean {
  return !isEmpty(entry) && Number(entry) >= min && Number(entry) <= max;
}

export function answersOf(
  item: Pick<WorkingItem, 'product_name' | 'alternate_name' | 'alternate_name_print'>,
  steps: readonly WizardStep[],
  values: WizardValues,
): ItemWizardAnswers {
  const typed = steps.includes('name') ? values.name.trim() : undefined;
  // The step starts with one of the item's names, and whoever leaves it keeps them all.
  const name = typed === item.product_name || typed === item.alternate_name ? undefined : typed;
  return {
    product_name: name ?? item.product_name,
    alternate_name: name ?? item.alternate_name,
    alternate_name_print: name ?? item.alternate_name_print,
    courseunkid: values.course,
    seat: values.seat,
    price: values.price,
    quantity: values.qty,
  };
}
