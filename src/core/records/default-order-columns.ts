/*
 * Holds the column layouts an order list starts with. The table gives each column once, in display
 * order; `columns` expands it into full records, and the exported list does so for each of its six
 * order types. That list is one shared value for the whole program, so whoever changes a layout in
 * place changes the defaults for everyone.
 */
import type { OrderColumn, OrderColumnLayout } from './master-data.ts';

/** A column with a width is shown. */
const COLUMNS: [id: string, langkey: string, header: string, size: number, width: number][] = [
  ['order_time', 'common.lbl_column_header_time', 'Time', 3, 15],
  ['receipt_no', 'common.lbl_column_header_reciptno', 'Receipt No', 2, 12],
  ['table_name', 'common.lbl_column_header_rt_no', 'R/T No', 2, 10],
  ['order_type', 'common.lbl_column_header_ordertype', 'Order Type', 2, 10],
  ['guest_name', 'common.lbl_column_header_guestname', 'Guest Name', 2, 12],
  ['user_name', 'common.lbl_column_header_user', 'User', 2, 10],
  ['order_status', 'common.lbl_column_header_status', 'Status', 1, 8],
  ['mobile', 'common.lbl_column_header_mblnmbr', 'Mobile No', 2, 0],
  ['phone', 'common.lbl_column_header_phnnmbrr', 'Phone No', 2, 0],
  ['address', 'common.lbl_column_header_address', 'Address', 2, 0],
  ['updated_at', 'common.lbl_column_header_lastupdate', 'Last Updated', 2, 0],
  ['pax', 'common.lbl_column_header_pax', 'Pax', 2, 0],
  ['remark', 'common.lbl_column_header_remark', 'Remark', 2, 0],
  ['drivername', 'common.lbl_column_header_drivername', 'Driver Name', 2, 0],
  ['waitername', 'common.lbl_column_header_waitername', 'Waiter Name', 2, 0],
  ['due', 'common.lbl_column_header_due', 'Due', 2, 0],
  ['email', 'common.lbl_column_header_guestemail', 'Guest Email', 2, 0],
  ['regno', 'common.lbl_column_header_guestregno', 'Guest Reg No', 2, 0],
  ['payment_method', 'common.lbl_column_header_paymentmethos', 'Payment Method', 2, 0],
  ['paymenttype', 'common.lbl_column_header_paymenttype', 'Payment Type', 2, 0],
];

/**
 * Makes new objects at each call, so no two layouts share a column and a change to one type's
 * columns leaves the others alone.
 */
function columns(): OrderColumn[] {
  // `order_status` with size 1 and width 8 becomes selected, with 1 checked out of the sizes 1, 2
  // and 3; `mobile` with width 0 is unselected but still has size 2 checked.
  return COLUMNS.map(([id, langkey, value, chosen, width]) => ({
    id,
    langkey,
    value,
    selected: width > 0,
    size: [1, 2, 3].map((size) => ({ value: size, checked: size === chosen })),
    width,
  }));
}

/** The order summary's columns until the user chooses others: for all types, then for each. */
export const DefaultOrderColumns: OrderColumnLayout[] = ['', '1', '2', '3', '4', '5'].map((order_type) => ({
  order_type,
  custom_column: columns(),
}));
