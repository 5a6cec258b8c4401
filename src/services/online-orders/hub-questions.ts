/*
 * Puts the questions that precede an acceptance, a refusal or a call back, and resolves to the
 * members that the answer adds. The order's source chooses the question, and a source without one
 * resolves to an empty object at once. Typed answers go through `ask`, which holds the prompt open
 * until the rules find no problem; choices go through the modal service. Nothing is remembered
 * from one question to the next.
 */
import { inject, Injectable } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { sameId } from '../../core/records/values.ts';
import type { AlertInput } from '../../ui/alert/alert-options.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { PreparationTimeComponent } from '../../ui/minutes/preparation-time.component.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import {
  type HubItem,
  type HubOrder,
  type HubOrderDetails,
  momentOf,
  nameOf,
  sourceOf,
} from './hub-order.ts';
import {
  DECLINE_REASONS,
  minutesAfter,
  minutesProblem,
  OUT_OF_STOCK,
  stockEntries,
  type StockEntry,
  timingsProblem,
} from './hub.rules.ts';
import { PenaltyNoticeComponent } from './penalty-notice.component.ts';

/**
 * By the `name` of each input; numbers come back as text too.
 */
type Typed = Record<string, string>;
export type Timings = Partial<
  Pick<HubOrderDetails, 'prep_time' | 'delivery_time' | 'expected_delivery_time'>
>;

/**
 * Minutes offered at first. They keep to `timingsProblem`: preparation is at most 30 and not above
 * delivery.
 */
const USUAL = { preparation: 20, delivery: 30 };

/**
 * What the marketplaces want to know before a status changes. Each question names its order: cards move, and a tap may
 * have met another. One that is closed rejects without a reason.
 */
@Injectable({ providedIn: 'root' })
export class HubQuestions {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);

  async timings(order: HubOrder): Promise<Timings> {
    switch (sourceOf(order)) {
      case 'zomato': {
        const inputs = [
          { name: 'prep_time', placeholder: 'Prep. Time', value: USUAL.preparation },
          { name: 'delivery_time', placeholder: 'Delivery Time', value: USUAL.delivery },
        ];
        // With 20 and 30 the prompt closes; 35 and 40 breaks the limit of 30, and 25 and 20 has
        // the preparation outlast the delivery.
        const { prep_time, delivery_time } = await this.ask(order, 'Timings (in minutes)', inputs, (typed) =>
          timingsProblem(typed['prep_time'], typed['delivery_time']),
        );
        // Counted from the moment of the answer: 30 minutes add 1,800,000 ms. A fraction is cut
        // off, so "12.5" counts as 12 here, while `delivery_time` keeps the text as typed.
        return { prep_time, delivery_time, expected_delivery_time: minutesAfter(Date.now(), delivery_time) };
      }
      case 'quenby': {
        const inputs = [{ name: 'Estimate_Time', placeholder: 'Estimate Time', value: USUAL.preparation }];
        const { Estimate_Time: delivery_time } = await this.ask(
          order,
          'Estimate Time (in minutes)',
          inputs,
          (typed) => minutesProblem(typed['Estimate_Time']),
        );
        // Counted from when the order was placed, not from now: placed at 12:00 and answered at
        // 12:05 with 25, it is expected at 12:25.
        const expected_delivery_time = minutesAfter(
          momentOf(order.order.details.ordered_time),
          delivery_time,
        );
        // Only one number was asked for, so the preparation is the usual 20 whatever was typed.
        return { prep_time: USUAL.preparation, delivery_time, expected_delivery_time };
      }
      case 'swiggy': {
        const delivery_time = await this.modalCtrl.openSmallModal(PreparationTimeComponent, {
          about: nameOf(order),
        });
        return { delivery_time, expected_delivery_time: minutesAfter(Date.now(), delivery_time) };
      }
      default:
        return {};
    }
  }

  /** The members that a cancellation carries. */
  async declineReason(order: HubOrder): Promise<object> {
    const bands = order.time_to_penalty_map;
    // The cost is shown before the reasons. If the notice rejects, the method ends there and no
    // reason is asked for.
    if (sourceOf(order) === 'zomato' && bands?.length) {
      const orderedAt = momentOf(order.order.details.ordered_time);
      await this.modalCtrl.openSmallModal(PenaltyNoticeComponent, { about: nameOf(order), bands, orderedAt });
    }
    // The ids are places in the list counted from 1, so "Kitchen is full" is sent as 5. Reordering
    // the reasons changes what is sent and parts `OUT_OF_STOCK` from its text.
    const data = DECLINE_REASONS.map((value, index) => ({ id: String(index + 1), value }));
    const title = `Select Reason: ${nameOf(order)}`;
    const { id, value } = await this.modalCtrl.pickOne({ title, data });
    const reason = { rejection_message_id: Number(id), vendor_rejection_message: value };
    return sameId(id, OUT_OF_STOCK) ? { ...reason, items: await this.outOfStock(order.order.items) } : reason;
  }

  async callBackReason(order: HubOrder): Promise<string> {
    const typed = await this.ask(
      order,
      'Enter reason to get contact from swiggy partner',
      [{ name: 'Reject_Reason', placeholder: 'Enter Reason' }],
      ({ Reject_Reason }) =>
        Reject_Reason.trim() ? '' : 'Please add reason to get contact from swiggy partner!',
    );
    return typed['Reject_Reason'].trim();
  }

  private async outOfStock(items: HubItem[]): Promise<StockEntry[]> {
    const entries = stockEntries(items);
    // The JSON text as key merges entries alike in id, title and kind: two burgers with the same
    // extra cheese offer the cheese once.
    const distinct = new Map(entries.map((entry) => [JSON.stringify(entry), entry]));
    const chosen = await this.modalCtrl.pickMany({
      title: 'Choose which items to mark as out of stock.',
      data: [...distinct.values()].map(({ ref_id, title }) => ({ id: String(ref_id), value: title })),
      isSelectionMandatoryOnSave: true,
    });
    // Filters the full list, not the distinct one, so the cheese chosen once is returned for both
    // burgers.
    return entries.filter(({ ref_id }) => chosen.some(({ id }) => sameId(id, ref_id)));
  }

  /** The prompt stays open for as long as there is a `problem` with what was typed. */
  private async ask(
    order: HubOrder,
    title: string,
    inputs: AlertInput[],
    problem: (typed: Typed) => string,
  ): Promise<Typed> {
    let answer: Typed | undefined;
    // The result tells the prompt whether it may close; `answer` is set only when `problem`
    // returned the empty text.
    const handler = (typed: Typed) => {
      if (problem(typed)) this.zqAlert.showNotification(problem(typed));
      else answer = typed;
      return !!answer;
    };
    // The name contains what the guest entered, hence the escaping.
    await this.zqAlert.awaitPrompt(title, escapeHtml(nameOf(order)), inputs, [
      { text: 'Cancel' },
      { text: 'Continue', handler },
    ]);
    // Still undefined after Cancel or any other way of closing; the caller's await then throws
    // `false`.
    return answer ?? Promise.reject(false);
  }
}
