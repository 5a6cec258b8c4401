/*
 * Describes the four kinds of stock voucher as constant objects, and names the types an adjustment
 * can have. A register takes rights, pages and the request for its list from a kind, and the
 * voucher's form takes title, rights and `party`. Being `as const`, the objects keep their exact
 * keys and texts, so a test such as `'party' in kind` tells the kinds apart for the compiler too.
 */
import { Privilege as P } from '../../../core/privileges.ts';
import { sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { InventoryFolioType as Type, type VoucherRow } from '../../../services/inventory/engine/records.ts';
import { endsOf } from './other-outlet.ts';
import type { ListQuery } from './register-definition.ts';

// What the register and the form of a kind of voucher both need to know. The pages of all four kinds take
// the same parameters, and are typed as those of the count. `request` has the kind's own fields of the list's request,
// and `party` is the header's field for what the list can be narrowed to.

const ADJUSTMENTS = [Type.stockAdjustment, Type.wastage, Type.consumption];

/**
 * Has no `party`, so its list can't be narrowed to one and its form reports an empty id.
 */
export const COUNT = {
  title: 'navigation.lbl_phystock',
  registerPage: 'PhysicalStockPage',
  formPage: 'NewPhysicalStockFormPage',
  lockType: Type.physicalStock,
  printAs: 'physicalstock',
  rights: { edit: P.editCount, void: P.voidCount, print: P.printCount, date: P.dateCount },
  // Asks for the first page with 12 rows. The type goes out as a number here, while the other
  // kinds send it in their own ways.
  request: (): object => ({
    showinactive: false,
    blockdiv: false,
    loadingdiv: true,
    pagesize: 12,
    pageno: 1,
    foliotypeunkid: Number(Type.physicalStock),
  }),
} as const;

/**
 * Stands for three types under one set of rights and one lock type. Which of them a voucher is
 * shows only in its header's `foliotypeunkid`, the field that `party` names.
 */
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
  party: 'foliotypeunkid',
  // The types go as JSON text. With a party whose id is 7 that is '[7]' and `type` is 7; without
  // one it is the list of all three types and `type` is '-1'.
  request: ({ party }: Pick<ListQuery, 'party'>): object => ({
    searchtext: '',
    foliotypeunkid: JSON.stringify(party ? [party.id] : ADJUSTMENTS),
    type: party?.id ?? '-1',
  }),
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
  request: (): object => ({ searchtext: '', foliotypeunkid: Type.manufacture }),
} as const;

export const TRANSFER = {
  title: 'navigation.lbl_stocktrasfer',
  registerPage: 'StockTransferPage',
  formPage: 'NewStockTransferFormPage',
  lockType: Type.stockTransfer,
  printAs: 'stocktransfer',
  rights: { edit: P.editTransfer, void: P.voidTransfer, print: P.printTransfer, date: P.dateTransfer },
  party: 'to_outletunkid',
  // Needs the whole query, as `endsOf` works out from it which outlet sends and which receives.
  request(query: ListQuery): object {
    const { from: outletunkid, to: to_outletunkid } = endsOf(query);
    return {
      blockdiv: false,
      searchtext: '',
      outletunkid,
      to_outletunkid,
      foliotypeunkid: Type.stockTransfer,
    };
  },
} as const;

/**
 * A new kind has to be added here before an editor accepts it.
 */
export type VoucherKind = typeof COUNT | typeof ADJUSTMENT | typeof MANUFACTURE | typeof TRANSFER;

/**
 * A function, so the texts are looked up at each call and not once at loading. The ids are the
 * same three as in `ADJUSTMENTS`, and a further type would have to go into both.
 */
export const adjustmentTypes = () => [
  { id: Type.consumption, value: text('common_report.lbl_consumption') },
  { id: Type.wastage, value: text('common_report.lbl_wastageadj') },
  { id: Type.stockAdjustment, value: text('common_report.lbl_adjustment') },
];

/**
 * Empty for a type that is not among the three. Compared with `sameId` instead of `===`, as ids
 * are elsewhere.
 */
export const adjustmentName = ({ foliotypeunkid }: Pick<VoucherRow, 'foliotypeunkid'>): string =>
  adjustmentTypes().find(({ id }) => sameId(id, foliotypeunkid))?.value ?? '';
