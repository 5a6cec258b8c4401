/*
 * Holds the caption, icon and optional kind for the button of each board action, as plain data
 * that the card passes to its template.
 */
import type { TextKey } from '../../core/texts/text.ts';
import type { BoardAction } from './board.rules.ts';

/** `save` leads the order on, `cancel` ends it. */
type Look = [label: TextKey, icon: string, kind?: 'save' | 'cancel'];

/**
 * The actions are the keys of `conditionsOf` in the board rules. A condition added there therefore
 * doesn't compile until it has an entry here and a handler in `BoardActions`. The order of the
 * entries has no influence on the card, which follows the order of the conditions. Entries without
 * a third element have no kind.
 */
export const BUTTONS: Record<BoardAction, Look> = {
  view: ['delivery_manager.lbl_view', 'eye-outline'],
  recall: ['delivery_manager.lbl_recall', 'enter-outline'],
  accept: ['delivery_manager.lbl_accept', 'checkmark-outline', 'save'],
  decline: ['delivery_manager.lbl_decline', 'close-outline', 'cancel'],
  foodReady: ['delivery_manager.lbl_foodready', 'bag-check-outline', 'save'],
  additionalRider: ['order.lbl_additional_rider', 'people-outline', 'save'],
  riderRequest: ['order.lbl_rider_request', 'people-outline', 'save'],
  assignDriver: ['delivery_manager.lbl_assign_driver', 'person-add-outline', 'save'],
  dispatch: ['delivery_manager.lbl_dispatch', 'bicycle-outline', 'save'],
  callBack: ['delivery_manager.lbl_call_back', 'close-outline', 'cancel'],
  complete: ['delivery_manager.lbl_complete', 'checkmark-outline', 'save'],
  acceptReturn: ['delivery_manager.lbl_accept_return', 'checkmark-outline', 'save'],
  undo: ['delivery_manager.lbl_undo_action', 'arrow-undo-outline'],
  settle: ['delivery_manager.lbl_settle', 'card-outline'],
  void: ['delivery_manager.lbl_void', 'trash-outline'],
  print: ['delivery_manager.lbl_print', 'print-outline'],
  reprintKot: ['delivery_manager.lbl_reprint_kot', 'restaurant-outline'],
};
