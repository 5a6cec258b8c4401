import type { LineRights } from '../../core/user-rights.ts';
import type { ModifierLine, OrderHeader, OrderItemLine } from '../engine/order-record.ts';

export type LineAction = 'add' | 'remove' | 'voiditem' | 'askquantity' | 'showinfo' | 'showModifInfo';

/** The pending void line of an item, or an empty record when it has none. */
export type PendingVoidLine = OrderItemLine | Record<string, never>;

/** What an action on a line needs. `Line` is a modifier only for a void. */
export interface LineActionContext<Line extends OrderItemLine | ModifierLine = OrderItemLine> {
  /** Handed back unchanged. */
  index: number;
  action?: LineAction;
  itemPrivileges: LineRights;
  guestdata?: OrderHeader;
  /** The order's own record; it is changed in place. */
  item: Line;
  /** A copy from before the action. */
  originalItem: Line;
  /** A copy of what `findPendingVoid` gives; the action replaces it. */
  other_data: PendingVoidLine;
  /** A second copy, which stays as it is. */
  original_other_data: PendingVoidLine;
  /** For a dialog, which changes the quantity long before it answers: puts `other_data` on the order now. */
  onPendingVoid?: (pending: PendingVoidLine) => void;
  /** `product`: the line that carries the modifier. */
  modalData?: { seats?: number; product?: OrderItemLine };
}

export interface LineChangeResult<Line extends OrderItemLine | ModifierLine = OrderItemLine> {
  hasChanges: boolean;
  /** "void" when the user asked to void the whole line. */
  action: 'void' | '';
  item: Line;
  index: number;
  /** To be kept in the order in place of the item's earlier pending void line; when empty, that one goes. */
  other_data: PendingVoidLine;
}

export function hasLine(pending: PendingVoidLine): pending is OrderItemLine {
  return 'productunkid' in pending;
}
