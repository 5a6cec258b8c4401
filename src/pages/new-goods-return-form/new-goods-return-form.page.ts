/*
 * Wires a goods return to the shared document form: the page holds the folio, `folioForm` builds a
 * form definition around it, and the template shows that definition. The editor opens on init, so
 * a recalled return has to be on the page by then.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Privilege } from '../../core/privileges.ts';
import { text } from '../../core/texts/text.ts';
import { createDefaultGRN } from '../../services/inventory/engine/folio.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { author } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { folioForm } from '../shared/inventory/folio-form.ts';
import { filtersFor, linesChanged } from '../shared/inventory/form-definition.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';

/** Writes a new goods return or a recalled one. */
@Component({
  selector: 'page-new-goods-return-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="entry.form" />',
})
export class NewGoodsReturnFormPage implements OnInit {
  purchaseOrder = createDefaultGRN(author(), 'GR');
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);

  protected readonly entry = folioForm({
    type: InventoryFolioType.goodsReturn,
    headerfor: 'AddGoodsReturn',
    title: text('navigation.lbl_goodsreturn'),
    rights: { print: Privilege.printGoodsReturn, date: Privilege.dateGoodsReturn },
    // Passed as a function because `purchaseOrder` can be replaced after this field was
    // initialised, as happens when a return is recalled.
    folio: () => this.purchaseOrder,
    // A return that was never stored has no `foliounkid`; the comparison then gets an empty id
    // instead of undefined.
    isChanged: () =>
      linesChanged(this.purchaseOrder.order_detail.foliounkid ?? '', this.purchaseOrder.item_detail),
    cancelTitle: text('common_report.lbl_cancelorder'),
    // `saved` and the earlier filters are both read on leaving, so filters assigned after
    // construction still count.
    back: (saved) =>
      this.nav.setRoot('GoodsReturnPage', {
        lastSelectedFilters: filtersFor(saved, this.lastSelectedFilters),
      }),
  });

  ngOnInit(): void {
    void this.entry.editor.open();
  }
}
