import type { RatePlanRules } from '../../core/records/outlet-records.ts';
import { parseJson } from '../../core/records/values.ts';
import { isBlank, num, sameId } from './amounts.ts';
import type { RatePlanMaster } from './order-master.ts';
import type { Flag, OrderTypeName } from './order-record.ts';
import { orderTypeKey, orderTypeName } from './order-types.ts';
import { currentMinute, dayNumber, minuteOfDay, weekdayBit } from './working-time.ts';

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
    return (
      season !== undefined &&
      this.validateSeasonDate(season.startdate, season.enddate) &&
      this.validateSeasonDay(season.activedays) &&
      this.validateSeasonHours(season.starttime, season.endtime)
    );
  }

  /** Both dates count; an empty one sets no limit. */
  validateSeasonDate(start: string | null, end: string | null): boolean {
    const today = dayNumber(this.master.now());
    return (!start || dayNumber(start) <= today) && (!end || today <= dayNumber(end));
  }

  /** In spite of its name, the mask holds the days on which the season does not apply. */
  validateSeasonDay(activedays: Flag | null): boolean {
    return (num(activedays) & weekdayBit(this.master.now())) === 0;
  }

  /** The end minute counts; hours that pass midnight never apply. */
  validateSeasonHours(start: string, end: string): boolean {
    const minute = currentMinute(this.master.now());
    return minuteOfDay(start) <= minute && minute <= minuteOfDay(end);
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
