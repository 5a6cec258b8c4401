import { DestroyRef, inject } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { EventBus } from '../../core/event-bus.ts';
import { text } from '../../core/texts/text.ts';
import { SentNotes } from '../../order/roads/sent-notes.ts';
import { Failures } from '../../ui/failures.ts';

interface Answer<Sent> {
  sent: Sent;
  /** By which the back office's copy can be told from any other answer; of all attempts. */
  marks: string[];
  isTold?: boolean;
}

interface Road<Sent, Reply> {
  /**
   * The reply that got lost; undefined while the order waits, and false when the answer that it has got isn't this one.
   * `refused`: there was a reply, but it may have been about a repeat, which browsers send by themselves.
   */
  find(sent: Sent, marks: string[], refused: boolean): Promise<Reply | false | undefined>;
  /** Lets everybody know who has to. */
  tell?(sent: Sent, reply: Reply): void;
  /** Ends when the printer has the tickets. */
  print(sent: Sent, reply: Reply): Promise<void>;
}

/**
 * Answers to orders from outside. Each goes out once, and is noted before: after a lost answer or a crash it is looked
 * up, so that the kitchen and the guest hear of it all the same, once. Made where `inject` works.
 */
export class NotedAnswers<Sent, Reply> {
  private readonly log = new Failures('NOTIFICATION').log;
  /** By the order's id. */
  private readonly notes: SentNotes<Answer<Sent>>;
  private readonly road: Road<Sent, Reply>;

  constructor(kind: 'guest' | 'hub', road: Road<Sent, Reply>) {
    this.notes = new SentNotes(`${kind}Answers`, (answer, id) => this.settleOne(answer, id));
    this.road = road;
    const [events, life] = [inject(EventBus), inject(DestroyRef)];
    events.subscribe('contactless:connected', () => this.notes.settle(), life);
    events.subscribe('morvel:connected', () => this.notes.settle(), life);
    void this.notes.settle();
  }

  async send(id: string, sent: Sent, marks: string[], request: () => Promise<Reply>): Promise<Reply> {
    if (this.notes.isUnderWay(id)) throw new Refusal(text('morvelnotification.handled'));
    const answer = { sent, marks: [...(this.notes.find(id)?.marks ?? []), ...marks] };
    await this.notes.begin(id, answer);
    try {
      const reply = await request().catch(async (failure: unknown) => {
        const refused = !isUnanswered(failure);
        const found = await this.road.find(sent, answer.marks, refused).catch(() => undefined);
        if (found) return found;
        throw found === false && !refused ? new Refusal(text('morvelnotification.handled')) : failure;
      });
      this.finish(answer, reply, id).then(
        () => this.notes.end(id),
        (error: unknown) => {
          this.log(error);
          this.notes.leave(id);
        },
      );
      return reply;
    } catch (failure) {
      if (isUnanswered(failure)) this.notes.leave(id);
      else this.notes.end(id);
      throw failure;
    }
  }

  private async settleOne(answer: Answer<Sent>, id: string): Promise<boolean> {
    const reply = await this.road.find(answer.sent, answer.marks, false);
    // Meanwhile the user may have answered again.
    if (reply === undefined || this.notes.isUnderWay(id)) return false;
    if (reply)
      await this.finish(answer, reply, id).catch((error: unknown) => {
        this.notes.leave(id);
        throw error;
      });
    return true;
  }

  private async finish(answer: Answer<Sent>, reply: Reply, id: string): Promise<void> {
    if (!answer.isTold) this.road.tell?.(answer.sent, reply);
    this.notes.goOn(id, { ...answer, isTold: true });
    await this.road.print(answer.sent, reply);
  }
}
