import { inject, Injectable } from '@angular/core';
import { AppEnvironment } from '../app-environment.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { type HttpReply, type HttpRequest, memberOf } from './http.ts';
import { Refusal } from './refusal.ts';
import { isNoSession, RequestError } from './server-reply.ts';

/** Shows the session token to the back office, and to nobody else; only it may renew or end the session. */
@Injectable({ providedIn: 'root' })
export class TokenInterceptor {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);

  async intercept(
    request: HttpRequest,
    next: (request: HttpRequest) => Promise<HttpReply>,
  ): Promise<HttpReply> {
    if (!isBackOffice(request.url)) return next(request);

    const token = this.storage.getRaw('acid');
    // An answer can take minutes. One about an earlier token must not end or take over the present session.
    const stillCounts = () => this.storage.getRaw('acid') === token;
    try {
      const reply = await next({
        ...request,
        headers: { ...request.headers, ...forgeryGuard(request), acid: `Bearer ${token}` },
      });
      if (!stillCounts()) return reply;
      const renewed = reply.headers.get('acid');
      // Without a token there was no session to end, as on the page for a forgotten password.
      const ended = endsSession(reply.body) && (token !== null || !isNoSession(reply.body));
      if (ended) this.eventListener.publish('user:sessionLogout');
      else if (renewed) this.storage.addRaw('acid', renewed);
      return reply;
    } catch (error) {
      const ended = error instanceof RequestError && error.status === 400 && endsSession(error.error);
      if (ended && stillCounts()) this.eventListener.publish('user:sessionLogout');
      throw error;
    }
  }
}

/** The login has expired, which sends the user to the login page. */
export function endsSession(body: unknown): boolean {
  return isNoSession(body) || memberOf(body, 'error') === 'invalid_token';
}

/** Whether this refusal or failed request was about the session, which the login page says already. */
export function isEndedSession(failure: unknown): boolean {
  return endsSession(failure instanceof Refusal ? failure.reply : memberOf(failure, 'error'));
}

function isBackOffice(url: string): boolean {
  return isRelative(url) || originOf(url) === originOf(AppEnvironment.urls.baseUrl);
}

/** Decided by the browser's own parser, for which "//host" and "/\host" lead elsewhere. */
function isRelative(url: string): boolean {
  // A scheme that no request has, so that "https:host" doesn't pass for a path.
  const base = 'ftp://relative.invalid';
  return new URL(url, base).origin === base;
}

function originOf(url: string): string {
  return new URL(url, location.href).origin;
}

/** Repeats the server's anti-forgery cookie, if it has set one. */
function forgeryGuard({ method, url }: HttpRequest): Record<string, string> {
  const token = /(?:^|; )XSRF-TOKEN=([^;]+)/.exec(document.cookie)?.[1];
  if (!token || method === 'GET' || originOf(url) !== location.origin) return {};
  return { 'X-XSRF-TOKEN': decodeURIComponent(token) };
}
