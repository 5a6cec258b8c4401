import { DestroyRef, inject } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { OWED_FOR_MS } from '../../order/engine/kitchen.ts';
import { Failures } from '../../ui/failures.ts';

interface NotedAnswer {
  /** The kind of order and its id. */
  id: string;
  outletunkid: string;
  sent: unknown;
  /** By which the back office's copy can be told from any other answer; of all attempts. */
  marks: string[];
  sentBy: string;
  /** Milliseconds since 1970. */
  at: number;
  isTold?: boolean;
}

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    answeredOrders: NotedAnswer[];
  }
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

export const HANDLED = 'This order has already been handled.';
const RETRY_MS = 10_000;

/**
 * Answers to orders from outside. Each goes out once, and is noted before: after a lost answer or a crash it is looked
 * up, so that the kitchen and the guest hear of it all the same, once. Made where `inject` works.
 */
export class NotedAnswers<Sent, Reply> {
  private readonly storage = inject(StorageService);
  private readonly log = new Failures('NOTIFICATION').log;
  private readonly common = new Common();
  private readonly kind: string;
  private readonly road: Road<Sent, Reply>;
  private readonly underWay = new Set<string>();
  private isSettling = false;
  private retry?: ReturnType<typeof setTimeout>;

  constructor(kind: 'guest' | 'hub', road: Road<Sent, Reply>) {
    this.kind = `${kind} `;
    this.road = road;
    const [events, life] = [inject(EventBus), inject(DestroyRef)];
    events.subscribe('contactless:connected', () => this.settle(), life);
    events.subscribe('morvel:connected', () => this.settle(), life);
    life.onDestroy(() => clearTimeout(this.retry));
    this.settleLater(0);
  }

  async send(order: string, sent: Sent, marks: string[], request: () => Promise<Reply>): Promise<Reply> {
    const id = this.kind + order;
    if (this.underWay.has(id)) throw new Refusal(HANDLED);
    const before = this.notes.find((note) => note.id === id);
    void claimTab(THIS_TAB);
    this.underWay.add(id);
    const allMarks = [...(before?.marks ?? []), ...marks];
    const outletunkid = this.common.getOutletID();
    this.write({ id, outletunkid, sent, marks: allMarks, sentBy: THIS_TAB, at: Date.now() });
    await this.storage.flush();
    try {
      const reply = await request().catch(async (failure: unknown) => {
        const refused = !isUnanswered(failure);
        const found = await this.road.find(sent, allMarks, refused).catch(() => undefined);
        if (found) return found;
        throw found === false && !refused ? new Refusal(HANDLED) : failure;
      });
      void this.finish(id, sent, reply);
      return reply;
    } catch (failure) {
      this.underWay.delete(id);
      if (isUnanswered(failure)) this.settleLater();
      else this.forget(id);
      throw failure;
    }
  }

  /** Finishes what an earlier page or a lost answer has left. Never rejects. */
  private async settle(): Promise<void> {
    clearTimeout(this.retry);
    if (this.isSettling) return;
    this.isSettling = true;
    for (const note of this.owed) await this.settleNote(note);
    this.isSettling = false;
    if (this.owed.length) this.settleLater();
  }

  private async settleNote({ id, sent, marks, sentBy }: NotedAnswer): Promise<void> {
    if (!(await claimTab(sentBy))) return;
    const reply = await this.road.find(sent as Sent, marks, false).catch(() => undefined);
    // Meanwhile the user may have answered again.
    if (reply === undefined || !this.owed.some((note) => note.id === id)) return;
    if (!reply) return this.forget(id);
    this.underWay.add(id);
    await this.finish(id, sent as Sent, reply);
  }

  private async finish(id: string, sent: Sent, reply: Reply): Promise<void> {
    const note = this.notes.find((noted) => noted.id === id);
    try {
      if (!note?.isTold) this.road.tell?.(sent, reply);
      if (note) this.write({ ...note, isTold: true });
      await this.road.print(sent, reply);
      this.forget(id);
    } catch (error) {
      this.log(error);
      this.settleLater();
    }
    this.underWay.delete(id);
  }

  /** What nobody is at work on. */
  private get owed(): NotedAnswer[] {
    return this.notes.filter(
      ({ id, outletunkid }) =>
        id.startsWith(this.kind) && !this.underWay.has(id) && sameId(outletunkid, this.common.getOutletID()),
    );
  }

  private settleLater(ms = RETRY_MS): void {
    clearTimeout(this.retry);
    this.retry = setTimeout(() => void this.settle(), ms);
  }

  private get notes(): NotedAnswer[] {
    return (this.storage.read('answeredOrders') ?? []).filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }

  private write(note: NotedAnswer): void {
    this.storage.add('answeredOrders', [...this.notes.filter(({ id }) => id !== note.id), note]);
  }

  private forget(id: string): void {
    this.storage.add(
      'answeredOrders',
      this.notes.filter((note) => note.id !== id),
    );
  }
}
