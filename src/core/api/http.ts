import { parseJson } from '../records/values.ts';
import { NO_SESSION, RequestError } from './server-reply.ts';

export interface HttpRequest {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string;
  responseType?: 'json' | 'text' | 'arraybuffer' | 'blob';
  credentials?: RequestCredentials;
  /** Until the last byte of the reply; without it, the request waits as long as the browser does. */
  timeoutMs?: number;
  /** Gives the request up; it then fails like one that got no answer. */
  signal?: AbortSignal;
  /** Goes out although the page is being unloaded. For small bodies only. */
  keepalive?: boolean;
}

export interface HttpReply {
  body: unknown;
  headers: Headers;
}

/** One request. Every failure, also an unreadable reply, is a `RequestError`. */
export async function send(request: HttpRequest): Promise<HttpReply> {
  const { url, method, headers, body, credentials, keepalive, timeoutMs, responseType = 'json' } = request;
  const abort = new AbortController();
  const timer = timeoutMs === undefined ? undefined : setTimeout(() => abort.abort(), timeoutMs);
  const giveUp = () => abort.abort();
  if (request.signal?.aborted) giveUp();
  request.signal?.addEventListener('abort', giveUp);
  try {
    const response = await fetch(url, {
      method,
      headers,
      body,
      credentials,
      keepalive,
      signal: abort.signal,
    });
    return { body: await read(response, responseType), headers: response.headers };
  } catch (error) {
    if (error instanceof RequestError) throw error;
    throw new RequestError(0, abort.signal.aborted ? 'The request timed out' : 'No connection to the server');
  } finally {
    clearTimeout(timer);
    request.signal?.removeEventListener('abort', giveUp);
  }
}

async function read(response: Response, type: HttpRequest['responseType']): Promise<unknown> {
  const { ok, status, statusText } = response;
  if (!ok) throw new RequestError(status, statusText, parseJson(await response.text().catch(() => '')));
  if (type === 'arraybuffer') return response.arrayBuffer();
  if (type === 'blob') return response.blob();
  const text = await response.text();
  if (type === 'text' || text === NO_SESSION) return text;
  const body = text.trim() === '' || text.trim() === 'null' ? null : parseJson(text);
  // The login page of a hotel's wireless network, for instance.
  if (body === undefined) throw new RequestError(status, 'with an unreadable reply', text);
  return body;
}

/** A member of a body that may be anything. */
export function memberOf(body: unknown, name: string): unknown {
  return (body as Record<string, unknown> | null | undefined)?.[name];
}
