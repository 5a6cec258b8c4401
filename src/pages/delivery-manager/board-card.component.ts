/*
 * Shows one delivery order with its facts, its remaining time and the buttons allowed at the
 * moment. What depends on the order alone is prepared once by `cardOf`, while the rider's wait and
 * the buttons are worked out anew with every change of an input, including the clock. The card
 * carries out nothing itself: it emits the chosen action, and the current time and the user's
 * rights come from outside.
 */
import { ChangeDetectionStrategy, Component, Input, type OnChanges, output } from '@angular/core';
import { Common } from '../../core/common.ts';
import { padZero } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { isOn } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { type HubOrder, sourceOf, statusOf } from '../../services/online-orders/hub-order.ts';
import { ClickOutsideDirective } from '../../ui/directives/click-outside.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { capitalised } from '../shared/online-order/break-up.rules.ts';
import { addressOf, hasExtraRider } from '../shared/online-order/order-facts.rules.ts';
import { SourceMarkComponent } from '../shared/online-order/source-mark.component.ts';
import { TimeLeftComponent } from '../shared/online-order/time-left.component.ts';
import { isClosed, NO_DELAY, spanOnBoard, timeOf } from '../shared/online-order/timing.rules.ts';
import { BUTTONS } from './board-buttons.ts';
import {
  allowedActions,
  type BoardAction,
  type BoardRights,
  completionOf,
  orderNumberOf,
  riderWaitAt,
} from './board.rules.ts';

/**
 * A status that isn't named here, such as 'dispatched', gets an empty tone in `cardOf`.
 */
const TONES: Partial<Record<string, string>> = {
  placed: 'stop',
  cancelled: 'stop',
  confirmed: 'later',
  onhold: 'later',
  prepared: 'wait',
  returned: 'wait',
  completed: 'go',
};

/** What stays the same until the order is read again. */
function cardOf(order: HubOrder) {
  const { customer } = order;
  const { details } = order.order;
  const [source, status] = [sourceOf(order), statusOf(order)];
  const settings = new Common().getOutletConfig('delivery');
  const orderedAt = timeOf(details.ordered_time);
  // Return details are used just for a cancelled Swiggy order; in other cases `returned` stays
  // undefined, and so does the block built from it below.
  const returned = source === 'swiggy' && status === 'cancelled' ? details.return_details : undefined;
  // Capitalised first, since the label below compares it with 'Completed' and 'Failed'.
  const stage = capitalised(returned?.return_stage ?? '');
  // Pairs of icon and value. A value may be false, empty or missing, for instance when the
  // outlet's settings switch it off, and its line is then left out of the result.
  const lines = [
    [
      'time-outline',
      details.formatted_time || (orderedAt && DateTimeUtil.formatedDateTime(new Date(orderedAt))),
    ],
    ['call-outline', source === 'quenby' && customer.phone],
    ['pricetag-outline', isOn(settings?.gstin_number) && customer.gstin_number],
    ['pricetag-outline', isOn(settings?.referenceno) && details.ref_no],
    ['location-outline', addressOf(order)],
    ['bicycle-outline', details.drivername?.replaceAll(' || ', ', ')],
    ['bicycle-outline', details.additional_rider_data?.replaceAll(' || ', ', ')],
  ] as const;
  // A closed order has no time span to count down, and a completed one gets its delivery times
  // instead. For a return, the stages 'Completed' and 'Failed' are put after the caption for a
  // return, because they would say too little alone; other stages stand as they are.
  return {
    status,
    number: orderNumberOf(order),
    tone: TONES[status] ?? '',
    lines: lines.flatMap(([icon, value]) => (value ? { icon, value } : [])),
    span: isClosed(order) ? undefined : spanOnBoard(order),
    completion: status === 'completed' ? completionOf(order) : undefined,
    hasExtraRider: hasExtraRider(order),
    returned: returned && {
      label: ['Completed', 'Failed'].includes(stage)
        ? `${text('delivery_manager.lbl_return')} ${stage}`
        : stage,
      comment: returned.return_comment || 'Orders have been returned by the customer',
    },
  };
}

/** One order of the delivery board. */
@Component({
  selector: 'board-card',
  imports: [
    ClickOutsideDirective,
    CurrencyDecimalPipe,
    IconDirective,
    SourceMarkComponent,
    TextPipe,
    TimeLeftComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'card', role: 'article', '[attr.aria-label]': 'card.number' },
  templateUrl: './board-card.component.html',
  styleUrl: './board-card.component.css',
})
export class BoardCardComponent implements OnChanges {
  @Input({ required: true }) order!: HubOrder;
  @Input({ required: true }) rights!: BoardRights;
  /** In ms. */
  @Input({ required: true }) now = 0;
  readonly act = output<BoardAction>();

  protected readonly buttons = BUTTONS;
  protected readonly noDelay = NO_DELAY;
  protected readonly timeCaptions = {
    timeoutIn: text('delivery_manager.lbl_timeout_in'),
    left: text('delivery_manager.lbl_left'),
    timedOut: text('delivery_manager.lbl_timed_out'),
  };
  /**
   * Filled by the first `ngOnChanges`, which Angular runs before it evaluates the template and the
   * host's label.
   */
  protected card!: ReturnType<typeof cardOf>;
  protected riderWait: ReturnType<typeof riderWaitAt>;
  protected actionButtons: BoardAction[] = [];
  protected showDetail = false;

  ngOnChanges(changes: { order?: unknown }): void {
    // Angular reports a change when the reference differs. An order altered in place, as by the
    // print counter, therefore keeps its `card`, but its buttons follow with the next input
    // change, such as a tick of `now`.
    if (changes.order) this.card = cardOf(this.order);
    this.riderWait = riderWaitAt(this.order, this.now);
    this.actionButtons = allowedActions(this.order, this.rights, this.now);
  }

  protected minutesOf(seconds: number): string {
    // Takes whole seconds: 190 gives '3 : 10'.
    return `${Math.floor(seconds / 60)} : ${padZero(seconds % 60)}`;
  }
}
