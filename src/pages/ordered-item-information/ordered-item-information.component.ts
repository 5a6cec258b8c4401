import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { AppDateTimePipe } from '../../core/pipes/date.pipes.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import type { LineRights } from '../../core/user-rights.ts';
import { DiscountService } from '../../order/discounts/discount.service.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type {
  Bit,
  ItemDiscountLine,
  ModifierLine,
  OrderHeader,
  OrderItemLine,
  TaxLine,
} from '../../order/engine/order-record.ts';
import { CurrentOrder } from '../../order/items/current-order.ts';
import { ItemService } from '../../order/items/item.service.ts';
import type {
  LineAction,
  LineActionContext,
  LineChangeResult,
  PendingVoidLine,
} from '../../order/items/line-action.ts';
import { MAX_QUANTITY } from '../../order/items/line.rules.ts';
import { MenuSide } from '../../order/items/menu-side.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { KeepFocusDirective } from '../../ui/directives/keep-focus.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { LineEditsService } from './line-edits.service.ts';
import {
  holdRights,
  itemFigures,
  type LineFigures,
  modifierFigures,
  shareText,
  type ShownLine,
} from './ordered-item.rules.ts';

/**
 * One line or modifier of the order, with every action on it. Open it as a large modal with the line's
 * `LineActionContext`. Each action changes the order's own line at once; the result says whether any did.
 */
@Component({
  selector: 'ordered-item-information',
  imports: [
    AppDateTimePipe,
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    IonButton,
    IconDirective,
    KeepFocusDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './ordered-item-information.component.html',
  styleUrl: './ordered-item-information.component.css',
})
export class OrderedItemInformationComponent
  extends Dialog<LineChangeResult<ShownLine>>
  implements LineActionContext<ShownLine>, OnInit
{
  action?: LineAction;
  item!: ShownLine;
  originalItem!: ShownLine;
  index = 0;
  guestdata?: OrderHeader;
  itemPrivileges!: LineRights;
  other_data: PendingVoidLine = {};
  original_other_data: PendingVoidLine = {};
  onPendingVoid?: LineActionContext['onPendingVoid'];
  modalData?: LineActionContext['modalData'];

  private readonly storage = inject(StorageService);
  private readonly itemService = inject(ItemService);
  private readonly discountService = inject(DiscountService);
  private readonly current = inject(CurrentOrder);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  /** `item`, unless that is a modifier. */
  protected line?: OrderItemLine;
  /** The line that carries `item`, when that is a modifier. */
  protected product?: OrderItemLine;
  protected privileges!: LineRights;
  protected hasModifiers = false;
  protected isSoldByWeight = false;
  protected readonly users = this.storage.read('APP_user') ?? {};
  protected readonly edits = inject(LineEditsService);
  protected readonly menuSide = inject(MenuSide);
  protected readonly maxQuantity = MAX_QUANTITY;
  protected readonly isLive = isLive;
  protected readonly isOn = isOn;
  protected readonly shareText = shareText;

  ngOnInit(): void {
    if (this.action === 'showModifInfo') this.product = this.modalData?.product;
    else this.line = this.item as OrderItemLine;
    this.privileges = this.itemPrivileges;
    this.hasModifiers = !!this.storage.read('APP_productsmodifier')?.[this.item.productunkid];
    this.isSoldByWeight = !!this.line && this.itemService.isSoldByWeight(this.line);
  }

  protected get figures(): LineFigures {
    return this.product
      ? modifierFigures(this.item as ModifierLine, this.product)
      : itemFigures(this.item as OrderItemLine);
  }

  protected get courseName(): string {
    return this.storage.read('APP_course')?.[this.item.courseunkid ?? '']?.course_name ?? '-N/A-';
  }

  protected async holdFireItem(hold: Bit): Promise<void> {
    if (await this.attempt(this.edits.holdFireItem(this.item, hold))) this.refreshHoldPrivileges();
  }

  protected async holdFireCourse(hold: Bit): Promise<void> {
    if (await this.attempt(this.edits.holdFireCourse(this.item, hold))) this.refreshHoldPrivileges();
  }

  protected async applyDiscount(): Promise<void> {
    const orderType = this.guestdata?.ordertype ?? '';
    await this.attempt(this.discountService.applyItemDiscount(this.item, orderType, this.product));
  }

  protected async voidDiscount(entry: ItemDiscountLine): Promise<void> {
    await this.attempt(this.discountService.voidItemDiscount(this.item, entry, this.product));
  }

  protected exemptTax(tax: TaxLine, exempt: Bit): void {
    const dish = this.line ?? this.product;
    for (const sold of [this.item, ...(this.line?.modifier.filter(isLive) ?? [])]) {
      this.itemModel.exemptItemTax(
        tax.taxgroupdetailunkid,
        exempt,
        sold,
        sold !== dish,
        dish?.quantity,
        dish?.devideBy,
      );
    }
  }

  protected updateQuantity(action: 'add' | 'remove'): Promise<void> {
    if (action === 'remove' && this.item.quantity <= 1) return this.voidItem();
    return this.keepPendingVoid(this.itemService.validateQuntity(this.prepareEventdata(action)));
  }

  protected askQuantity(): Promise<void> {
    return this.keepPendingVoid(this.itemService.askQuntity(this.prepareEventdata()));
  }

  protected async voidItem(): Promise<void> {
    const result = await this.attempt(this.itemService.validateVoiditem(this.prepareEventdata()));
    if (result) this.close(result);
  }

  protected closeModal(): void {
    this.close(this.itemService.prepareResponse(this.prepareEventdata()));
  }

  /** Undefined when the user gave up or was refused, and has been told why. */
  protected attempt<Result>(action: Promise<Result>): Promise<Result | undefined> {
    return unlessDismissed(action);
  }

  private async keepPendingVoid(change: Promise<LineChangeResult | undefined>): Promise<void> {
    const result = await this.attempt(change);
    if (!result) return;
    this.other_data = result.other_data;
    this.onPendingVoid?.(result.other_data);
  }

  private refreshHoldPrivileges(): void {
    const rights = holdRights(this.item, this.current.receiptType, (code) => this.common.hasPrivilege(code));
    this.privileges = { ...this.privileges, ...rights };
  }

  private prepareEventdata(action?: LineAction): LineActionContext {
    const { item, originalItem, other_data, original_other_data, guestdata, index, itemPrivileges } = this;
    const context = {
      action,
      item,
      originalItem,
      other_data,
      original_other_data,
      guestdata,
      index,
      itemPrivileges,
    };
    // A modifier has no quantity controls and no void here; of it the service only compares and flags.
    return context as LineActionContext;
  }
}
