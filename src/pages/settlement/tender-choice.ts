/*
 * Guides the user to a tender before anything is paid and leaves the outcome in OpenSettlement, as
 * objPayment and, for postings, roomData. A tapped kind or the default tender leads either to the
 * account list or to a payment method; a method is put to its extra questions and, if it posts to
 * a room, to the room list. Where the account PIN or the room is not obtained, the default payment
 * is set again. Currency and tip go straight to the settlement instead, and a tip then lets the
 * dialog go on.
 */
import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { hasRates } from '../../order/engine/settlement/exchange.ts';
import {
  effectsOf,
  takesOnlyPostings,
  type TenderKind,
  tenderOfAccount,
} from '../../order/engine/settlement/tenders.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { RoomListModal } from '../room-list/room-list.modal.ts';
import { OpenSettlement } from './open-settlement.ts';
import { type ChosenRoom, chosenRoom, POSTING_ONLY } from './settlement.rules.ts';

const LARGEST_TIP = 999_999;

/** The choices that come before Pay: tender, room, currency and tip. */
@Injectable()
export class TenderChoice {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly open = inject(OpenSettlement);
  private readonly failures = new Failures('SETTLEMENT');

  async openPayment(kind: TenderKind): Promise<void> {
    const { open } = this;
    // Checked before anything else, so that an order that takes only postings never gets as far as
    // a list of other methods.
    if (takesOnlyPostings(open.order.guestdata) && kind !== 'POSTING')
      return this.failures.tell('Warning', POSTING_ONLY);
    if (kind === 'CITYLEDGER') return this.chooseAccount();
    // mayPost has told the user the reason by now, so nothing more is said here.
    if (kind === 'POSTING' && !this.mayPost()) return;

    const method = await this.chooseMethod(kind);
    if (method) await this.use(method);
  }

  /** The order type's own tender, also where that has questions first. */
  async openDefault(): Promise<void> {
    const { offer, objPayment } = this.open;
    const method = offer.defaultTender;
    // A tender chosen already is not replaced by the default one.
    if (!method || objPayment) return;
    const { account, room } = effectsOf(method);
    if (account) return this.chooseAccount();
    // A method that needs a room has to meet the same conditions as a tap on the posting button;
    // other methods go ahead directly.
    if (!room || this.mayPost()) await this.use(method);
  }

  async currSelection(): Promise<void> {
    const { entry } = this.open.settlement;
    // The currency in use is left out, as are those without rates. With nothing stored the list is
    // empty and the warning below appears.
    const data = Object.values(this.storage.read('APP_currency') ?? {})
      .filter(
        (other) => hasRates(other) && !sameId(other.currencyunkid, entry.selectedCurrency.currencyunkid),
      )
      .map((currency) => ({ id: currency.currencyunkid, value: currency.sign, currency }));
    if (!data.length)
      return this.failures.tell('Warning', 'There is no other active currency for selection.');
    const title = text('payment.lbl_select_currency');
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title, data }));
    if (picked) entry.currencyChange(picked.currency);
  }

  async openTipModal(): Promise<void> {
    const { isInBase, baseCurrency } = this.open.settlement.entry;
    // Where another currency is tendered, it would be taken for that one.
    const title = text('front_common.lbl_tip') + (isInBase ? '' : ` ${baseCurrency.sign}`);
    const keypad = { title, action: 'tip', min: 0, max: LARGEST_TIP, showDot: true, initVal: 0 };
    // A dismissed keypad gives undefined, which turns into NaN. That and a tip of 0 both end at
    // the next check, without touching the settlement.
    const tip = Number((await unlessDismissed(this.modalCtrl.openKeypadModal(keypad)))?.value);
    if (!tip) return;
    this.open.settlement.addToTip(tip);
    this.open.goOnAfterTip();
  }

  tipTheChange(): void {
    this.open.settlement.tipTheChange();
    this.open.goOnAfterTip();
  }

  private async use(method: PaymentTypeRecord): Promise<void> {
    const { open } = this;
    // The questions work on a copy, so that fields set on it belong to this payment and not to the
    // method's record in the offer.
    const tender = { ...method };
    const answered = await unlessDismissed(this.tenderChecks.askAdditionalInfo(tender, method.paymenttype));
    // Unanswered questions clear the tender instead of leaving the earlier one in place.
    open.objPayment = answered && tender;
    // The room of an earlier posting must not stay with the new tender. It is cleared before the
    // room list can fill it again.
    open.roomData = undefined;
    if (answered && effectsOf(method).room) await this.openRoomList(method);
  }

  /**
   * The first condition that fails is the one the user hears about: connection, then whole bill,
   * then an existing posting method.
   */
  private mayPost(): boolean {
    const { open } = this;
    if (!this.internetService.online)
      return this.refusal('payment.lbl_nointernet', 'payment.lbl_nointernet_msg');
    // A posting covers the whole bill, so a partial amount is refused and the dialog is put on its
    // process section.
    if (!open.settlement.isWholeBillTendered) {
      open.paymentSection = 'process';
      return this.refusal('payment.lbl_cantcountinue', 'payment.lbl_partialposting');
    }
    const exists = open.offer.methodsOf('POSTING').length > 0;
    return exists || this.refusal('payment.lbl_warning', 'payment.lbl_postingmethodthis');
  }

  private async chooseMethod(kind: TenderKind): Promise<PaymentTypeRecord | undefined> {
    const { offer, objPayment } = this.open;
    const methods = offer.methodsOf(kind);
    // A single method needs no question and is used at once, even if it is the current one.
    if (methods.length === 1) return methods[0];
    // Another room of the same hotel can only be reached through its method.
    const current = kind === 'POSTING' ? undefined : objPayment?.paymenttypeunkid;
    // With methods A, B and C and A in use, the list offers B and C. For postings current is
    // undefined, so all of them are offered.
    const data = methods
      .filter((method) => !sameId(method.paymenttypeunkid, current))
      .map((method) => ({ id: method.paymenttypeunkid, value: method.paymentmethod, method }));
    // With a tender chosen and nothing else to offer, no list opens and the choice stands.
    if (!data.length && current) return undefined;
    const title = text('payment.lbl_select_payment');
    return (await unlessDismissed(this.modalCtrl.pickOne({ title, data })))?.method;
  }

  private async chooseAccount(): Promise<void> {
    const { open } = this;
    // The account in use sorts to the top: compared with an unchecked one it gives 0 - 1 = -1. The
    // rest compare as 0 and keep their stored order.
    const data = (this.storage.read('APP_cityleger') ?? [])
      .map((account) => {
        const { cfaccountunkid: id, business_name: value, name: desc } = account;
        return { id, value, desc, checked: sameId(id, open.objPayment?.cfaccountunkid), account };
      })
      .sort((a, b) => Number(b.checked) - Number(a.checked));
    if (!data.length) return void this.refusal('payment.lbl_warning', 'payment.lbl_cityledger_account');
    const title = text('payment.lbl_select_account');
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title, data, withDescription: true }));
    // Picking the account already in use changes nothing and asks for no PIN.
    if (!picked || picked.checked) return;

    const { account } = picked;
    const pin = await this.tenderChecks.askCityLedgerPIN(account);
    if (pin === 0) this.zqAlert.showNotification('Please Enter valid Pin');
    // Only 1 accepts the account. A 0 has shown its notice above and, like any other answer, falls
    // back to the default payment.
    if (pin === 1) open.objPayment = tenderOfAccount(account);
    else open.setDefaultPayment();
  }

  private async openRoomList(method: PaymentTypeRecord): Promise<void> {
    const { open } = this;
    open.roomData = await this.pickRoom(method);
    // A posting can't stand without its room, so the tender is given up together with it.
    if (!open.roomData) open.setDefaultPayment();
  }

  private async pickRoom(data: PaymentTypeRecord): Promise<ChosenRoom | undefined> {
    // Asked again although mayPost has checked it, since the connection may have gone while the
    // user answered the questions.
    if (!this.internetService.online) {
      return void this.refusal('front_common.lbl_nointernet', 'front_common.lbl_needinternet');
    }
    const row = (await unlessDismissed(this.modalCtrl.openSelectableModal(RoomListModal, { data })))?.data;
    if (!row) return undefined;
    const { totals } = this.open.settlement;
    // Nothing due means nothing to post, except for a bill that counts as posted for free. The
    // undefined returned here makes openRoomList go back to the default payment.
    if (totals.baldue <= 0 && !this.tenderChecks.isPostedForFree(totals)) {
      return void this.failures.tell('Alert', text('front_common.lbl_fullpaymentdone'));
    }
    return chosenRoom(row);
  }

  /**
   * Typed as the literal false, so that a check can return it directly as its own answer.
   */
  private refusal(title: TextKey, message: TextKey): false {
    return this.failures.refusal(text(title), text(message));
  }
}
