import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { type GatewayResponse, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { kindOf } from '../../order/engine/settlement/tenders.ts';
import { gatewayResponseOf } from '../../services/settlement/payment-gateway.service.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';

/** An entry of the order's `trandata`: what a gateway said. */
export interface GatewayTransaction {
  value?: GatewayResponse;
  response_datetime?: string;
}

export interface InformationRow {
  label: string;
  value: string;
}

type Rows = [label: TextKey, value: string | undefined][];

/** Where each kind keeps what in its "|"-separated description. A posting has been rewritten by the back office. */
const POSITIONS: Partial<Record<string, Partial<Record<string, number>>>> = {
  CASH: { reference: 1, remark: 2, moneytendered: 3, change: 4 },
  BANK: { reference: 1, remark: 2 },
  POSTING: {
    masterfolio: 0,
    room: 1,
    folio: 2,
    roomType: 3,
    ratetype: 4,
    resno: 5,
    guestname: 6,
    reference: 8,
    remark: 9,
  },
};

export function paymentInformation(
  line: PaymentLine,
  userNames: Record<string, string> = {},
): InformationRow[] {
  const fields = (line.description ?? '').split('|');
  const field = (name: string) => fields[POSITIONS[kindOf(line)]?.[name] ?? -1];
  const response = gatewayResponseOf(line);
  return filled([
    ['front_common.lbl_paymenttype', line.paymenttype.toUpperCase()],
    ['front_common.lbl_reference', field('reference')],
    ['front_common.lbl_remark', field('remark')],
    ['front_common.lbl_moneytransfer', field('moneytendered')],
    ['front_common.lbl_changedue', field('change')],
    ['front_common.lbl_guestname', field('guestname')],
    ['front_common.lbl_roomno', field('room')],
    ['front_common.lbl_foliono', field('folio')],
    ['front_common.lbl_res', field('resno')],
    ['front_common.lbl_room_type', field('roomType')],
    ['front_common.lbl_rate_type', field('ratetype')],
    ['front_common.lbl_date', line.displaydate],
    ['front_common.lbl_time', line.displaytime],
    ['front_common.lbl_userpayment', userNames[line.userunkid]],
    ['front_common.lbl_voiddate', line.voiddisplaydate],
    ['front_common.lbl_voidtime', line.voiddisplaytime],
    ['front_common.lbl_voiduserpayment', userNames[line.voiduserunkid ?? '']],
    ['front_common.lbl_pmsRef', field('masterfolio')],
    ['payment.lbl_paymentGateway', response?.paymentgatewayname],
    ...responseRows({ value: response, response_datetime: response && line.response_datetime }),
    ['payment.lbl_transactionId', response?.pgtransactionid],
    ['payment.lbl_Reason', line.void === VoidKind.failOnlinePayment ? text('payment.lbl_PgFail') : ''],
  ]);
}

export const transactionInformation = (entry: GatewayTransaction): InformationRow[] =>
  filled(responseRows(entry));

function responseRows({ value, response_datetime = '' }: GatewayTransaction): Rows {
  const isDateTime = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(response_datetime);
  const shown = isDateTime ? shownTime(DateTimeUtil.str2objDateTime(response_datetime)) : undefined;
  return [
    ['payment.lbl_pgResponse', value?.message],
    ['payment.lbl_responseDate', shown?.displaydate],
    ['payment.lbl_responseTime', shown?.displaytime],
    ['payment.lbl_referenceId', value?.cmnpgtransactionid],
  ];
}

const filled = (rows: Rows): InformationRow[] =>
  rows.flatMap(([label, value]) => (value ? [{ label: text(label), value }] : []));
