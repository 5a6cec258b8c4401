import type { ChoiceRow } from '../../core/choice-row.ts';
import type { OutletRow } from '../../core/records/session-records.ts';
import { sameId } from '../../core/records/values.ts';

type Outlet = Pick<OutletRow, 'outletunkid' | 'outlet_peripheral_enable'>;
type Listed = Outlet & Pick<OutletRow, 'outlet_name' | 'outlettype'>;

export interface OutletFacts {
  all: readonly Listed[];
  /** Those that the user may work in. */
  own: readonly Outlet[];
  current?: Outlet;
  /** Stores are worked in the browser only. */
  withStores: boolean;
  /** Each outlet decides on peripheral mode, and a terminal is made for one mode. */
  modePerOutlet: boolean;
}

export function outletChoices({ all, own, current, withStores, modePerOutlet }: OutletFacts): ChoiceRow[] {
  const mode = String(current?.outlet_peripheral_enable);
  const keepsMode = modePerOutlet && (mode === '0' || mode === '1');
  return all
    .filter((outlet) => !sameId(outlet.outletunkid, current?.outletunkid))
    .filter((outlet) => withStores || outlet.outlettype !== 'STORE')
    .filter((outlet) => !keepsMode || String(outlet.outlet_peripheral_enable) === mode)
    .map(({ outletunkid: id, outlet_name: value }) => ({
      id,
      value,
      disable: !own.some((outlet) => sameId(outlet.outletunkid, id)),
    }));
}
