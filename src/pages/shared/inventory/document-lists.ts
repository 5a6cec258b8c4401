/*
 * Turns the differing list replies of five inventory services into one common row shape. Each
 * function whose name ends in Rows works in two stages: the outer call injects its service once,
 * and the function it returns takes a query, asks the service anew and maps the reply. Nothing is
 * cached or shared between calls, and a rejected request passes straight to the caller. The small
 * helpers build a query, a vendor choice, a sum and a status for display.
 */
import { inject } from '@angular/core';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import type { Numeric } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import type { IndentStatus } from '../../../services/inventory/engine/indent.ts';
import {
  InventoryFolioType,
  type PricedHeader,
  type VoucherRow,
} from '../../../services/inventory/engine/records.ts';
import { numberOf } from '../../../services/inventory/engine/values.ts';
import { GrnService } from '../../../services/inventory/grn.service.ts';
import { IndentService } from '../../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import type { InventoryFolio } from '../../../services/inventory/inventory-print.service.ts';
import { MarketListService } from '../../../services/inventory/market-list.service.ts';
import { PurchaseOrderService } from '../../../services/inventory/purchase-order.service.ts';
import { outletId } from '../../../services/inventory/setup.ts';
import { endsOf, otherEnd } from './other-outlet.ts';
import type { DocumentList, ListQuery } from './register-definition.ts';
import type { VoucherKind } from './voucher-kinds.ts';

// How each kind lists the documents of a day. Its register shows them, and its form looks there for one whose save had
// no answer. Call these where `inject` works.

/** For the live ones that this outlet has written. */
export const writtenOn = (filterdateYMD: string, party?: ChoiceRow): ListQuery => ({
  outletunkid: outletId(),
  filterdateYMD,
  showvoid: 0,
  party,
  tab: '',
});

/** As a choice of the register's filter. */
export const vendorOf = ({
  vendor: id,
  vendor_name: value,
}: Pick<PricedHeader, 'vendor' | 'vendor_name'>) => ({
  id,
  value,
  data: value,
});

/**
 * Each amount goes through numberOf before it is added. Amounts that came as the texts 10 and 5
 * would otherwise be joined to 0105 instead of summing to 15. An empty list gives 0.
 */
export const totalOf = (lines: { amount: Numeric }[]): number =>
  lines.reduce((sum, line) => sum + numberOf(line.amount), 0);

/**
 * The service is injected here and not in the returned function, because that one runs later, when
 * `inject` no longer works.
 */
export function purchaseOrderRows(): DocumentList {
  const poService = inject(PurchaseOrderService);
  return async ({ party, showvoid, filterdateYMD }) => {
    // Without a party this stays undefined and no vendor is passed on. The name comes from the
    // choice's data, not from its value.
    const vendor = party && { id: String(party.id), name: String(party.data) };
    const rows = await poService.getPoList(filterdateYMD, showvoid, vendor);
    return rows.map(({ status, isvoid, ...row }) => ({
      id: row.purchaseorderunkid,
      number: row.purchaseorderno,
      party: row.name,
      time: row.purchaseorder_time,
      amount: row.Total,
      status,
      isvoid,
    }));
  };
}

/**
 * The type decides both what is asked for and how a row reads, so receipts and returns need
 * separate lists.
 */
export function folioRows(type: InventoryFolio): DocumentList {
  const grnService = inject(GrnService);
  const isReturn = type === InventoryFolioType.goodsReturn;
  return async ({ party, outletunkid, filterdateYMD, showvoid }) => {
    const rows = await grnService.getGrnList({
      outletunkid,
      contractunkid: party?.id ?? '',
      totalRecords: 0,
      showinactive: false,
      blockdiv: false,
      loadingdiv: true,
      filterdateYMD,
      showvoid,
      vendor: false,
      vendorname: isReturn ? (party?.value ?? text('report.lbl_select_vendor')) : (party?.data ?? 'None'),
      foliotypeunkid: Number(type),
    });
    // A return shows its total without the sign, so -120.5 becomes 120.5, while a receipt passes
    // Total on as it came. The grn_status goes into the keywords, and the row itself gets no
    // status.
    return rows.map((row) => ({
      id: row.foliounkid,
      number: row.orderno,
      party: `${row.name} | #${row.vendor_invoice_no}`,
      time: row.purchaseorder_time,
      amount: isReturn ? Math.abs(numberOf(row.Total)) : row.Total,
      isvoid: row.isvoid,
      keywords: [row.grn_status],
    }));
  };
}

/** `partyOf` says what stands under the number. */
export function voucherRows(
  kind: VoucherKind,
  partyOf?: (row: VoucherRow, tab: string) => string,
): DocumentList {
  const invApi = inject(InventoryApiService);
  return async (query) => {
    const { outletunkid, filterdateYMD, showvoid, tab } = query;
    const request = { outletunkid, contractunkid: '', totalRecords: 0, filterdateYMD, showvoid };
    // The kind's own request is spread last, so it wins over a shared field of the same name. It
    // sees the whole query, with the party and tab that the shared part leaves out.
    const rows = await invApi.getInvVoucherList({ ...request, ...kind.request(query) });
    return rows.map((row) => {
      const { voucherunkid: id, voucher_no: number, voucher_time: time, amount, status, isvoid } = row;
      // Without `partyOf` the row's party stays undefined.
      return { id, number, party: partyOf?.(row, tab), time, amount, status, isvoid };
    });
  };
}

/**
 * Only the display changes: CREATED reads as PENDING, and every other status passes through as it
 * is.
 */
export const shownStatus = (status: IndentStatus) => (status === 'CREATED' ? 'PENDING' : status);

export function indentRows(): DocumentList {
  const indentService = inject(IndentService);
  return async (query) => {
    const { showvoid, filterdateYMD, tab } = query;
    // Both outlets of the request come from endsOf, which gets the whole query. The query's
    // outletunkid is therefore not sent under its own name.
    const { from: from_outletunkid, to: to_outletunkid } = endsOf(query);
    const filter = {
      blockdiv: false,
      showvoid,
      searchtext: '',
      filterdateYMD,
      from_outletunkid,
      to_outletunkid,
    };
    // The tab also decides which end is named as the party. Indent rows carry no amount.
    return (await indentService.getIndentList(filter)).map((row) => ({
      id: row.indentunkid,
      number: row.indent_voucherno,
      party: otherEnd(row, tab),
      time: row.indent_time,
      status: shownStatus(row.status),
      isvoid: row.isvoid,
    }));
  };
}

/**
 * A party in the query has no effect here, and the rows have neither party nor amount.
 */
export function marketListRows(): DocumentList {
  const mlService = inject(MarketListService);
  return async ({ outletunkid, showvoid, filterdateYMD }) => {
    const fixed = { blockdiv: false, loadingdiv: true, searchtext: '', totalRecords: 0 };
    const rows = await mlService.getMarketList({ outletunkid, showvoid, filterdateYMD, ...fixed });
    return rows.map(({ marketlistunkid: id, voucherno: number, voucher_time: time, status, isvoid }) => ({
      id,
      number,
      time,
      status,
      isvoid,
    }));
  };
}
