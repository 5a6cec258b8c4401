import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered, Refusal, type SuccessWord } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';

/** The back office may have done what it was asked, or not. */
export const wentUnanswered = (failure: unknown): boolean =>
  isUnanswered(failure instanceof Refusal ? failure.reply : failure);

/**
 * How every inventory request travels. Offline it says so and rejects with nothing; a reply that is no success
 * is thrown as a `Refusal`. Callers show both kinds of failure through `Failures`.
 */
@Injectable({ providedIn: 'root' })
export class InventoryClient {
  private readonly api = inject(ApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly internetService = inject(NetworkStatusService);

  requireNetwork(): void {
    if (this.internetService.isInternetConnected()) return;
    this.zqAlert.showNoInternetMessage();
    throw null;
  }

  async post<Data, Extra = unknown>(
    url: string,
    request: object,
    word: SuccessWord = 200,
  ): Reply<Data, Extra> {
    this.requireNetwork();
    return accepted(await this.api.doPost<Data, Extra>(tunnel(url, request)), word);
  }

  /** The reply's `data`. */
  async ask<Data>(url: string, request: object, word?: SuccessWord): Promise<Data> {
    return (await this.post<Data>(url, request, word)).data;
  }

  /** The `data` of a GET. */
  async get<Data>(url: string, data: object, word: SuccessWord = 200): Promise<Data> {
    this.requireNetwork();
    return accepted(await this.api.doGet<Data>({ url, data }), word).data;
  }

  /** Sends a whole document. */
  async save<Extra>(url: string, record: object, word: SuccessWord = 200): Reply<unknown, Extra> {
    this.requireNetwork();
    try {
      const send = (signal: AbortSignal) => this.api.doPostArray<unknown, Extra>(tunnel(url, record), signal);
      return accepted(await this.internetService.whileReachable(send), word);
    } catch (failure) {
      throw isUnanswered(failure) ? new Refusal(text('inventoryitem.lbl_save_unanswered'), failure) : failure;
    }
  }
}
