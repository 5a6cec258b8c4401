/*
 * Turns what was entered for a tip or a payment into the line that an order stores. Both methods
 * take the user and a hash code from the order master, and bring amounts to 4 places.
 */
import { num, round4, text4 } from './amounts.ts';
import type { OrderMaster } from './order-master.ts';
import { VoidKind, type Amount, type PaymentLine, type TipLine } from './order-record.ts';
import { pick } from './pick.ts';

/**
 * `as const` keeps the names as literal types, from which PaymentEntry is derived: a name added
 * here becomes part of the entry and is copied.
 */
const ENTERED_FIELDS = [
  'cfaccountunkid',
  'currencyunkid',
  'displaydate',
  'displaytime',
  'exchangeamount',
  'exchangerate1',
  'exchangerate2',
  'foliodetailunkid',
  'jsondata',
  'linkmasterunkid',
  'paymentmethod',
  'paymentremarks',
  'paymenttype',
  'paymenttypeunkid',
  'time',
  'baldue',
  'airpaypos',
  'pgconfig',
  'openCashDrawer',
  'cardprocessing',
] as const;

/** The account's PIN is not among them: it is never stored in an order or sent with it. */
const ACCOUNT_FIELDS = ['credit_limit', 'email', 'mobile', 'name', 'saluation'] as const;

/** The chosen payment type with what was entered for it. */
export interface PaymentEntry
  extends
    Pick<
      PaymentLine,
      (typeof ENTERED_FIELDS)[number] | (typeof ACCOUNT_FIELDS)[number] | 'isloyalty' | 'trandetail'
    >,
    Partial<Pick<PaymentLine, 'extracharge'>> {
  /** In the base currency. */
  amount: Amount;
  /** "cityledger" for an entry that is an account. */
  type?: string;
  referenceValue?: string | null;
  remarkValue?: string | null;
}

export class PaymentFactory {
  private readonly master: OrderMaster;

  constructor(master: OrderMaster) {
    this.master = master;
  }

  /** Also rewrites the entered value with 4 places. */
  initTip(tip: { value: Amount }, index: number): TipLine {
    // The amount below is read back from this text, so both hold the same rounded value.
    tip.value = text4(num(tip.value));
    return {
      amount: num(tip.value),
      time: this.master.now(),
      void: VoidKind.normal,
      userunkid: this.master.userId,
      itemno: `ITMNO_${index + 1}`,
      hash_code: this.master.hashCode(),
    };
  }

  /**
   * Fields that the entry leaves undefined are left out by `pick`. The description keeps its
   * separators when parts are missing: "Cash" alone gives "Cash||". The list of extra charges is
   * copied, but the charges in it are shared with the entry. The account fields start out blank
   * and are filled only for a "cityledger" entry, so that spread has to stay last. The line's
   * `type` is the payment type, not the entry's own `type`.
   */
  initPaymentObj(entry: PaymentEntry): PaymentLine {
    return {
      ...pick(entry, ENTERED_FIELDS),
      amount: round4(num(entry.amount)),
      description: [entry.paymentmethod, entry.referenceValue ?? '', entry.remarkValue ?? ''].join('|'),
      extracharge: [...(entry.extracharge ?? [])],
      type: entry.paymenttype,
      isloyalty: entry.isloyalty ?? 0,
      is_plumo: 0,
      tip: '',
      updated: 0,
      void: VoidKind.normal,
      voidtime: '',
      voiduserunkid: '',
      voiddisplaydate: '',
      voiddisplaytime: '',
      reasonunkid: '',
      userunkid: this.master.userId,
      hash_code: this.master.hashCode(),
      countryunkid: '',
      trandetail: entry.trandetail ?? '',
      account_code: '',
      shortcode: '',
      userpin: '',
      credit_limit: '',
      email: '',
      mobile: '',
      name: '',
      saluation: '',
      ...(entry.type === 'cityledger' && pick(entry, ACCOUNT_FIELDS)),
    };
  }
}
