import { isEmpty, type Numeric } from '../../core/records/values.ts';
import type { ItemWizardAnswers } from '../../order/items/item-dialogs.ts';
import { type ItemRuleResult, QuantityQuestion } from '../../order/items/item-order-rules.ts';
import type { WorkingItem } from '../../order/items/item-records.ts';
import { MAX_QUANTITY, MAX_SEAT, SMALLEST_WEIGHT } from '../../order/items/line.rules.ts';

export type NumberStep = 'seat' | 'price' | 'qty';
export type WizardStep = 'name' | 'course' | NumberStep;

/** What has been entered so far; of the course, its id. */
export type WizardValues = Record<WizardStep, string>;

export interface Bounds {
  min: number;
  max?: number;
}

type Questions = Pick<ItemRuleResult, 'askName' | 'askCourse' | 'askPax' | 'isOpenPrice' | 'askQty'>;

export function stepsOf({ askName, askCourse, askPax, isOpenPrice, askQty }: Questions): WizardStep[] {
  const asked = { name: askName, course: askCourse, seat: askPax, price: isOpenPrice, qty: askQty };
  return (Object.keys(asked) as WizardStep[]).filter((step) => asked[step]);
}

/** A maximum price that is empty or 0 is none: no price could ever meet it. */
export function boundsOf(
  item: { minimum_price?: Numeric | null; maximum_price?: Numeric | null },
  askQty: QuantityQuestion,
): Record<NumberStep, Bounds> {
  return {
    seat: { min: 1, max: MAX_SEAT },
    price: { min: Number(item.minimum_price ?? 0), max: Number(item.maximum_price) || undefined },
    qty: { min: askQty === QuantityQuestion.weight ? SMALLEST_WEIGHT : 1, max: MAX_QUANTITY },
  };
}

export function isWithin(entry: string, { min, max = Infinity }: Bounds): boolean {
  return !isEmpty(entry) && Number(entry) >= min && Number(entry) <= max;
}

export function answersOf(
  item: Pick<WorkingItem, 'product_name' | 'alternate_name' | 'alternate_name_print'>,
  steps: readonly WizardStep[],
  values: WizardValues,
): ItemWizardAnswers {
  const name = steps.includes('name') ? values.name.trim() : undefined;
  return {
    product_name: name ?? item.product_name,
    alternate_name: name ?? item.alternate_name,
    alternate_name_print: item.alternate_name_print,
    courseunkid: values.course,
    seat: values.seat,
    price: values.price,
    quantity: values.qty,
  };
}
