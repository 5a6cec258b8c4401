// In peripheral mode the device itself is the terminal, with printers of its own.
import type { OutletRow } from '../records/outlet-records.ts';
import { type Flag, isOn } from '../records/values.ts';

type Outlet = Pick<OutletRow, 'outlet_peripheral_enable'>;

/** The outlet decides on it where it may and does, else the company. */
export function isPeripheralMode(
  outlet: Outlet | undefined,
  companyWide: Flag | undefined,
  outletWise: Flag | undefined,
): boolean {
  return isOn(ownMode(outlet, outletWise) ?? companyWide);
}

/** "1" or "0"; undefined where the outlet doesn't decide. */
export function ownMode(outlet: Outlet | undefined, outletWise: Flag | undefined): string | undefined {
  const mode = String(outlet?.outlet_peripheral_enable);
  return isOn(outletWise) && (mode === '0' || mode === '1') ? mode : undefined;
}
