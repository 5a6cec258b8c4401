import { Pipe, type PipeTransform } from '@angular/core';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Numeric } from '../../core/records/values.ts';

const storage = new StorageService();
const decimals = new CurrencyDecimalPipe();

/** In place of a figure that isn't known: a zero would be read as one. */
export const UNKNOWN = '–';

/** On the dashboard the sign always stands first, whatever the currency's placement. */
export const signedAmount = (value: Numeric | null | undefined): string =>
  value === undefined || value === null
    ? UNKNOWN
    : `${storage.read('currencySetting')?.sign ?? ''} ${decimals.transform(value)}`;

@Pipe({ name: 'signed' })
export class SignedAmountPipe implements PipeTransform {
  transform(value: Numeric | null | undefined): string {
    return signedAmount(value);
  }
}
