import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, inSession } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { type Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Numeric } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { orderName } from '../engine/order-name.ts';
import { OrderApiService } from './order-api.service.ts';

/** The order screen locks with `islock`, the settlement with `status`. */
export type LockRequest = { foliounkid: string } & (
  { islock: 0 | 1 | '0' } | { status: 0 | 1; guesttype?: 'GUESTLOCK' }
);

/** A row of the lock list. */
export interface LockedOrder {
  foliounkid?: string;
  display_order_no: string;
  Table_Name: string;
  Order_Type: string;
}

export interface LockListRequest {
  outletunkid: string;
  /** The position of the first row wanted, counted from 1. */
  page_no: number;
  page_size: number;
  selectedAll: boolean;
  /** What the dialog holds: locked orders in all, rows, ticked ones, and whether these can be released. */
  total: number;
  count: number;
  selectedCount: number;
  showActions: boolean;
}

const IN_USE = 'This transaction is in use by another user. You cannot perform any operation on it.';

/** Keeps two terminals from working on one saved order. */
@Injectable({ providedIn: 'root' })
export class TransactionLockService {
  private readonly API = inject(ApiService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('TRANSACTIONLOCK');
  private readonly common = new Common();
  /** Orders that the user has taken over for what he is doing. */
  private takenOver?: Set<string>;

  /** Within `work`, who has taken orders over isn't asked again. */
  async askingOnce<Result>(work: () => Promise<Result>): Promise<Result> {
    this.takenOver = new Set();
    return work().finally(() => (this.takenOver = undefined));
  }

  /** Resolves when the orders are free or the user takes them over; else rejects without a value, or as the request did. */
  async canContinueNetLock(foliounkids: string): Promise<true> {
    await this.askForLock(foliounkids);
    return true;
  }

  /** Reads what is free in one go with the question whether it is, since a slow line makes each wait felt. */
  async readWhenFree<Result>(foliounkids: string, read: () => Promise<Result>): Promise<Result> {
    const reading = read();
    reading.catch(() => undefined);
    // Whoever had it may have gone on working until the user took it over.
    return (await this.askForLock(foliounkids)) === 'free' ? reading : read();
  }

  /** The names of the orders that somebody else holds: the back office only says that there are some. Never rejects. */
  async namesInUse(foliounkids: string): Promise<string> {
    const ids = foliounkids.split(',');
    const isHeld = async (id: string) => isLocked(await this.orderApiService.checkIsGuestLock(id));
    try {
      const held = ids.length > 1 ? await Promise.all(ids.map(isHeld)) : [true];
      const orders = await this.orderApiService.getmultiOrderData(ids.filter((_, at) => held[at]).join());
      return orders.map(({ guestdata }) => orderName(guestdata)).join(', ');
    } catch (failure) {
      return this.failures.log(failure) ?? '';
    }
  }

  async updateGuestLockData(request: LockRequest): Reply {
    return inSession(await this.API.doPost(tunnel('frontservice/updatelockGuest', request)));
  }

  /** Releases the orders whose ids are joined by ",", whoever holds them. */
  async updateGuestLockDataSelected(request: { foliounkid: string }): Reply {
    return inSession(await this.API.doPost(tunnel('frontservice/updatelockGuestSelected', request)));
  }

  loadLockGuest(request: LockListRequest): Reply<LockedOrder[] | undefined, { cnt?: Numeric }> {
    return this.API.doPost(tunnel('frontservice/lockGuestlist', request));
  }

  private async askForLock(foliounkids: string): Promise<'free' | 'takenOver'> {
    const reply = await this.orderApiService.checkIsGuestLock(foliounkids);
    if (reply.status === 'Error') void this.zqAlert.showAlertMessage('Error', 'Something went wrong');
    if (!isAccepted(reply, 'Success')) throw undefined;
    if (!isLocked(reply) || this.takenOver?.has(foliounkids)) return 'free';
    if (!(await this.takeOver(foliounkids))) throw undefined;
    this.takenOver?.add(foliounkids);
    return 'takenOver';
  }

  private async takeOver(foliounkids: string): Promise<boolean> {
    const names = await this.namesInUse(foliounkids);
    const message = `${names && `<b>${escapeHtml(names)}</b><br>`}${IN_USE}`;
    if (!this.common.hasPrivilege(Privilege.transactionLock)) {
      void this.zqAlert.showAlertMessage('Warning', message);
      return false;
    }
    const question = `${message}<br><br><b>Do you want to unlock it?</b>`;
    return this.zqAlert.askConfirmation({ title: 'Order Lock', message: question, primaryButton: 'Unlock' });
  }
}

const isLocked = ({ data }: { data?: { islock?: string } }): boolean => data?.islock === 'true';
