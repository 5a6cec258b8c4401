/*
 * Works out from an order's status, the outlet's approval setting and the user's rights which
 * actions are open, as one table of booleans.
 */
import { Privilege } from '../../core/privileges.ts';
import type { PurchaseOrderStatus } from '../../services/inventory/engine/records.ts';

export type OrderAction =
  'recall' | 'approve' | 'reject' | 'complete' | 'receive' | 'undo' | 'void' | 'print';

/** What an order offers. Where the outlet asks for approval, only an approved one is received or completed. */
export function allowAction(
  status: PurchaseOrderStatus,
  needsApproval: boolean,
  has: (right: Privilege) => boolean,
): Record<OrderAction, boolean> {
  const is = (...statuses: PurchaseOrderStatus[]) => statuses.includes(status);
  // False wherever no approval is asked, whatever the rights, so approve and reject vanish there.
  // That is why `complete` and `undo` look at the setting again. With approval, completing takes
  // both this right and the goods receipt right.
  const approves = needsApproval && has(Privilege.approvePurchaseOrder);
  const receives = has(Privilege.goodsReceipt);
  return {
    recall: is('CREATED') && has(Privilege.editPurchaseOrder),
    approve: approves && is('CREATED', 'REJECTED'),
    reject: approves && is('CREATED', 'APPROVED'),
    complete: receives && (needsApproval ? approves && is('APPROVED') : is('CREATED', 'APPROVED')),
    receive: receives && (needsApproval ? is('APPROVED') : !is('COMPLETED')),
    undo: is('COMPLETED') && (approves || !needsApproval),
    void: has(Privilege.voidPurchaseOrder),
    print: has(Privilege.printPurchaseOrder),
  };
}
