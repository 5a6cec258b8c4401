import { activeDay } from '../../core/availability.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import type { RatePlanRules } from '../../core/records/outlet-records.ts';
import { parseJson } from '../../core/records/values.ts';
import { isBlank, sameId } from './amounts.ts';
import type { RatePlanMaster } from './order-master.ts';
import type { Flag, OrderTypeName } from './order-record.ts';
import { orderTypeKey, orderTypeName } from './order-types.ts';
import { dayNumber, outletTime } from './working-time.ts';

export type RatePlanRule = NonNullable<RatePlanRules['dinein']>[number];

/** The rate plan that stands for the products' own prices. */
export const BASE_PRICES = '0';

/** Which prices apply to an order now: the user's choice for the session, else the outlet's rules. */
export class RatePlanResolver {
  private readonly master: RatePlanMaster;

  constructor(master: RatePlanMaster) {
    this.master = master;
  }

  getRatePlan(orderType: Flag, tableId: Flag | null = ''): string {
    return this.getOverRiddenRatePlan(orderType) || String(this.getRatePlanRule(orderType, tableId).rate);
  }

  getOverRiddenRatePlan(orderType: Flag): string {
    const name = orderTypeName(orderType);
    return name ? String(this.master.ratePlanOverride?.[`${orderTypeKey(name)}rateplan`] ?? '') : '';
  }

  /** The first rule that matches. Only dine-in orders have a floor. */
  getRatePlanRule(orderType: Flag, tableId: Flag | null = ''): RatePlanRule {
    const name = orderTypeName(orderType);
    const rules =
      name && parseJson<RatePlanRules>(this.master.terminal?.rateplanconfig)?.[orderTypeKey(name)];
    const dineIn = name === 'DINEIN';
    const floorId = this.getFloorID(tableId);
    const matching = rules?.find(({ season, floor }) => {
      const onFloor = isBlank(floor) || (dineIn && sameId(floor, floorId));
      return isBlank(season) ? onFloor : (onFloor || !dineIn) && this.isSeasonActive(season);
    });
    return matching ?? { rate: BASE_PRICES, season: '', floor: '' };
  }

  /** The id of the first active season, or the empty text. */
  getSessionID(): string {
    return Object.keys(this.master.seasons).find((id) => this.isSeasonActive(id)) ?? '';
  }

  isSeasonActive(seasonId: Flag | null | undefined): boolean {
    const season = isBlank(seasonId) ? undefined : this.master.seasons[seasonId];
    if (!season) return false;
    // In spite of their name, these are the days on which the season does not apply.
    const { activedays: inactive_days, starttime: active_time_from, endtime: active_time_to } = season;
    const day = activeDay({ inactive_days, active_time_from, active_time_to }, outletTime(this.master), true);
    return day !== undefined && this.validateSeasonDate(season.startdate, season.enddate, dateText(day));
  }

  /** Both dates count; an empty one sets no limit. */
  validateSeasonDate(start: string | null, end: string | null, day = this.master.now()): boolean {
    const today = dayNumber(day);
    return (!start || dayNumber(start) <= today) && (!end || today <= dayNumber(end));
  }

  getFloorID(tableId: Flag | null | undefined): string {
    if (isBlank(tableId)) return '';
    for (const floor of this.master.floors) {
      const table = floor.tablelist?.find(({ tableunkid }) => sameId(tableunkid, tableId));
      if (table) return table.floorunkid;
    }
    return '';
  }

  getOrderType(orderType: Flag): OrderTypeName | undefined {
    return orderTypeName(orderType);
  }
}
