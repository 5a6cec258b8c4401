/** The back office's usual reply. Some paths answer "success", some "Success"; some callers go by the code. */
export interface ServerReply<Data = unknown> {
  status: string;
  statusCode: number;
  message: string;
  data: Data;
}

/** A reply with its `data`, and with the `Extra` fields that some paths put beside it. */
export type Reply<Data = unknown, Extra = unknown> = Promise<ServerReply<Data> & Extra>;

/** The whole reply when the login has expired. It has no `status`, so it fails every test for success. */
export const NO_SESSION = 'no session';

export function isNoSession(reply: unknown): boolean {
  return reply === NO_SESSION;
}

/** Whether `status` is "success" in any letter case. */
export function isSuccess(reply: { status?: unknown } | null): boolean {
  return typeof reply?.status === 'string' && reply.status.toLowerCase() === 'success';
}

export interface ComboRow {
  id: string;
  name: string;
}

export interface Announcement {
  /** The application generations that are meant, or "all". */
  for: string | string[];
  title: string;
  content: string;
}

/** A request that brought no usable reply. */
export class RequestError extends Error {
  override readonly name = 'RequestError';
  /** The HTTP status; 0 when there was no answer, so that the request may or may not have been carried out. */
  readonly status: number;
  readonly statusText: string;
  /** The body of the error reply. */
  readonly error: unknown;

  constructor(status: number, statusText: string, error?: unknown) {
    super(status ? `The server answered ${status} ${statusText}` : statusText);
    this.status = status;
    this.statusText = statusText;
    this.error = error;
  }
}
