import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type DoCheck,
  type ElementRef,
  inject,
  Injector,
  afterNextRender,
  Input,
  output,
  viewChild,
} from '@angular/core';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import { type OrderItemLine, type OrderRecord, ReceiptType } from '../../../order/engine/order-record.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import type { OrderChoice, OrderDetailEvent } from '../order-screen.types.ts';
import { LineSelection } from './bulk/line-selection.ts';
import { OrderActionComponent } from './bulk/order-action.component.ts';
import { totalItemCount } from './footer/footer.rules.ts';
import { OrderDetailFooterComponent } from './footer/order-detail-footer.component.ts';
import { OrderDetailHeaderComponent } from './header/order-detail-header.component.ts';
import { LineActionsService } from './lines/line-actions.service.ts';
import { lineFigures } from './lines/line-figures.rules.ts';
import { LineWatch, revealLine } from './lines/line-watch.ts';
import {
  ReceiptType0Component,
  ReceiptType1Component,
  ReceiptType2Component,
  ReceiptType3Component,
} from './lines/receipt-layouts.component.ts';
import type { CardHeaderEvent, LineActionEvent } from './order-side.types.ts';

/** The order card. What stands between its tags comes first in the card header (the phone's way back to the menu); a `.save` stands at its foot. */
@Component({
  selector: 'order-detail',
  templateUrl: './order-detail.component.html',
  styleUrl: './order-detail.component.css',
  imports: [
    CurrencyDecimalPipe,
    IconDirective,
    TextPipe,
    OrderDetailHeaderComponent,
    ReceiptType0Component,
    ReceiptType1Component,
    ReceiptType2Component,
    ReceiptType3Component,
    OrderDetailFooterComponent,
    OrderActionComponent,
  ],
  providers: [LineSelection],
  host: { class: 'sheet order-side' },
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class OrderDetailComponent implements DoCheck {
  @Input({ required: true }) orderdata!: OrderRecord;
  @Input() receipttype: number = ReceiptType.plain;
  readonly onOrderSelectedFromRunningOrderList = output<OrderChoice>();
  readonly onOrderDetailAction = output<OrderDetailEvent>();

  private readonly injector = inject(Injector);
  private readonly lineActionsService = inject(LineActionsService);
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly common = new Common();
  private readonly digits = this.common.getCurDigitsAfterDecimal();
  private readonly watch = new LineWatch();
  private shown?: OrderRecord;
  /** Its plus or minus is under a finger, so it must not move. */
  private stepped?: OrderItemLine;

  protected readonly selection = inject(LineSelection);
  protected readonly showDefaultName = this.common.showDefaultName();
  protected readonly shownetamount = this.common.shownetamount();
  /** The same number as beside the total. */
  protected totalItems = '0';
  /** All rows keep as much room for theirs, so that their buttons stand in one column. */
  protected largestAmount = 0;

  constructor() {
    const eventListener = inject(EventBus);
    const owner = inject(DestroyRef);
    const { selection } = this;
    eventListener.subscribe('item:resetOrderAction', () => selection.setActive(false), owner);
    eventListener.subscribe('item:showCheckBoxForBulkOperation', (on) => selection.setActive(on), owner);
    eventListener.subscribe(
      'orderaction:setSelectAll',
      (on) => selection.setAll(this.shown?.orderdata ?? [], on),
      owner,
    );
  }

  protected get lines(): OrderItemLine[] {
    return this.orderdata.orderdata;
  }

  ngDoCheck(): void {
    const live = this.lines.filter(isLive);
    this.totalItems = totalItemCount(live, this.digits) || '0';
    this.largestAmount = Math.max(0, ...live.map((line) => lineFigures(line, this.shownetamount).total));
    const changed = this.watch.look(this.lines);
    if (this.shown !== this.orderdata) this.turnToOrder();
    else if (changed && changed !== this.stepped)
      this.scroll((list) => revealLine(list, changed.itemorderid));
    if (changed) this.stepped = undefined;
  }

  protected onOrderHeaderChange(event: CardHeaderEvent): void {
    if (event.action === 'bulk-operation') this.selection.setActive(!this.selection.active);
    if (event.action === 'order-change') this.onOrderSelectedFromRunningOrderList.emit(event.data);
    if (event.action === 'guest-information-changed') {
      this.onOrderDetailAction.emit({ action: 'guestdata-changed', data: this.orderdata });
    }
  }

  protected ItemAction(event: LineActionEvent): Promise<void> {
    this.stepped = event.action === 'add' || event.action === 'remove' ? event.item : undefined;
    return this.lineActionsService.run(this.orderdata, this.receipttype, event);
  }

  /** Another order starts at its top; the saved copy of the same one stays where it was. */
  private turnToOrder(): void {
    const isOther = this.shown && this.shown.guestdata.guestunkid !== this.orderdata.guestdata.guestunkid;
    this.shown = this.orderdata;
    if (isOther) this.scroll((list) => (list.scrollTop = 0));
  }

  /** Once the rows are there, so that the frame needs one layout. */
  private scroll(move: (list: HTMLElement) => void): void {
    afterNextRender({ read: () => move(this.list().nativeElement) }, { injector: this.injector });
  }
}
