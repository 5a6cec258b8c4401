import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { wordsOfDishes } from '../approval-words.ts';
import { isLive } from '../engine/line-facts.ts';
import { type DiscountableLine, isModifier } from './discount.rules.ts';

/** What is asked of a manager, with the right that makes it needless. */
const RIGHTS = { ItemDiscount: Privilege.itemDiscount, OrderDiscount: Privilege.orderDiscount };
type Kind = keyof typeof RIGHTS;

export interface Giving {
  /** Those for the case, of a manager's own discounts when there are any given. */
  offered: (approved?: DiscountDefinition[]) => DiscountDefinition[];
  /** Lets the user pick one. Rejects without a value when there is none, or he picks none. */
  pick: (discounts: DiscountDefinition[]) => Promise<DiscountDefinition>;
  /** What it is for, in the words that a manager reads. */
  subject: string;
}

export interface AllowedDiscount extends DiscountDefinition {
  /** The manager who allowed it, if the user may not. */
  userunkid?: string;
}

/** The one place that says when a manager must approve a discount, and which ones he may then give. */
@Injectable({ providedIn: 'root' })
export class DiscountOffers {
  private readonly managerGate = inject(ManagerGate);
  private readonly failures = new Failures('DISCOUNT');
  private readonly common = new Common();

  mayGive(kind: Kind): boolean {
    return this.common.hasPrivilege(RIGHTS[kind]);
  }

  /** The discount that may be given. Rejects without a value when there is none. */
  async choose(kind: Kind, { offered, pick, subject }: Giving): Promise<AllowedDiscount> {
    if (this.mayGive(kind)) return pick(offered());
    this.managerGate.checkReachable();
    // He sees which one it is, unless only his own list has any.
    const known = offered();
    const wanted = known.length ? await pick(known) : undefined;
    const words = wanted ? `${nameOf(wanted)}: ${subject}` : subject;
    const approval = await this.managerGate.managerConfirmation<DiscountDefinition>(kind, words);
    const allowed = offered(approval.data);
    const { userunkid } = approval;
    if (!wanted) return { ...(await pick(allowed)), userunkid };
    if (allowed.some(({ discountunkid }) => sameId(discountunkid, wanted.discountunkid)))
      return { ...wanted, userunkid };
    this.failures.tell('Warning', 'Sorry, this user do not have privilege to perform this operation!');
    throw undefined;
  }

  /** A discount on a dish grows with its quantity: whoever may not give it has each further portion approved. */
  async allowsMore(line: DiscountableLine, amount: number): Promise<boolean> {
    const given = (isModifier(line) ? [line] : [line, ...line.modifier.filter(isLive)])
      .flatMap(({ discount }) => discount)
      .filter(isLive);
    if (!given.length || this.mayGive('ItemDiscount')) return true;
    const names = [...new Set(given.map(({ discount_name }) => discount_name))].join(', ');
    const subject = `${names}: ${wordsOfDishes([line], amount)}`;
    return !!(await this.managerGate.authorize(false, 'ItemDiscount', subject));
  }
}

/** With the value, where that was typed. */
const nameOf = ({ discount_name, opendiscount, value }: DiscountDefinition): string =>
  isOn(opendiscount) ? `${discount_name} (${value})` : discount_name;
