import { DestroyRef, inject, Injectable } from '@angular/core';
import { mayHaveArrived } from '../../core/api/refusal.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { num } from '../../order/engine/amounts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { isVoidedHere } from '../../order/engine/payment-facts.ts';
import { identityOf, type OrderIdentity } from '../../order/engine/stored-ids.ts';
import type { GatewayResult } from '../../order/ports.ts';
import { PaymentLookup } from '../../order/roads/payment-lookup.ts';
import { Failures } from '../../ui/failures.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { paymentName } from '../order-actions/unsaved-orders.ts';
import { AfterVerdict } from './after-verdict.ts';
import { CutOffPostings } from './cut-off-postings.ts';

type Header = OrderIdentity['guestdata'];

interface OrderPayments extends Header {
  /** An earlier build noted none. */
  orderdata?: OrderIdentity['orderdata'];
  /** A new one may have no number yet. */
  name?: string;
  /** "Cash 40.00". */
  payments: string[];
  /** Those that it has been sent in place of. */
  voided?: PaymentLine[];
  /** How many receipts of its bill had come out before. */
  receipts?: number;
  /** The change code of the payment that has been sent; without one, nothing has left the dialog. */
  sent?: number;
  /** The guest may still pay that one. */
  atGateway?: boolean;
  /** The gateway's id for it, once its page is open. */
  transaction?: string;
  settleOrderWithPrint?: boolean;
  /** What the user has read of it, as long as that isn't the last word. */
  said?: TextKey;
  /** How often the gateway has been found without an answer. */
  waits?: number;
  /** The user goes on without it, and isn't asked about it again. */
  isGivenUp?: boolean;
}

/** Of what no order shows: all that can be said of it later. */
interface Doubt {
  title: string;
  message: string;
}

/** `tab` is the browser tab that is at it; none, where nobody is any more. */
type PaymentUnderWay = { tab?: string } & (OrderPayments | Doubt);

/** A card that a gateway may still charge. */
export type AwaitedCard = OrderPayments & Required<Pick<OrderPayments, 'sent' | 'transaction'>>;

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    'payment-under-way': PaymentUnderWay[];
  }
}

const RETRY_MS = 30_000;
/** Half an hour: by then, the guest has paid or gone. */
const MOST_WAITS = 60;

/** Notes the payments of the open settlement, so that after a reload or a crash the cashier learns what became of them. */
@Injectable({ providedIn: 'root' })
export class PaymentJournal {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly lookup = inject(PaymentLookup);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly cutOffPostings = inject(CutOffPostings);
  private readonly failures = new Failures('SETTLEMENT');

  /** One round after the other, or a receipt would come out twice. */
  private telling = Promise.resolve();
  private next?: ReturnType<typeof setTimeout>;

  constructor() {
    void claimTab(THIS_TAB);
    const onNetwork = ({ data }: { data: string }) => data === 'online' && this.tellInterrupted();
    const life = inject(DestroyRef);
    this.eventListener.subscribe('app:InternetStatus', onNetwork, life);
    life.onDestroy(() => clearTimeout(this.next));
  }

  /**
   * `sent` is on its way to the gateway or the hotel: that stays noted until `clear`, whatever is taken meanwhile. All else
   * that had been taken has been sent with it.
   */
  note(noted: OrderRecord, lines: PaymentLine[], sent?: PaymentLine): void {
    const stillOut = this.own.filter((entry) => hashOf(entry) && hashOf(entry) !== sent?.hash_code);
    if (!lines.length) return this.keep(stillOut);
    const payments = lines.map(paymentName);
    const atGateway = sent?.void === VoidKind.failOnlinePayment;
    const { hash_code, settleOrderWithPrint } = sent ?? {};
    const { guestdata, orderdata } = identityOf(noted);
    const name = orderName(noted.guestdata);
    const voided = noted.paymentdata.filter(isVoidedHere);
    const receipts = num(noted.guestdata.receipt_print_counter);
    const order = { ...guestdata, orderdata, name, payments, voided, receipts };
    this.keep([...stillOut, { ...order, sent: hash_code, atGateway, settleOrderWithPrint }]);
  }

  /** What is on its way to somebody else's books, and belongs to no order yet. */
  noteDoubt(title: string, message: string): void {
    this.keep([{ title, message }]);
  }

  /** The gateway shows its page for the payment that has been sent. */
  noteTransaction(payment: PaymentLine, transaction: string): void {
    const isIt = (entry: PaymentUnderWay) => hashOf(entry) === payment.hash_code;
    this.store(this.all.map((entry) => (isIt(entry) ? { ...entry, transaction } : entry)));
  }

  /** Without an id, it is on whatever card its order was waiting for. Gives the order's name, if that is known. */
  noteVerdict({ folioUnkId, cmnpgtransactionid }: GatewayResult): { name?: string; card?: AwaitedCard } {
    const isDecided = (entry: PaymentUnderWay): entry is AwaitedCard =>
      isAwaited(entry) &&
      (cmnpgtransactionid
        ? sameId(entry.transaction, cmnpgtransactionid)
        : sameId(entry.foliounkid, folioUnkId));
    const decided = this.all.find(isDecided);
    this.store(this.all.filter((entry) => !isDecided(entry)));
    return { name: decided && nameOf(decided), card: decided };
  }

  /** It has paid, but what follows that has failed: its receipt and the tax office still wait. */
  noteUnfollowed(card: AwaitedCard): void {
    // The user has read that it was paid: only that it is recorded is news.
    const said = 'payment.lbl_outcome_unknown';
    this.store([...this.all, { ...card, said, tab: undefined, isGivenUp: true }]);
    this.askLater();
  }

  /** The user knows what has become of them, or has given them up. A guest may still pay by his card, though. */
  clear(): void {
    const awaited = this.own.filter(isAwaited);
    const said = 'payment.lbl_card_unconfirmed' as const;
    this.store([...this.others, ...awaited.map((card) => ({ ...card, said, tab: undefined }))]);
    if (awaited.length) this.askLater();
  }

  get awaitedCards(): AwaitedCard[] {
    return this.all.filter(isAwaited).filter(({ isGivenUp }) => !isGivenUp);
  }

  /** He may still cancel what he goes on to do. Then the card can pay its order after all, and a receipt is due. */
  giveUp({ sent }: AwaitedCard): void {
    this.store(this.all.map((entry) => (hashOf(entry) === sent ? { ...entry, isGivenUp: true } : entry)));
  }

  /** Nobody has ended them, as when the session ends first: whoever signs in next is told. */
  leave(): void {
    this.store([...this.others, ...this.own.map((entry) => ({ ...entry, tab: undefined }))]);
  }

  /** A posting has got no answer, and the line is dead: once that is back, its user hears what has become of it. */
  leaveUnknown(failure: unknown): boolean {
    const isUnknown = mayHaveArrived(failure) && !this.internetService.online;
    if (isUnknown) this.leave();
    return isUnknown;
  }

  /** What has been left, or what a tab has that was closed, reloaded or killed. */
  tellInterrupted(): Promise<void> {
    return (this.telling = this.telling.then(async () => {
      await claimTab(THIS_TAB);
      for (const entry of this.others) {
        const isLeft = !entry.tab || (await claimTab(entry.tab));
        if (isLeft && this.isSignedIn) await this.tell(entry).catch(this.failures.log);
      }
    }));
  }

  /** Nobody on the login page has taken these payments, and the session can end while the back office is asked. */
  private get isSignedIn(): boolean {
    return !!this.storage.read('islogin');
  }

  private async tell(entry: PaymentUnderWay): Promise<void> {
    if ('message' in entry) {
      this.failures.tell(entry.title, entry.message);
      return this.replace(entry);
    }
    const noted = { guestdata: entry, orderdata: entry.orderdata ?? [] };
    const recorded = entry.sent !== undefined && (await this.lookup.recorded(noted, entry.sent));
    if (recorded && !entry.atGateway) await this.cutOffPostings.prepare();
    // Another tab may have told it meanwhile.
    if (!this.isSignedIn || !this.all.some(isEqual(entry))) return;
    let outcome: TextKey = recorded ? 'payment.lbl_is_recorded' : 'payment.lbl_not_recorded';
    if (recorded === false && entry.atGateway) outcome = 'payment.lbl_card_unconfirmed';
    // Without an answer, there is nothing new to say.
    if (recorded === undefined) outcome = entry.said ?? 'payment.lbl_outcome_unknown';
    if (outcome !== entry.said) this.failures.tell(...outcomeOf(entry, outcome));
    const waits = (entry.waits ?? 0) + (recorded === false ? 1 : 0);
    const isOpen = recorded === undefined || (!recorded && entry.atGateway && waits < MOST_WAITS);
    // Its receipt and the tax office wait for the answer. What an earlier build has noted may never be found.
    if (isOpen && entry.orderdata) {
      this.replace(entry, { ...entry, said: outcome, waits });
      return this.askLater();
    }
    this.replace(entry);
    if (!recorded) return;
    const { foliounkid: folioUnkId, settleOrderWithPrint } = entry;
    if (entry.atGateway)
      return this.afterVerdict.paid({ folioUnkId, settleOrderWithPrint }, { isLate: true });
    await this.cutOffPostings.finish(recorded, entry);
  }

  private askLater(): void {
    this.next ??= setTimeout(() => {
      this.next = undefined;
      void this.tellInterrupted();
    }, RETRY_MS);
  }

  private get all(): PaymentUnderWay[] {
    // An earlier build has left a single one.
    return [this.storage.read('payment-under-way') ?? []].flat();
  }

  private get own(): PaymentUnderWay[] {
    return this.all.filter(({ tab }) => tab === THIS_TAB);
  }

  private get others(): PaymentUnderWay[] {
    return this.all.filter(({ tab }) => tab !== THIS_TAB);
  }

  private keep(own: PaymentUnderWay[]): void {
    this.store([...this.others, ...own.map((entry) => ({ ...entry, tab: THIS_TAB }))]);
  }

  private replace(told: PaymentUnderWay, ...by: PaymentUnderWay[]): void {
    const isTold = isEqual(told);
    this.store([...this.all.filter((entry) => !isTold(entry)), ...by]);
  }

  private store(entries: PaymentUnderWay[]): void {
    // A full store must not keep anybody from paying.
    if (entries.length || this.all.length)
      this.failures.onlyLog(() => this.storage.add('payment-under-way', entries));
  }
}

const isEqual = (told: PaymentUnderWay) => (entry: PaymentUnderWay) =>
  JSON.stringify(entry) === JSON.stringify(told);

const nameOf = ({ display_order_no, name = display_order_no }: OrderPayments) => name;

/** "Order BK-12 (4)". */
export const titleOf = (entry: OrderPayments) => `${text('front_common.lbl_order')} ${nameOf(entry)}`;

/** Title and message. */
export const outcomeOf = (entry: OrderPayments, outcome: TextKey) =>
  [titleOf(entry), `${entry.payments.join(', ')}: ${text(outcome)}`] as const;

const isAwaited = (entry: PaymentUnderWay): entry is AwaitedCard =>
  'transaction' in entry && !!entry.transaction && !!entry.sent;

/** Of the payment that has been sent. */
const hashOf = (entry: PaymentUnderWay): number | undefined => ('sent' in entry ? entry.sent : undefined);
