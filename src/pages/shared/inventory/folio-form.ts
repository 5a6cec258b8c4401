/*
 * Joins a PricedEditor, the document's header fields and the folio services into one form
 * definition. Editor and form both reach the document through `options.folio()` whenever they need
 * it, so a document put in its place is picked up without building them again. Input is written
 * straight into that document; `send` converts it, saves it and returns the id from the reply.
 */
import { inject } from '@angular/core';
import { Common } from '../../../core/common.ts';
import type { Privilege } from '../../../core/privileges.ts';
import { text } from '../../../core/texts/text.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { noAdjustment } from '../../../services/inventory/engine/defaults.ts';
import {
  toFolio,
  toPriced,
  type PricedFolio,
  type PurchaseFolio,
  type ReceiptLine,
} from '../../../services/inventory/engine/folio.ts';
import { InventoryFolioType } from '../../../services/inventory/engine/records.ts';
import { GrnService, type SavedFolio } from '../../../services/inventory/grn.service.ts';
import {
  InventoryPrintService,
  type InventoryFolio,
} from '../../../services/inventory/inventory-print.service.ts';
import { author } from '../../../services/inventory/setup.ts';
import { folioRows, vendorOf } from './document-lists.ts';
import type { FormDefinition } from './form-definition.ts';
import { PricedEditor } from './priced-editor.ts';

export interface FolioFormOptions extends Pick<
  FormDefinition,
  'headerfor' | 'title' | 'isChanged' | 'cancelsUnasked' | 'cancelTitle' | 'mayBeSaved' | 'isWatched' | 'back'
> {
  type: InventoryFolio;
  rights: Record<'print' | 'date', Privilege>;
  /**
   * Must give the same object until the document is really replaced, because the fields write into
   * what it returns.
   */
  folio(): PricedFolio;
  /**
   * Called with what was sent and the reply, before `send` resolves.
   */
  saved?(sent: PurchaseFolio, reply: SavedFolio): void;
}

/** The form of a goods receipt or a goods return. Made where `inject` works. */
export function folioForm(options: FolioFormOptions): { editor: PricedEditor; form: FormDefinition } {
  const grnService = inject(GrnService);
  const invPrint = inject(InventoryPrintService);
  const common = new Common();
  // A function and not a stored header, which would go on pointing to the old document after a
  // replacement.
  const header = () => options.folio().order_detail;
  const editor = new PricedEditor({
    document: () => options.folio(),
    keys: ['foliodetailunkid', 'oldtaxlist'],
    // Each line gets its own adjustment object, so editing one can't alter another. The type '0'
    // comes after the spread in order to replace the default.
    newLine: () => ({ adjustment: { ...noAdjustment(), adjustmenttype: '0' } }),
    locks: {
      // Lines marked includeInGRN keep their quantity, and charges that already have a
      // foliodetailunkid, unlike newly added ones, are locked.
      quantity: (line: ReceiptLine) => !!line.includeInGRN,
      charge: (line) => !!line.foliodetailunkid,
    },
  });
  // Makes a text field bound to one header property, looking the header up at each reading and
  // writing.
  const typed = (label: string, field: 'vendor_invoice_no' | 'remark', lines = 1) => ({
    type: 'text' as const,
    label,
    lines,
    value: () => header()[field],
    set: (value: string) => void (header()[field] = value),
  });

  // The options are spread first, so the members below win; mayBeSaved relies on this to wrap the
  // option of the same name. Returns too use the goods receipt type for their lock, as the
  // register's recall does.
  const form: FormDefinition = {
    ...options,
    number: () => header().orderno,
    storedId: () => header().foliounkid ?? '',
    lockType: InventoryFolioType.goodsReceipt,
    record: () => options.folio(),
    reread: async (id) =>
      toPriced(await grnService.getGrnDetail(id), options.type === InventoryFolioType.goodsReturn),
    fields: [
      {
        type: 'date',
        label: text('common_report.lbl1'),
        disabled: () => !common.hasPrivilege(options.rights.date),
        value: () => header().order_datetime.slice(0, 10),
        // Only the first ten characters, the day, are exchanged. What follows them is the time,
        // and it is kept.
        set: (day) => (header().order_datetime = day + header().order_datetime.slice(10)),
      },
      { ...editor.vendorField, label: text('goods_receipt_note.lbl_vendor') },
      {
        ...typed(text('goods_receipt_note.lbl_vendor_invoice'), 'vendor_invoice_no'),
        // Also "0" and blanks are none.
        lacks: () =>
          Number(header().vendor_invoice_no) === 0 ? text('front_common.lbl_vendorinvoice') : undefined,
      },
      typed(text('goods_receipt_note.lbl_remark'), 'remark', 2),
    ],
    tables: [editor.itemTable, editor.chargeTable],
    totals: editor.totalRows,
    // The total is confirmed first, and the form's own check is asked only after a yes. Without
    // such a check the answer is yes.
    mayBeSaved: async () => (await editor.confirmTotal()) && ((await options.mayBeSaved?.()) ?? true),
    list: folioRows(options.type),
    party: () => vendorOf(header()),
    total: () => editor.totals.orderTotal.FinalTotal,
    async send() {
      // Converted at the moment of sending, so that it holds the latest input and the catalog the
      // editor has by then.
      const folio = toFolio(options.folio(), editor.catalog, storedMaster.digits, author());
      const reply = await grnService.saveGrnDetail(folio);
      options.saved?.(folio, reply);
      return reply.foliounkid;
    },
    print: common.hasPrivilege(options.rights.print)
      ? (id) => invPrint.printGRN_GR(id, options.type)
      : undefined,
  };
  return { editor, form };
}
