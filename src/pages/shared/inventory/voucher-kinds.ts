import { Privilege as P } from '../../../core/privileges.ts';
import { sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import {
  InventoryFolioType as Type,
  type VoucherHeader,
  type VoucherRow,
} from '../../../services/inventory/engine/records.ts';

// What the register and the form of a kind of voucher both need to know. The pages of all four kinds take
// the same parameters, and are typed as those of the count.

export const COUNT = {
  title: 'navigation.lbl_phystock',
  registerPage: 'PhysicalStockPage',
  formPage: 'NewPhysicalStockFormPage',
  lockType: Type.physicalStock,
  printAs: 'physicalstock',
  rights: { edit: P.editCount, void: P.voidCount, print: P.printCount, date: P.dateCount },
} as const;

export const ADJUSTMENT = {
  title: 'navigation.lbl_psadjust',
  registerPage: 'StockAdjustmentPage',
  formPage: 'NewStockAdjustmentFormPage',
  lockType: Type.stockAdjustment,
  printAs: 'stockadjustment',
  rights: {
    edit: P.editAdjustment,
    void: P.voidAdjustment,
    print: P.printAdjustment,
    date: P.dateAdjustment,
  },
} as const;

export const MANUFACTURE = {
  title: 'navigation.lbl_manufecture',
  registerPage: 'ManufacturingPage',
  formPage: 'NewManufactureFormPage',
  lockType: Type.manufacture,
  printAs: 'manufacturing',
  rights: {
    edit: P.editManufacture,
    void: P.voidManufacture,
    print: P.printManufacture,
    date: P.dateManufacture,
  },
} as const;

export const TRANSFER = {
  title: 'navigation.lbl_stocktrasfer',
  registerPage: 'StockTransferPage',
  formPage: 'NewStockTransferFormPage',
  lockType: Type.stockTransfer,
  printAs: 'stocktransfer',
  rights: { edit: P.editTransfer, void: P.voidTransfer, print: P.printTransfer, date: P.dateTransfer },
} as const;

/** What the list's request says of transfers from one outlet to another; "0" is any. */
export const transfersBetween = (outletunkid: Id, to_outletunkid: Id) => ({
  blockdiv: false,
  searchtext: '',
  outletunkid,
  to_outletunkid,
  foliotypeunkid: TRANSFER.lockType,
});

export type VoucherKind = typeof COUNT | typeof ADJUSTMENT | typeof MANUFACTURE | typeof TRANSFER;

/** What the books held when a count is set beside them. */
export const STOCK_TYPES = [
  { id: '1', value: 'Opening Stock' },
  { id: '2', value: 'Closing Stock' },
];

export const stockTypeName = ({ stockID }: Pick<VoucherHeader, 'stockID'>): string | undefined =>
  STOCK_TYPES.find(({ id }) => sameId(id, stockID))?.value;

export const adjustmentTypes = () => [
  { id: Type.consumption, value: text('common_report.lbl_consumption') },
  { id: Type.wastage, value: text('common_report.lbl_wastageadj') },
  { id: Type.stockAdjustment, value: text('common_report.lbl_adjustment') },
];

export const adjustmentName = ({ foliotypeunkid }: Pick<VoucherRow, 'foliotypeunkid'>): string =>
  adjustmentTypes().find(({ id }) => sameId(id, foliotypeunkid))?.value ?? '';
