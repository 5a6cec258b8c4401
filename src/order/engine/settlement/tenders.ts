import type { LedgerAccount, PaymentTypeRecord } from '../../../core/records/master-data.ts';
import type { OrderTypeConfig } from '../../../core/records/outlet-records.ts';
import { isNonZero, parseJson } from '../../../core/records/values.ts';
import { isBlank, isOn, num, sameId } from '../amounts.ts';
import type { OrderHeader, OrderTypeName } from '../order-record.ts';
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

/** A way of paying, or a payment in it. */
interface Paying extends Paid, Pick<PaymentEntry, 'cardprocessing' | 'jsondata'> {
  extrachargeunkid?: PaymentTypeRecord['extrachargeunkid'];
  shouldopencashdrawer?: PaymentTypeRecord['shouldopencashdrawer'];
}

/** Back offices differ in the letter case of the kinds, so nothing else compares them. */
const inCapitals = ({ paymenttype }: Paid) => paymenttype?.toUpperCase() ?? '';

export const kindOf = (paid: Paid): string => (isExternalPosting(paid) ? 'POSTING' : inCapitals(paid));

/** To an outside hotel system. */
export const isExternalPosting = (paid: Paid): boolean => inCapitals(paid) === 'EXTERNALPOSTING';

/** To a room in the hotel's own system, which has no request to take it back. */
export const isOwnPosting = (paid: Paid): boolean => inCapitals(paid) === 'POSTING';

/** What a payment in a tender sets in motion besides its line in the order. */
export interface TenderEffects {
  /** A gateway takes the card, and the back office makes the line count. */
  gateway: boolean;
  /** The whole bill goes to a hotel's guest, which saves the order, too. */
  room: boolean;
  /** A customer owes it, up to his credit limit. */
  account: boolean;
  /** The bill grows by it. */
  surcharge: boolean;
  /** More than is due may be handed over. */
  change: boolean;
  drawer: boolean;
}

export function effectsOf(tender: Paying): TenderEffects {
  const kind = kindOf(tender);
  return {
    gateway: kind === 'BANK' && isOn(tender.cardprocessing) && !!tender.jsondata,
    room: kind === 'POSTING',
    account: kind === 'CITYLEDGER',
    surcharge: isNonZero(tender.extrachargeunkid),
    change: kind === 'CASH',
    drawer: isOn(tender.shouldopencashdrawer),
  };
}

/** A line in the order is all that it takes. Any other tender needs the settlement's steps. */
export function isMereLine(tender: Paying): boolean {
  const { gateway, room, account, surcharge } = effectsOf(tender);
  return !(gateway || room || account || surcharge);
}

/** A room-service order from a guest's phone. */
export const takesOnlyPostings = ({ ordertype, contactless }: OrderHeader): boolean =>
  ordertype === 'ROOMSERVICE' && isOn(contactless?.iscontactless);

/** Without its PIN, which never gets into an order. */
export function tenderOfAccount({ userpin, ...account }: LedgerAccount): Tender {
  const paymentmethod = account.business_name;
  return { ...account, paymenttype: 'CITYLEDGER', type: 'cityledger', paymentmethod, jsondata: '' };
}

/** An empty list names none, and forbids nothing. */
function namedTypes({ paymenttypeunkid }: OrderTypeConfig): Record<string, string> | undefined {
  const named = parseJson<Record<string, string>>(paymenttypeunkid);
  return named && Object.keys(named).length ? named : undefined;
}

/** The ways to pay that the settings of an order type allow; of several types, those that all of them do. */
export class TenderOffer {
  private readonly types: readonly PaymentTypeRecord[];
  private readonly settings: readonly OrderTypeConfig[];
  /** For each of the settings ids by payment type; undefined where they name none. */
  private readonly named: readonly (Record<string, string> | undefined)[];
  private readonly postsToHotel: boolean;

  constructor(
    types: readonly PaymentTypeRecord[],
    settings: readonly OrderTypeConfig[],
    { postsToHotel = true } = {},
  ) {
    this.types = types;
    this.settings = settings;
    this.named = settings.map(namedTypes);
    this.postsToHotel = postsToHotel;
  }

  offers(kind: string): boolean {
    if (kind === 'POSTING' && !this.postsToHotel) return false;
    const isOffered = ({ credit }: OrderTypeConfig, named?: Record<string, string>) => {
      if (kind === 'CITYLEDGER') return !named || isBlank(credit) || isOn(credit);
      if (!named) return this.ofKind(kind).length > 0 && !num(credit);
      const kinds = Object.keys(named).map((paymenttype) => inCapitals({ paymenttype }));
      return this.ofKind(kind).some((type) => kinds.includes(inCapitals(type)));
    };
    return this.settings.every((settings, i) => isOffered(settings, this.named[i]));
  }

  /** The only one of its kind needs no mention of its own. */
  methodsOf(kind: string): PaymentTypeRecord[] {
    if (!this.offers(kind)) return [];
    const methods = this.ofKind(kind);
    return methods.length > 1 ? methods.filter((method) => this.allows(method)) : methods;
  }

  /** The order type's own tender, of whatever kind. One that isn't offered is none. */
  get defaultTender(): PaymentTypeRecord | undefined {
    const [{ paymentmethod } = {}] = this.settings;
    const type = paymentmethod && this.types.find((row) => sameId(row.linkmasterunkid, paymentmethod));
    return type && this.methodsOf(kindOf(type)).includes(type) ? type : undefined;
  }

  /** The default where the settlement starts with it: none that would have to ask for a reference or a remark. */
  defaultMethod(orderType: OrderTypeName): PaymentTypeRecord | undefined {
    const method = WITH_DEFAULT_TENDER.includes(orderType) ? this.defaultTender : undefined;
    const kind = num(this.settings[0]?.paymenttype) === CASH_BY_DEFAULT ? 'CASH' : 'BANK';
    if (!method || kindOf(method) !== kind) return undefined;
    return isOn(method.reference) || isOn(method.remark) ? undefined : method;
  }

  private ofKind(kind: string): PaymentTypeRecord[] {
    return this.types.filter((type) => kindOf(type) === kind);
  }

  private allows(method: PaymentTypeRecord): boolean {
    const names = ([paymenttype, ids]: [string, string]) =>
      kindOf({ paymenttype }) === kindOf(method) &&
      String(ids).split(',').includes(String(method.paymenttypeunkid));
    return this.named.every((named) => !named || Object.entries(named).some(names));
  }
}
