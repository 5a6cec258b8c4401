import { isOn } from '../../../../core/records/values.ts';
import { round4 } from '../../../../order/engine/amounts.ts';
import { divisorOf } from '../../../../order/engine/line-facts.ts';
import type { ModifierLine, OrderItemLine, SoldLine } from '../../../../order/engine/order-record.ts';

/** What a row shows beside its name. */
export interface Figures {
  quantity: number | string;
  unit: number;
  total: number;
}

export function nameOf(line: SoldLine, showDefaultName: boolean): string {
  return (!showDefaultName && line.alternate_name) || line.product_name;
}

export function modifierNameOf(modifier: ModifierLine, showDefaultName: boolean): string {
  const name = nameOf(modifier, showDefaultName);
  return modifier.short_name ? `[${modifier.short_name}] ${name}` : name;
}

/** `net`: before discounts and taxes. */
export function lineFigures(line: OrderItemLine, net: boolean): Figures {
  const divisor = divisorOf(line);
  return {
    quantity: shareOf(line.quantity, divisor),
    unit: net ? line.baseprice : line.totalprice / line.quantity,
    total: (net ? line.baseprice * line.quantity : line.totalprice) / divisor,
  };
}

export function modifierFigures(modifier: ModifierLine, line: OrderItemLine, net: boolean): Figures {
  const divisor = divisorOf(line);
  const units = round4(modifier.quantity * line.quantity);
  return {
    quantity: isOn(line.soldbyweight) ? round4(units / divisor) : shareOf(units, divisor),
    unit: net ? modifier.price : modifier.totalmodprice / units,
    total: (net ? modifier.price * units : modifier.totalmodprice) / divisor,
  };
}

/** The style class of the line's state in the kitchen. */
export function stateOf(line: OrderItemLine): 'holdcourse' | 'hold' | 'item-add-update' | '' {
  if (line.holdcourse) return 'holdcourse';
  if (line.hold) return 'hold';
  return line.addFlag === 0 || line.updated === 1 ? 'item-add-update' : '';
}

/** 2 split by 3 reads "2/3". */
function shareOf(quantity: number, divisor: number): number | string {
  return divisor === 1 || quantity % divisor === 0 ? quantity / divisor : `${quantity}/${divisor}`;
}
