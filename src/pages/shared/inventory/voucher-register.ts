/*
 * Builds the register page for one kind of stock voucher by filling in a `DocumentRegister` from
 * two sources. The kind supplies the title, rights, form page, lock type and print format, while
 * the options supply the columns and the rules that depend on the tab. `read` yields the full
 * voucher record, which is the type that `detail`, `statusOf` and the actions take. Adding and
 * recalling share one way to the form, which also carries the filters last selected.
 */
import { inject } from '@angular/core';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import type { Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import type {
  StockVoucher,
  VoucherHeader,
  VoucherLine,
  VoucherRow,
} from '../../../services/inventory/engine/records.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../../services/inventory/inventory-print.service.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { button } from './common-actions.ts';
import { voucherRows } from './document-lists.ts';
import { DocumentRegister } from './document-register.ts';
import type { Column } from './grid.ts';
import type { RegisterAction, RegisterDefinition, RegisterPlace } from './register-definition.ts';
import type { COUNT, VoucherKind } from './voucher-kinds.ts';

/**
 * The four picked members keep the register's own types and are all optional; they reach the
 * register as given, except that missing `statuses` become an empty object.
 */
export interface VoucherRegisterOptions<Line extends VoucherLine, Party> extends Partial<
  Pick<
    RegisterDefinition<StockVoucher<Line>, Party & ChoiceRow>,
    'tabs' | 'party' | 'statuses' | 'voidedText'
  >
> {
  headerfor: string;
  emptyText: string;
  /** Stands under the number: the voucher's type, or the other outlet. */
  partyOf?: (
    voucher: Pick<VoucherRow, 'foliotypeunkid' | 'outlet_name' | 'to_outletname'> & { to_outletunkid?: Id },
    tab: string,
  ) => string;
  /** Those after the item's name. */
  columns(header: VoucherHeader): Column<Line>[];
  /**
   * Left out, a recall depends on the edit right alone.
   */
  recalls?(voucher: StockVoucher<Line>, tab: string): boolean;
  /**
   * Left out, a void depends on the void right alone, whatever the tab.
   */
  voids?(tab: string): boolean;
  /** Beside Void, Print and Recall. */
  actions?: RegisterAction<StockVoucher<Line>>[];
  /** A void names the folio type; otherwise it says 0. */
  voidsByType?: boolean;
}

/** The register of counts, adjustments, production or transfers. Call it where `inject` works. */
export function voucherRegister<Line extends VoucherLine, Party extends ChoiceRow = ChoiceRow>(
  kind: VoucherKind,
  options: VoucherRegisterOptions<Line, Party>,
): DocumentRegister<StockVoucher<Line>, Party> {
  // The services are fetched here and kept by the callbacks below, because those run later, when
  // `inject` no longer works.
  const nav = inject(NavigatorService);
  const invApi = inject(InventoryApiService);
  const invItems = inject(InventoryItemsService);
  const invPrint = inject(InventoryPrintService);
  const common = new Common();
  const { headerfor, emptyText, tabs, party, statuses = {}, voidedText } = options;
  // The first column of every voucher's table; it shows `line.name`, which `read` has filled in by
  // then.
  const name: Column<Line> = { label: text('purchaseorder.lbl_poitem'), text: (line) => line.name };

  // A failure of either call rejects the whole read, so no voucher comes back with its lines
  // unnamed.
  async function read(id: Id): Promise<StockVoucher<Line>> {
    const voucher = await invApi.getVoucherRecord<Line>(id);
    // Must finish before the voucher is returned. Its result isn't used: the lines are expected to
    // get their names in place, in the same `item_detail` array.
    await invItems.nameLines(voucher.item_detail);
    return voucher;
  }

  // Turns a voucher into the number, notes and single table of the detail view. The notes have
  // three entries in a fixed order: party, time, remark. A missing party gives an empty string and
  // an empty remark is passed on as it is, so whoever shows the notes has to cope with blank ones.
  function detail({ voucher_detail: header, item_detail }: StockVoucher<Line>, tab: string) {
    // The record holds date and time apart, so they are joined by a space into one text before
    // formatting.
    const written = DateTimeUtil.formatedDateTime(`${header.filterdate} ${header.voucher_time}`);
    const notes = [
      options.partyOf?.(header, tab) ?? '',
      `${text('common_report.lbl1')}: ${written}`,
      header.remark && `${text('front_common.lbl_remark')}: ${header.remark}`,
    ];
    const columns = [name, ...options.columns(header)];
    const table = { heading: text('common_report.lbl61'), lines: () => item_detail, columns };
    return { number: header.voucher_no, notes, tables: [table] };
  }

  // Without `recalled` the form starts a new voucher. The cast only satisfies the type checker,
  // which can't match one set of parameters to a union of pages; it means that the form page of
  // each kind must accept these same two parameters.
  const openForm = ({ lastSelectedFilters }: RegisterPlace, recalled?: StockVoucher) =>
    nav.setRoot(kind.formPage as typeof COUNT.formPage, { lastSelectedFilters, recalled });

  return new DocumentRegister<StockVoucher<Line>, Party>({
    headerfor,
    title: text(kind.title),
    emptyText,
    tabs,
    party,
    statuses,
    voidedText,
    list: voucherRows(kind, options.partyOf),
    read,
    detail,
    // A voucher that is no longer live reads `VOIDED` whatever its own status says, so liveness
    // has to be tested first.
    statusOf: ({ voucher_detail: header }) => (isLive(header) ? header.status : 'VOIDED'),
    add: (place) => openForm(place),
    void: {
      // Both the right and the tab's rule must agree. The right is tested first, so `voids` isn't
      // even asked for a user who lacks it.
      offered: (_, { tab }) => common.hasPrivilege(kind.rights.void) && (options.voids?.(tab) ?? true),
      warnsOfStock: true,
      send: (ids, reason) => invApi.voidVoucher(ids, reason, options.voidsByType ? kind.lockType : 0),
    },
    actions: [
      {
        ...button('print'),
        offered: () => common.hasPrivilege(kind.rights.print),
        run: (voucher) => invPrint.printVoucherMaster(voucher.voucher_detail.voucherunkid, kind.printAs),
      },
      {
        ...button('recall'),
        // Unlike voiding, this rule also sees the voucher itself, so a page can refuse single
        // vouchers within a tab.
        offered: (voucher, { tab }) =>
          common.hasPrivilege(kind.rights.edit) && (options.recalls?.(voucher, tab) ?? true),
        lock: kind.lockType,
        // Opens the same form page as adding does, but hands over the voucher to be edited.
        run: (voucher, place) => openForm(place, voucher),
      },
      ...(options.actions ?? []),
    ],
  });
}
