import { Pipe, type PipeTransform } from '@angular/core';
import { toDecimals } from '../../order/engine/amounts.ts';
import { Common } from '../common.ts';
import { isEmpty, type Numeric } from '../records/values.ts';

function withDecimals(value: Numeric | null | undefined, digits: Numeric): string {
  return isEmpty(value) ? '' : toDecimals(parseFloat(String(value)), Number(digits));
}

@Pipe({ name: 'fixedDecimal' })
export class FixedDecimalPipe implements PipeTransform {
  transform(value: Numeric | null | undefined, digits: Numeric = 2): string {
    return withDecimals(value, digits);
  }
}

/** An amount with the base currency's decimals. */
@Pipe({ name: 'currencyDecimal' })
export class CurrencyDecimalPipe implements PipeTransform {
  private readonly common = new Common();

  transform(value: Numeric | null | undefined): string {
    return withDecimals(value, this.common.getCurDigitsAfterDecimal());
  }
}

/** Characters of the longest one, for the width of a column that never cuts an amount. */
export function longestAmount(amounts: readonly (Numeric | null | undefined)[]): number {
  const shown = new CurrencyDecimalPipe();
  return Math.max(0, ...amounts.map((amount) => shown.transform(amount).length));
}
