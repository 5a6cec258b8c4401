import { memberOf } from './http.ts';
import { isNoSession, RequestError } from './server-reply.ts';

export const SESSION_EXPIRED = 'Session Expired';

/** The back office, or a rule of ours, said no. `message` is for the user; empty when no reason was given. */
export class Refusal extends Error {
  override readonly name = 'Refusal';
  readonly status = 'error';
  /** The reply that refused, for the log and for callers that tell its kinds apart. */
  readonly reply: unknown;

  constructor(message: string, reply?: unknown) {
    super(message);
    this.reply = reply;
  }
}

/** What a reply or a refusal says to the user, in `data.message` or `message`; else the empty text. */
export function messageOf(failure: unknown): string {
  if (isNoSession(failure)) return SESSION_EXPIRED;
  // "The server answered 500" helps nobody, and the text of a bug even less.
  if (failure instanceof RequestError && failure.status) return messageOf(failure.error);
  if (failure instanceof Error && !isFailure(failure)) return '';
  const messages = [memberOf(memberOf(failure, 'data'), 'message'), memberOf(failure, 'message')];
  return messages.find((message): message is string => typeof message === 'string' && message !== '') ?? '';
}

/** A path's sign of success: its `status`, letter for letter, or the `statusCode` 200. */
export type SuccessWord = 'success' | 'Success' | 200;

export function isAccepted(reply: unknown, word: SuccessWord = 'success'): boolean {
  return word === 200 ? Number(memberOf(reply, 'statusCode')) === 200 : memberOf(reply, 'status') === word;
}

/** The reply, if it says `word`. Any other, an empty one and "no session" too, is thrown as a `Refusal`. */
export function accepted<R>(reply: R, word: SuccessWord = 'success'): NonNullable<R> {
  if (!isAccepted(reply, word)) throw new Refusal(messageOf(reply), reply);
  return reply as NonNullable<R>;
}

/** The reply whatever it says, unless the login has expired: that is thrown as a `Refusal`. */
export function inSession<R>(reply: R): R {
  if (isNoSession(reply)) throw new Refusal(SESSION_EXPIRED, reply);
  return reply;
}

/** For a path without a word for success: the reply, unless it is "no session" or says "error" in any case. */
export function unlessError<R>(reply: R): R {
  const status = memberOf(inSession(reply), 'status');
  if (typeof status === 'string' && status.toLowerCase() === 'error')
    throw new Refusal(messageOf(reply), reply);
  return reply;
}

/** A refusal or a failed request: what a user is told, as opposed to a fault of ours. */
export const isFailure = (error: unknown): error is Refusal | RequestError =>
  error instanceof Refusal || error instanceof RequestError;

/** What a proxy answers for a back office that it can't reach, or that is still at work. */
const GATEWAY_FAILURES = [502, 503, 504];

/** The back office itself gave no answer, so the request may or may not have been carried out. */
export const isUnanswered = (error: unknown): boolean =>
  // A reply that was fine but for its text comes from something in between, such as a hotel's login page.
  error instanceof RequestError && (error.status < 300 || GATEWAY_FAILURES.includes(error.status));

/** A refusal of ours, for want of an answer. */
export const mayHaveArrived = (failure: unknown): boolean =>
  failure instanceof Refusal && isUnanswered(failure.reply);
