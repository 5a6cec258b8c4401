import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { isOn } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';
import { SourceMarkComponent } from '../shared/online-order/source-mark.component.ts';
import { Freezing } from './freezing.ts';
import { hasOwnSwitch, type ItemLookupRow, portalState, type Section } from './item-lookup.rules.ts';
import { MenuBrowser } from './menu-browser.ts';
import { StockChanges } from './stock-changes.ts';

const ROW_PX = 48;
/** What header, filters and footer take of the screen. */
const BARS_PX = 200;
const rowsToDraw = () => Math.max(16, 2 * Math.ceil((innerHeight - BARS_PX) / ROW_PX));

/** The rows of the shown group, each with its stock and its switch. */
@Component({
  selector: 'item-table',
  imports: [
    CurrencyDecimalPipe,
    FormCheckComponent,
    IconDirective,
    RowWindowDirective,
    SourceMarkComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '(window:resize)': 'fitWindow()' },
  templateUrl: './item-table.component.html',
  styleUrl: './item-table.component.css',
})
export class ItemTableComponent {
  protected readonly browser = inject(MenuBrowser);
  protected readonly stock = inject(StockChanges);
  private readonly freezing = inject(Freezing);

  protected readonly menuiteminventoryisactive = new Common().menuitemstockisactive();
  protected readonly isOn = isOn;
  /** No more than needed, because a letter in the search rewrites them all. */
  protected drawnAtOnce = rowsToDraw();
  protected readonly captions = {
    discount: text('discount.lbl1'),
    noDiscount: text('front_common.lbl_no_discount'),
    openPrice: text('itemlookup.lbl_openprice'),
    cost: text('itemlookup.lbl_cost'),
    price: text('itemlookup.lbl_price'),
  };
  private readonly marks = {
    onSale: { word: text('itemlookup.lbl_on_sale'), tone: 'go', deed: text('itemlookup.lbl_freezebutton') },
    frozen: {
      word: text('itemlookup.lbl_frozen'),
      tone: 'stop',
      deed: text('itemlookup.lbl_unfreezebutton'),
    },
    inStock: { word: text('itemlookup.lbl_instock'), tone: 'go', deed: '' },
    outOfStock: { word: text('itemlookup.lbl_outofstock'), tone: 'stop', deed: '' },
    inProcess: { word: text('itemlookup.lbl_in_process'), tone: 'wait', deed: '' },
    notListed: { word: text('itemlookup.lbl_not_listed'), tone: '', deed: '' },
  };

  protected get showsUpdateTime(): boolean {
    return this.browser.selectedMenu.foodportal_name === 'Swiggy';
  }

  protected fitWindow(): void {
    this.drawnAtOnce = rowsToDraw();
  }

  protected isRow(line: Section | ItemLookupRow): line is ItemLookupRow {
    return 'entry' in line;
  }

  /** Undefined for a row without a switch. */
  protected markOf(row: ItemLookupRow) {
    if (!hasOwnSwitch(row, this.browser.selectedMenu)) return undefined;
    if (!this.browser.isOwn) return this.marks[portalState(row)];
    return row.isfreeze ? this.marks.frozen : this.marks.onSale;
  }

  protected flip(row: ItemLookupRow): Promise<void> {
    if (!this.browser.isOwn) return this.stock.EditStock(isOn(row.portal?.item_in_stock) ? 0 : 1, row);
    return row.isfreeze ? this.freezing.releaseItems(row) : this.freezing.freezeItems(row);
  }
}
