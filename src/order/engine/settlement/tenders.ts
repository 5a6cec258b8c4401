import type { LedgerAccount, PaymentTypeRecord } from '../../../core/records/master-data.ts';
import type { OrderTypeConfig } from '../../../core/records/outlet-records.ts';
import { parseJson } from '../../../core/records/values.ts';
import { isBlank, isOn, num, sameId } from '../amounts.ts';
import type { OrderTypeName } from '../order-record.ts';
import type { PaymentEntry } from '../payment-factory.ts';

/** The settlement's four buttons. */
export type TenderKind = 'CASH' | 'BANK' | 'CITYLEDGER' | 'POSTING';

/** A copy of a payment type or an account, with what was entered for it. */
export type Tender = Omit<PaymentEntry, 'amount'> & Partial<PaymentTypeRecord>;

const CASH_BY_DEFAULT = 4;
const WITH_DEFAULT_TENDER: readonly OrderTypeName[] = ['DINEIN', 'TAKEAWAY', 'DELIVERY'];

interface Paid {
  paymenttype?: string | null;
}

/** Back offices differ in the letter case of the kinds, so nothing else compares them. */
const inCapitals = ({ paymenttype }: Paid) => paymenttype?.toUpperCase() ?? '';

export const kindOf = (paid: Paid): string => (isExternalPosting(paid) ? 'POSTING' : inCapitals(paid));

/** To an outside hotel system. */
export const isExternalPosting = (paid: Paid): boolean => inCapitals(paid) === 'EXTERNALPOSTING';

/** To a room in the hotel's own system, which has no request to take it back. */
export const isOwnPosting = (paid: Paid): boolean => inCapitals(paid) === 'POSTING';

export const isGatewayTender = (tender: Omit<PaymentEntry, 'amount'>): boolean =>
  kindOf(tender) === 'BANK' && isOn(tender.cardprocessing) && !!tender.jsondata;

/** Without its PIN, which never gets into an order. */
export function tenderOfAccount({ userpin, ...account }: LedgerAccount): Tender {
  const paymentmethod = account.business_name;
  return { ...account, paymenttype: 'CITYLEDGER', type: 'cityledger', paymentmethod, jsondata: '' };
}

/** The ways to pay that an order type's settings allow. */
export class TenderOffer {
  private readonly types: readonly PaymentTypeRecord[];
  private readonly settings: OrderTypeConfig;
  /** Ids by payment type in capitals; undefined where the settings name none. */
  private readonly named?: Map<string, string[]>;

  constructor(types: readonly PaymentTypeRecord[], settings: OrderTypeConfig = {}) {
    this.types = types;
    this.settings = settings;
    const named = parseJson<Record<string, string>>(settings.paymenttypeunkid);
    this.named =
      named &&
      new Map(Object.entries(named).map(([type, ids]) => [type.toUpperCase(), String(ids).split(',')]));
  }

  offers(kind: TenderKind): boolean {
    const { credit } = this.settings;
    if (kind === 'CITYLEDGER') return !this.named || isBlank(credit) || isOn(credit);
    return this.methodsOf(kind).some(({ paymenttype }) =>
      this.named ? this.named.has(inCapitals({ paymenttype })) : !num(credit),
    );
  }

  methodsOf(kind: TenderKind): PaymentTypeRecord[] {
    return this.types.filter((type) => kindOf(type) === kind);
  }

  allows(method: PaymentTypeRecord): boolean {
    if (!this.named) return true;
    return [...this.named].some(
      ([paymenttype, ids]) =>
        kindOf({ paymenttype }) === kindOf(method) && ids.includes(String(method.paymenttypeunkid)),
    );
  }

  /** None that would have to ask for a reference or a remark. */
  defaultMethod(orderType: OrderTypeName): PaymentTypeRecord | undefined {
    const { paymentmethod, paymenttype } = this.settings;
    if (!paymentmethod || !WITH_DEFAULT_TENDER.includes(orderType)) return undefined;
    const candidates = this.methodsOf(num(paymenttype) === CASH_BY_DEFAULT ? 'CASH' : 'BANK');
    const method = candidates.find((type) => sameId(type.linkmasterunkid, paymentmethod));
    return isOn(method?.reference) || isOn(method?.remark) ? undefined : method;
  }
}
