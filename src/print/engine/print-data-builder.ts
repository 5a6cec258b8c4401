/*
 * Collects the values that a template can ask for outside the dish rows, as a map from tag to
 * value and kind. The header step also puts outlet, registration number and time into a shared
 * e-invoice object, and the totals step adds tax and total to it. The footer step then encodes
 * that object in a QR code. The order is therefore header, totals, footer, on a fresh builder for
 * each print; otherwise the code holds starting values or those of another order. Missing records
 * lead to substitute texts or empty values, so that a print can still be made.
 */
import { readDate } from '../../core/dates/date-forms.ts';
import { isNonZero } from '../../core/records/values.ts';
import { isOn, num, sameId } from '../../order/engine/amounts.ts';
import { billTotals, formulaOperands } from './bill-totals.ts';
import { type EInvoiceData, eInvoiceText, fiscalDataOf } from './e-invoice.ts';
import { amountForm } from './format-helper.ts';
import {
  digitsOf,
  NOT_AVAILABLE,
  type PrintedHeader,
  type PrintedOrder,
  type PrintRecords,
  type RegistrationNumber,
  reasonName,
  signOf,
  userName,
} from './print-records.ts';
import { getTaxByName, getTaxByRate } from './summaries.ts';
import { amountTags, type Emphasis, type TagMap, textTags } from './template.ts';

/**
 * Used when the outlets aren't stored or none of them matches the header.
 */
const NO_OUTLET = {
  outlet_name: 'Outlet Name',
  email: 'Outlet email',
  mobile: 'Outlet Mobile',
  address: 'Outlet Address',
};

/** The tags of a print's header, totals and footer. One serves one print: it gathers the e-invoice's values. */
export class PrintDataBuilder {
  private readonly records: PrintRecords;
  /**
   * The reference is fixed but the fields are overwritten while the print is built. Amounts are
   * held as formatted text, hence the '0'.
   */
  private readonly eInvoiceData: EInvoiceData = {
    outletName: '',
    regNo: '',
    invoiceDateTime: '',
    invoiceTotal: '0',
    taxTotal: '0',
  };

  constructor(records: PrintRecords) {
    this.records = records;
  }

  /**
   * Besides returning tags it fills the e-invoice's outlet, number and time. The captain flag has
   * an effect just on a reprint, where it chooses between "Re-print Captain" and "Re-print KOT".
   */
  getHeaderTags(header: PrintedHeader, isReprint = false, forCaptain = false): TagMap {
    const { records } = this;
    const outlet =
      records.read('APP_outlet')?.find((row) => sameId(row.outletunkid, header.outletunkid)) ?? NO_OUTLET;
    const numbers = this.registrationNumbers(header);
    const [date, time] = this.dateAndTime(header.time);
    // The check on the date comes first because toISOString throws on an invalid date. Without a
    // date the e-invoice's time is an empty text.
    Object.assign(this.eInvoiceData, {
      outletName: outlet.outlet_name,
      regNo: numbers.regno1 ?? '',
      invoiceDateTime: date && readDate(header.time).toISOString(),
    });
    const firstPrint = isOn(header.isNewOrder) ? 'New Order' : 'Running';
    // An order number gets a star while there is no internet, so "A-102" prints as "A-102*". An
    // order type without a caption prints as "?????".
    return textTags({
      companyname: records.read('companySetting')?.companyname,
      outletname: outlet.outlet_name,
      outletemail: outlet.email,
      outletmobile: outlet.mobile,
      outletaddress: outlet.address,
      regno1: numbers.regno1,
      regno2: numbers.regno2,
      regno3: numbers.regno3,
      kotno: header.guestunkid,
      orderno: `${header.display_order_no ?? ''}${records.hasInternet() ? '' : '*'}`,
      receiptno: header.receiptno,
      reference_no: header.ref_no,
      online_order_id: lastFourInBold(header.online_platform_ref_id),
      ordertype: records.caption(header.ordertype) ?? '?????',
      order_status: isReprint ? `Re-print ${forCaptain ? 'Captain' : 'KOT'}` : firstPrint,
      date,
      time,
      datetime: `${date} ${time}`,
      printDateTime: records.format(records.now(), 'dateTime'),
      modified_datetime: header.modified_datetime,
      modifiedby: userName(records, header.modifiedby),
      ...this.service(header),
      ...guestOf(header),
      voidReason: reasonName(records, header.reasonunkid),
      voidBy: userName(records, header.voidBy),
      voidDateTime: this.dateAndTime(header.void_datetime).join(' ').trim(),
      voidMessage: 'Voided Receipt',
      transferMessage: header.transferMessage,
      repeatMessage: header.repeatMessage,
    });
  }

  /** A sent order doesn't hold them, so a back office may return none. */
  private registrationNumbers(header: PrintedHeader): Partial<Pick<PrintedHeader, RegistrationNumber>> {
    const terminal = this.records.read('selectedTerminal');
    const isOwn = sameId(terminal?.outletunkid, header.outletunkid);
    // The terminal's numbers serve just for an order of its own outlet, and just when the header
    // has none of the three. A single number in the header keeps the header's whole set, so
    // numbers from the two sources are never mixed.
    return (isOwn && !(header.regno1 || header.regno2 || header.regno3) && terminal) || header;
  }

  getDetailFooterTag(order: PrintedOrder): TagMap {
    const { records } = this;
    const totals = billTotals(records, order);
    // Both amounts are stored for the QR code, which getFooterTags draws later; called after it,
    // this would come too late.
    this.eInvoiceData.taxTotal = amountForm(totals.amounts.totaltax, digitsOf(records));
    this.eInvoiceData.invoiceTotal = amountForm(totals.inCurrency.finalbillamount, digitsOf(records));
    // The counts are cut to four decimals to drop the remainders of adding fractions: 0.1 + 0.2
    // prints as 0.3.
    return {
      ...amountTags(totals.amounts),
      ...amountTags(totals.inCurrency, 'CUR'),
      ...textTags({ basecurrencysign: signOf(records), currencysign: signOf(records) }),
      '{moneytendered}': [totals.tender.moneytendered, 'SIGNED'],
      '{changedue}': [totals.tender.changedue, 'SIGNED'],
      '{ItemCount}': [Number(totals.counts.items.toFixed(4)), 'NUM'],
      '{ItemCountWithModifiers}': [Number(totals.counts.withModifiers.toFixed(4)), 'NUM'],
      '{taxvaluebyrate}': [getTaxByRate(order.orderdata, order.extrachargedata), 'TAX'],
      '{taxvaluebyname}': [getTaxByName(order.orderdata, order.extrachargedata), 'TAX'],
      '{formula}': [formulaOperands(records, order, totals), 'FORMULA'],
    };
  }

  /**
   * Date and time here are those of printing, whereas the header's are those of the order. Needs
   * the e-invoice values that the header and totals steps have stored.
   */
  getFooterTags(header: PrintedHeader): TagMap {
    const { records } = this;
    const company = records.read('companySetting') ?? {};
    const [date, time] = this.dateAndTime(records.now());
    // Either setting is enough. With neither, the header's fiscal data isn't read and its tags
    // stay without a value.
    const isFiscal = isNonZero(company.FiscalQREnabled) || isNonZero(company.IsEinvoicePortal);
    const fiscal = isFiscal ? fiscalDataOf(header.FISCAL, records.receiptPortal) : {};
    const isSwiggy = marketplaceOf(header) === 'swiggy';
    // Stays undefined for other marketplaces, which leaves both the QR code and the barcode below
    // without a picture.
    const swiggy_order_id = isSwiggy ? header.online_platform_ref_id : undefined;
    // Turns false, undefined and an empty text alike into no picture, so that no code without
    // content is drawn.
    const qrOf = (qr: string | false | undefined) => (qr ? { qr } : undefined);
    return {
      ...textTags({
        printedby: header.printedby || records.read('userSetting')?.name,
        preparedby: userName(records, header.userunkid),
        printed_date: date,
        printed_time: time,
        printed_datetime: `${date} ${time}`,
        basecurrencysign: signOf(records),
        receipt_print_counter: Math.trunc(num(header.receipt_print_counter)),
        guestcheck_print_counter: Math.trunc(num(header.guestcheck_print_counter)),
        guestremark: header.remarks,
        drivername: header.drivername,
        swiggy_order_info: isSwiggy ? lastFourInBold(header.fname, 'where first') : '',
        fiscal_RefNo: fiscal.fiscalRefNo,
      }),
      '{eInvoiceQRCode}': [
        qrOf(isNonZero(company.eInvoiceEnabled) && eInvoiceText(this.eInvoiceData)),
        'IMG',
      ],
      '{fiscal_QRCode}': [qrOf(fiscal.fiscalQRString), 'IMG'],
      '{swiggy_qr_code}': [qrOf(swiggy_order_id && JSON.stringify({ swiggy_order_id })), 'IMG'],
      '{swiggy_barcode}': [swiggy_order_id ? { barcode: String(swiggy_order_id) } : undefined, 'IMG'],
    };
  }

  /** Where, by whom and through whom the order is served. */
  private service(header: PrintedHeader) {
    const { records } = this;
    // The header names just the table, so the floor is found by searching the tables of each. A
    // floor without a table list is passed over.
    const floor = records
      .read('APP_floor')
      ?.find(({ tablelist }) => tablelist?.some((table) => sameId(table.tableunkid, header.tableunkid)));
    const source = records
      .read('APP_businesssource')
      ?.find((row) => sameId(row.businesssourceunkid, header.businesssourceunkid));
    // The room info is split at "|": its second part is the room and its third, used in guestOf,
    // the guest's name. "7|204|Guest" prints room 204.
    return {
      floor_name: floor?.floor_name,
      tablename: header.table_name || NOT_AVAILABLE,
      roomno: header.roominfo?.split('|')[1] || NOT_AVAILABLE,
      totalpax: header.pax,
      waitername: waiterName(records, header),
      drivername: header.drivername,
      business_source_name: source?.business_name,
    };
  }

  /** Both empty for what is no date: a ticket is needed even without one. */
  private dateAndTime(value: string | Date | undefined): [string, string] {
    const moment = value ? readDate(value) : undefined;
    // Unreadable text gives a date whose time is NaN, which must not reach the formatter.
    if (!moment || Number.isNaN(moment.getTime())) return ['', ''];
    return [this.records.format(moment, 'date'), this.records.format(moment, 'time')];
  }
}

export function waiterName(records: PrintRecords, { waiterunkid }: PrintedHeader): string {
  return (
    records.read('APP_waiter')?.find((row) => sameId(row.waiterunkid, waiterunkid))?.waiter_name ??
    NOT_AVAILABLE
  );
}

/**
 * In lower case, so that "Swiggy" and "SWIGGY" compare alike. Undefined when the header has no
 * business name.
 */
const marketplaceOf = (header: PrintedHeader) => header.business_name?.toLowerCase();

function guestOf(header: PrintedHeader) {
  const given = header.fname ?? '';
  // A first name of blanks alone is replaced by the name from the room info. An empty one stays
  // empty.
  const name = given && !given.trim() ? (header.roominfo?.split('|')[2] ?? '') : given;
  const marketplace = header.morvel_ref_id ? marketplaceOf(header) : undefined;
  // For Zomato the last four digits of the mobile number follow the name: "Guest" with 5550123
  // becomes "GuestOTP: 0123". For Swiggy the last four characters of the name are given as a tag
  // of their own. Both need morvel_ref_id to be set.
  return {
    guestname: marketplace === 'zomato' ? `${name}OTP: ${String(header.mobile ?? '').slice(-4)}` : name,
    swiggy_otp: marketplace === 'swiggy' ? name.slice(-4) : undefined,
    guestaddress: header.address,
    deliveryaddress: header.deliveryInfo,
    guestremark: header.remarks,
    guest_reg_no: header.gstin_number,
    mobileno: header.mobile,
    phoneno: header.phone,
    guestemail: header.email,
  };
}

/**
 * Splits a text into what comes before, the bold part and what comes after. A text of four
 * characters or fewer is bold as a whole.
 */
function lastFourInBold(value: string | null | undefined, place?: 'where first'): Emphasis | '' {
  if (!value) return '';
  const text = String(value);
  const bold = text.slice(-4);
  // The two ways differ when the last four characters occur earlier too. In "12341234" the bold
  // part starts at 4 by default, but at 0 with 'where first'.
  const start = place ? text.indexOf(bold) : text.length - bold.length;
  return [text.slice(0, start), bold, text.slice(start + bold.length)];
}
