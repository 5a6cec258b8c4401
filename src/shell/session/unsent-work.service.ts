import { inject, Injectable } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { later } from '../../core/later.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import { isUnstored } from '../../order/engine/payment-facts.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import {
  inheritUnsavedOrders,
  leftByOthers,
  leftUnsaved,
  paymentName,
  type Unstored,
} from '../../services/order-actions/unsaved-orders.ts';
import type { WebTarget } from '../../services/session/web-sign-on.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { LastSyncService } from './last-sync.service.ts';

type Closing = 'shiftEnd' | 'dayClose';

/** Without a `button` of its own, the title is on it. */
const QUESTIONS: Record<Closing | 'logout', { title: TextKey; message: TextKey; button?: TextKey }> = {
  shiftEnd: { title: 'shiftmanagement.lbl_endshift', message: 'shiftmanagement.lbl_unsent_orders' },
  dayClose: { title: 'common.lbl_dayclose', message: 'dayclose.lbl_unsent_work' },
  logout: {
    title: 'front_common.lbl_confirm',
    message: 'front_common.lbl_logout_conf',
    button: 'front_common.lbl_logout',
  },
};

const WINDOWS: Record<WebTarget, TextKey> = {
  BACKOFFICE: 'front_common.lbl_back_office',
  REPORT: 'navigation.lbl27',
  INVENTORY: 'front_common.lbl_inventory',
};

const NOTICE_MS = 5000;

/**
 * What only this terminal has: orders and account payments that wait for the back office, and orders that their users
 * have left unsaved. Whoever closes something asks here; what can be sent is sent first.
 */
@Injectable({ providedIn: 'root' })
export class UnsentWork {
  private readonly storage = inject(StorageService);
  private readonly syncService = inject(OrderSyncService);
  private readonly lastSyncService = inject(LastSyncService);
  private readonly ledgerPayments = later(
    async () => (await import('../../services/accounts/ledger-payments.service.ts')).LedgerPayments,
  );
  private readonly leftBehind = later(
    async () => (await import('../../services/order-actions/left-behind.service.ts')).LeftBehind,
  );
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  /** What waits goes up by itself, but an unsaved table looks free to everybody. */
  mayLogOut(): Promise<boolean> {
    return this.ask('logout', [], leftUnsaved());
  }

  /** False when the user would rather wait. */
  async mayEndShift(): Promise<boolean> {
    await this.send('shiftEnd');
    return this.accepts('shiftEnd');
  }

  /** False also when something has arrived only now: what the user was shown of the day is read again. */
  async mayCloseDay(outlets: Id[], readAgain: () => unknown): Promise<boolean> {
    if (!(await this.send('dayClose', outlets))) {
      await inheritUnsavedOrders();
      if (leftByOthers(outlets).length) await (await this.leftBehind()).offerToDelete(outlets);
      return this.accepts('dayClose', outlets);
    }
    this.zqAlert.showNotification(text('dayclose.lbl_work_arrived'), NOTICE_MS);
    await readAgain();
    return false;
  }

  /** Whether anything has arrived by it. */
  async send(closing: Closing, outlets?: Id[]): Promise<boolean> {
    const before = await this.waiting(outlets);
    if (!before.length) return false;
    await this.loader.during(async () => {
      // The web build keeps no orders, and its synchronisation never answers.
      if (!AppPlatform.isWeb) await this.lastSyncService.run(closing);
      if (this.storage.read('keptPayments')?.length) await (await this.ledgerPayments()).settle();
    });
    return (await this.waiting(outlets)).length < before.length;
  }

  /** The money that is in no books yet, each with its order or account. */
  async payments(): Promise<string[]> {
    const work = [...(await this.waiting()), ...leftUnsaved()];
    return work.filter(({ payments }) => payments.length).map(inWords);
  }

  private async accepts(closing: Closing, outlets?: Id[]): Promise<boolean> {
    const [waiting, unsaved] = [await this.waiting(outlets), leftUnsaved(outlets)];
    return !(waiting.length || unsaved.length) || this.ask(closing, waiting, unsaved);
  }

  private async ask(
    closing: keyof typeof QUESTIONS,
    waiting: Unstored[],
    unsaved: Unstored[],
  ): Promise<boolean> {
    const { title, message, button = title } = QUESTIONS[closing];
    const heading = text('order.lbl_unsaved_order');
    const lines = [...waiting.map(inWords), ...unsaved.map((order) => `${heading}: ${inWords(order)}`)];
    const list = lines.length ? `<br><b>${lines.map(escapeHtml).join('<br>')}</b>` : '';
    const question = {
      title: text(title),
      message: text(message) + list + (closing === 'logout' ? this.windowsToClose() : ''),
      primaryButton: text(button),
      danger: !!list,
    };
    return !!(await unlessDismissed(this.zqAlert.askConfirmation(question)));
  }

  /** The next user could work there with the rights of this one. */
  private windowsToClose(): string {
    const names = this.storage.read('signedInWindows')?.map((target) => text(WINDOWS[target])) ?? [];
    return names.length ? `<br>${text('front_common.lbl_close_windows')} <b>${names.join(', ')}</b>` : '';
  }

  private async waiting(outlets?: Id[]): Promise<Unstored[]> {
    const { order } = await this.syncService.getAllDateSyncOrderInfo();
    const orders = order
      .filter(({ guestdata }) => !outlets || outlets.some((id) => sameId(id, guestdata.outletunkid)))
      .map(({ guestdata, paymentdata }) => ({
        name: orderName(guestdata),
        payments: paymentdata.filter((line) => isLive(line) && isUnstored(line)).map(paymentName),
      }));
    if (!this.storage.read('keptPayments')?.length) return orders;
    return [...orders, ...(await this.ledgerPayments()).unsent(outlets)];
  }
}

/** "BK-12 (4), Cash 40.00". */
const inWords = ({ name, payments }: Unstored) => [name, ...payments].join(', ');
