import { inject } from '@angular/core';
import { filter, firstValueFrom, map, Subject } from 'rxjs';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AppEnvironment } from '../app-environment.ts';
import { EventBus } from '../event-bus.ts';
import { UserMessages } from '../ports.ts';
import { StorageService } from '../records/storage.service.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';
import type { UpdateNotice } from '../update/update-notice.ts';
import { type HttpRequest, memberOf, send } from './http.ts';
import { goesOutOnce } from './once.ts';
import { addressOf, type RequestBody, withIdentity } from './request-body.ts';
import { RequestError, type ServerReply } from './server-reply.ts';
import { TokenInterceptor } from './token-interceptor.ts';

export type RequestOptions = Pick<HttpRequest, 'headers' | 'responseType' | 'signal' | 'keepalive'>;

const ATTEMPTS = 3;
const TOAST_MS = 6000;
/** By the number of failed attempts. */
const FAILURE_NOTICES = new Map([
  [1, 'This may take a while.'],
  [ATTEMPTS, 'Application was not able to connect with the server.'],
]);
const NOT_SIGNED_IN = 'login-screen';
const PING_CHARACTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

const forcedUpdateReply = () => ({ status: 'error', statusCode: 400 });

/** The envelope of every call: identity, token, time-out, attempts and the forced-update gate. `once.ts` lists what is never repeated. */
export abstract class BackOfficeClient {
  protected readonly storage = inject(StorageService);
  protected readonly eventListener = inject(EventBus);
  protected readonly zqAlert = inject(UserMessages);
  private readonly tokenInterceptor = inject(TokenInterceptor);

  private told = { failed: 0, until: 0 };
  /** For each answer, when it was asked for. */
  private readonly answers = new Subject<number>();

  /** Milliseconds for one attempt; for a ping, until the next one goes out beside it. */
  readonly timeouts = { call: 100_000, ping: 2500 };

  get apiUrl(): string {
    return AppEnvironment.urls.apiUrl;
  }

  /** The standard call. Rejects with a `RequestError`; a refusal is a reply like any other. */
  async prepareHit<R = ServerReply>(
    path: string,
    data?: object | null,
    options?: RequestOptions,
  ): Promise<R> {
    if (AppUpdateInfo.hasForceUpdate()) return forcedUpdateReply() as R;
    const body = this.appendData(data, path);
    const url = this.apiUrl + path;
    if (goesOutOnce(path, body)) return this.post(url, body, options, this.timeouts.call);
    return body['isSingleHit'] === '1'
      ? this.executeSingleHit(url, body, options)
      : this.executeHit(url, body, options);
  }

  appendData(data?: object | null, path?: string): RequestBody {
    return withIdentity(this.storage, data, path);
  }

  /** Posts to a full address, again when there is no answer; `apiCallCount` lets the server spot the repeat. */
  executeHit<R = ServerReply>(url: string, data: object, options?: RequestOptions): Promise<R> {
    // Callers go on changing their records while we wait, and a repeat must say what the first attempt said.
    const body = JSON.parse(JSON.stringify(data)) as RequestBody;
    return withAttempts(
      (failed) =>
        this.post<R>(url, failed ? { ...body, apiCallCount: failed } : body, options, this.timeouts.call),
      (failed) => options?.signal?.aborted || this.tellOfFailure(failed),
    );
  }

  /** One attempt without a time-out, for reports that take as long as they take. */
  executeSingleHit<R = ServerReply>(url: string, data: object, options?: RequestOptions): Promise<R> {
    return this.post(url, { ...data }, options);
  }

  /**
   * `status` 200 means that the back office is reachable: it has answered this, or anything else meanwhile. What was
   * asked for before `lostAt`, when the network went, may only have been on its way.
   */
  async doPing(lostAt = 0): Promise<{ status: number | string; statusCode?: number }> {
    if (AppUpdateInfo.hasForceUpdate()) {
      this.eventListener.publish('app:update-info', AppUpdateInfo.getUpdateInfo());
      return forcedUpdateReply();
    }
    const url = AppEnvironment.urls.pingUrl + cacheBreaker();
    const body = {
      platform: AppPlatform.PLATFORM,
      companyunkid: this.storage.read('companySetting')?.companyid ?? NOT_SIGNED_IN,
      userunkid: this.storage.read('userSetting')?.userunkid ?? NOT_SIGNED_IN,
      appSetting: this.storage.read('appSetting') ?? NOT_SIGNED_IN,
    };
    const known = new AbortController();
    const ping = (timeoutMs: number) =>
      this.post<{ status: number }>(url, body, { signal: known.signal }, timeoutMs);
    const otherAnswer = firstValueFrom(
      this.answers.pipe(
        filter((askedAt) => askedAt > lostAt),
        map(() => ({ status: 200 })),
      ),
    );
    try {
      return await Promise.race([firstAnswer(ping, this.timeouts.ping), otherAnswer]);
    } finally {
      // Else the slower ones would go on for seconds, on a line that is slow already.
      known.abort();
    }
  }

  protected async request<R>(request: HttpRequest): Promise<R> {
    const askedAt = performance.now();
    try {
      const { body } = await this.tokenInterceptor.intercept(request, send);
      if (request.url.startsWith(this.apiUrl)) this.answers.next(askedAt);
      return body as R;
    } catch (error) {
      this.APIErrorHandler(error);
      throw error;
    }
  }

  /** Stores the notice and has it shown when it is due, or taken down when it no longer is. */
  protected announceUpdate(notice: UpdateNotice): void {
    const isWithdrawn = AppUpdateInfo.isUpdateAvailable(null, true) && !notice.available;
    if (AppUpdateInfo.isUpdateAvailable(notice, notice.force) || isWithdrawn) {
      this.eventListener.publish('app:update-info', notice);
    }
  }

  private APIErrorHandler(error: unknown): void {
    const notice = error instanceof RequestError && memberOf(error.error, 'update_info');
    if (notice) this.announceUpdate(notice);
  }

  private post<R>(
    url: string,
    body: RequestBody,
    options: RequestOptions = {},
    timeoutMs?: number,
  ): Promise<R> {
    return this.request({
      method: 'POST',
      url: addressOf(url, body),
      headers: { 'Content-type': 'application/json', ...options.headers },
      body: JSON.stringify(body),
      responseType: options.responseType,
      signal: options.signal,
      keepalive: options.keepalive,
      timeoutMs,
    });
  }

  /** Calls fail in flocks, as at a start without a network: a notice isn't replaced by one that says no more. */
  private tellOfFailure(failed: number): void {
    const message = FAILURE_NOTICES.get(failed);
    const now = performance.now();
    if (!message || (now < this.told.until && failed <= this.told.failed)) return;
    this.told = { failed, until: now + TOAST_MS };
    this.zqAlert.showNotification(message, TOAST_MS);
  }
}

/** The server gave no answer at all. */
const isSilence = (error: unknown): boolean => error instanceof RequestError && !error.status;

/** Tries again only after silence. */
async function withAttempts<R>(
  attempt: (failed: number) => Promise<R>,
  onNoAnswer?: (failed: number) => void,
): Promise<R> {
  for (let failed = 0; ;) {
    try {
      return await attempt(failed);
    } catch (error) {
      if (!isSilence(error)) throw error;
      failed++;
      onNoAnswer?.(failed);
      if (failed === ATTEMPTS) throw error;
    }
  }
}

/**
 * Asks again when an attempt has failed or takes long. A late answer still counts, until all are given up together:
 * a slow line is no dead one.
 */
async function firstAnswer<R>(
  attempt: (timeoutMs: number) => Promise<R>,
  patienceMs: number,
  left = ATTEMPTS,
): Promise<R> {
  const answer = attempt(left * patienceMs);
  if (left === 1) return answer;
  const failed = answer.then(() => false, isSilence);
  const late = new Promise<boolean>((resolve) => setTimeout(resolve, patienceMs, true));
  if (!(await Promise.race([failed, late]))) return answer;
  const answers = [answer, firstAnswer(attempt, patienceMs, left - 1)];
  return Promise.any(answers).catch(() => Promise.race(answers));
}

function cacheBreaker(): string {
  const pick = () => PING_CHARACTERS[Math.floor(Math.random() * PING_CHARACTERS.length)];
  return Array.from({ length: 6 }, pick).join('');
}
