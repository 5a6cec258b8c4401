import { Privilege } from '../../../core/privileges.ts';
import { dueOf, type TableOrderCard } from '../../../services/dine-in/table-orders.ts';

export type PanelSource = 'DINEIN' | 'ROOMSERVICE';
export type PanelAction =
  | 'newOrder'
  | 'recall'
  | 'settle'
  | 'post'
  | 'transfer'
  | 'split'
  | 'merge'
  | 'mergeAndSettle'
  | 'mergeAndPrint'
  | 'print'
  | 'reprintKot'
  | 'void';

export interface PanelFacts {
  source: PanelSource;
  /** All running orders of the table or room. */
  cards: readonly TableOrderCard[];
  ticked: readonly TableOrderCard[];
  /** The room's guest has checked out. */
  hasLeft?: boolean;
  /** Nothing is posted to rooms. */
  hotelIsOff?: boolean;
  has: (right: Privilege) => boolean;
}

/** In the order of the buttons. */
const CONDITIONS: Record<PanelAction, (facts: PanelFacts) => boolean> = {
  newOrder: ({ source, cards, hasLeft, has }) =>
    !hasLeft &&
    has(Privilege.newOrder) &&
    (source !== 'DINEIN' || !cards.length || has(Privilege.orderOnBusyTable)),
  recall: ({ ticked, has }) =>
    ticked.length === 1 &&
    has(dueOf(ticked[0]) === 0 ? Privilege.recallSettledOrder : Privilege.recallRunningOrder),
  settle: ({ ticked, has }) => ticked.length === 1 && has(Privilege.settleOrder),
  post: (facts) => facts.source === 'ROOMSERVICE' && !facts.hotelIsOff && CONDITIONS.settle(facts),
  transfer: ({ source, ticked, has }) =>
    source === 'DINEIN' && ticked.length > 0 && has(Privilege.transferTable),
  split: ({ ticked, has }) => ticked.length === 1 && !ticked[0].morvel_ref_id && has(Privilege.splitOrder),
  merge: ({ ticked, has }) => ticked.length > 1 && has(Privilege.mergeOrders),
  mergeAndSettle: (facts) => CONDITIONS.merge(facts) && facts.has(Privilege.settleOrder),
  mergeAndPrint: (facts) =>
    CONDITIONS.merge(facts) && (facts.has(Privilege.printGuestCheck) || facts.has(Privilege.printReceipt)),
  print: ({ ticked }) => ticked.length === 1,
  reprintKot: ({ ticked, has }) => ticked.length === 1 && has(Privilege.reprintKot),
  void: ({ ticked }) => ticked.length > 0,
};

export const allowedActions = (facts: PanelFacts): PanelAction[] =>
  (Object.keys(CONDITIONS) as PanelAction[]).filter((action) => CONDITIONS[action](facts));
