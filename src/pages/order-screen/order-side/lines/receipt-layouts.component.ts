import {
  ChangeDetectionStrategy,
  Component,
  Directive,
  type DoCheck,
  inject,
  Input,
  output,
} from '@angular/core';
import { StorageService } from '../../../../core/records/storage.service.ts';
import { text } from '../../../../core/texts/text.ts';
import { type OrderRecord, ReceiptType } from '../../../../order/engine/order-record.ts';
import type { CardHost, LineActionEvent } from '../order-side.types.ts';
import { ItemListComponent } from './item-list.component.ts';
import { type CourseGroup, groupLines } from './line-groups.rules.ts';

/** The order's lines under their headings. The four layouts differ only in their number. */
@Directive()
abstract class ReceiptLayout implements DoCheck {
  @Input({ required: true }) data!: OrderRecord;
  @Input() showDefaultName = true;
  @Input() includeSrc: CardHost = 'ORDERSCREEN';
  readonly onItemAction = output<LineActionEvent>();

  private readonly storage = inject(StorageService);
  protected abstract readonly layout: number;
  protected readonly seatCaption = text('dinein.lbl41');
  protected groups: CourseGroup[] = [];

  /** Grouping costs no more than finding out whether it is due; the rows stay, by their keys. */
  ngDoCheck(): void {
    this.groups = groupLines(this.data.orderdata, this.layout, this.storage.read('APP_course'));
  }

  protected takeItemAction(event: LineActionEvent): void {
    const index = event.product ? event.index : this.data.orderdata.indexOf(event.item);
    if (index >= 0) this.onItemAction.emit({ ...event, index });
  }
}

@Component({
  selector: 'receipt-type-0',
  templateUrl: './receipt-layout.html',
  imports: [ItemListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ReceiptType0Component extends ReceiptLayout {
  protected readonly layout = ReceiptType.bySeatAndCourse;
}

@Component({
  selector: 'receipt-type-1',
  templateUrl: './receipt-layout.html',
  imports: [ItemListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ReceiptType1Component extends ReceiptLayout {
  protected readonly layout = ReceiptType.bySeat;
}

@Component({
  selector: 'receipt-type-2',
  templateUrl: './receipt-layout.html',
  imports: [ItemListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ReceiptType2Component extends ReceiptLayout {
  protected readonly layout = ReceiptType.plain;
}

@Component({
  selector: 'receipt-type-3',
  templateUrl: './receipt-layout.html',
  imports: [ItemListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ReceiptType3Component extends ReceiptLayout {
  protected readonly layout = ReceiptType.byCourse;
}
