import { text } from '../texts/text.ts';
import { isUnanswered, Refusal } from './refusal.ts';

/** The attempts to store one thing. After a lost answer the back office is asked whether it is there already. */
export class SureSending<Sent, Stored> {
  private readonly request: (sent: Sent) => Promise<Stored>;
  private readonly find: (sent: Sent) => Promise<Stored | false | undefined>;
  private unanswered?: Sent;

  /**
   * `find` compares all that was sent, and gives nothing or false for what has not arrived as it is. While it
   * rejects, nothing is sent again. `unanswered` was sent before, perhaps by a page that is gone.
   */
  constructor(
    request: (sent: Sent) => Promise<Stored>,
    find: (sent: Sent) => Promise<Stored | false | undefined>,
    unanswered?: Sent,
  ) {
    this.request = request;
    this.find = find;
    this.unanswered = unanswered;
  }

  /** Gives what is stored, which may be that of an earlier attempt. */
  async send(sent: Sent): Promise<Stored> {
    if (this.unanswered && (await this.find(this.unanswered))) {
      const earlier = await this.find(sent);
      this.unanswered = undefined;
      // Corrected since: neither may it pass for stored, nor a second one join the first without a word.
      if (!earlier) throw new Refusal(text('front_common.lbl_stored_as_before'));
      return earlier;
    }
    try {
      return await this.request(sent);
    } catch (failure) {
      if (!isUnanswered(failure)) throw failure;
      this.unanswered = sent;
      const arrived = await this.find(sent).catch(() => false as const);
      if (!arrived) throw failure;
      return arrived;
    }
  }
}
