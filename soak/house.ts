import type { BackOffice } from '../e2e/back-office.ts';
import type { Dice } from './dice.ts';

const PRINT_MOMENTS = ['printonsave', 'printguestcheck', 'printonsettle', 'printonvoid'];
const ORDER_TYPES = ['dinein', 'takeaway', 'delivery'];

/**
 * Before the waiters sign in: each seed has a house of its own, with settings that change what is printed, reckoned and
 * counted, but not what a waiter taps. Gives them, for whoever looks into a fault.
 */
export async function furnish(office: BackOffice, dice: Dice): Promise<object> {
  const ids = async (table: string, key: string) =>
    (await office.demo<Record<string, string>[]>(`table/${table}`)).map((row) => row[key]);
  const flag = () => dice.pick(['0', '1']);
  const charges = ['', ...(await ids('extra_charge', 'extrachargeunkid'))];
  const rates = ['0', ...(await ids('rate_plan', 'priceunkid'))];
  const moments = PRINT_MOMENTS.flatMap((moment) => ORDER_TYPES.map((type) => `${moment}_${type}`));
  const house = {
    company: { RoundOffType: dice.pick(['', '1', '+20', '-10']) },
    outlet: {
      menuiteminventoryisactive: flag(),
      rateplanconfig: { dinein: [{ rate: dice.pick(rates) }], takeaway: [{ rate: dice.pick(rates) }] },
      outletconfiglist: {
        dinein: {
          ...{ paxlist: '1', courselist: '1', extrachargeunkid: dice.pick(charges) },
          ...{ printordertransfer: flag(), printitemtransfer: flag() },
        },
        takeaway: { extrachargeunkid: dice.pick(charges) },
        other: { shownetamt: flag() },
      },
    },
    terminal: { printSettings: Object.fromEntries(moments.map((moment) => [moment, dice.oneIn(2)])) },
    print_template: {
      settings: {
        groupingon: dice.pick(['', 'CATEGORY', 'SEAT', 'COURSE', 'ITEM']),
        combinePrintOnGrouping: flag(),
      },
    },
  };
  // It is asked for when the line goes and comes, and always on the web.
  if (dice.oneIn(3)) Object.assign(house.outlet, { manageordno: '1', centralizedorderno: '1' });
  for (const [table, set] of Object.entries(house)) await office.demo(`table/${table}`, { set });
  return house;
}
