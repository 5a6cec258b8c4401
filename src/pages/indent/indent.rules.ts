/*
 * Decides which actions an indent offers, from a table with one rule for each action. allowAction
 * looks up the rule and lets the action pass when tab, status and rights all fit.
 */
import { Privilege as P } from '../../core/privileges.ts';
import type { IndentStatus, IndentTab } from '../../services/inventory/engine/indent.ts';

interface Rule {
  /** Both, any and none, when left out. */
  tab?: IndentTab;
  statuses?: IndentStatus[];
  rights?: P[];
}

/**
 * With satisfies the keys stay literal, so IndentAction is a union of these names and not just
 * string.
 */
const RULES = {
  print: { rights: [P.printIndent] },
  recall: { statuses: ['CREATED'], rights: [P.editIndent] },
  email: { tab: 'FORWARDED' },
  void: { tab: 'FORWARDED', rights: [P.voidIndent] },
  approve: { tab: 'RECEIVED', statuses: ['CREATED', 'REJECTED'], rights: [P.approveIndent] },
  reject: { tab: 'RECEIVED', statuses: ['CREATED', 'APPROVED'], rights: [P.approveIndent] },
  complete: { tab: 'RECEIVED', statuses: ['APPROVED'], rights: [P.approveIndent] },
  undo: { tab: 'RECEIVED', statuses: ['COMPLETED'] },
  issue: { tab: 'RECEIVED', statuses: ['APPROVED'], rights: [P.stockTransfer, P.editIndent] },
  consolidate: { tab: 'RECEIVED', statuses: ['APPROVED'], rights: [P.consolidateIndents, P.purchaseOrder] },
} satisfies Record<string, Rule>;

export type IndentAction = keyof typeof RULES;

export function allowAction(
  action: IndentAction,
  status: IndentStatus,
  tab: string,
  hasRight: (right: P) => boolean,
): boolean {
  const rule: Rule = RULES[action];
  // A part left out is compared with the caller's own value and so passes. Listed rights are
  // needed together: stockTransfer without editIndent doesn't allow issue.
  return (
    (rule.tab ?? tab) === tab &&
    (rule.statuses ?? [status]).includes(status) &&
    (rule.rights ?? []).every(hasRight)
  );
}
