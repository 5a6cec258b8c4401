/*
 * Shows the top of a dialog about one order: a badge, the guest's name, the order number and a
 * list of facts. `ngOnInit` works all of this out from the order in one go and the template only
 * displays it. Content from the surrounding dialog stands before the places. The close button
 * merely emits `dismiss`, so the dialog itself has to do the closing.
 */
import { ChangeDetectionStrategy, Component, Input, type OnInit, output } from '@angular/core';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { text, type TextKey } from '../../../core/texts/text.ts';
import { type HubOrder, sourceOf } from '../../../services/online-orders/hub-order.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import { SourceMarkComponent } from './source-mark.component.ts';

/** By order type code, from 1. */
const TYPE_ICONS = [
  'restaurant-outline',
  'bag-handle-outline',
  'bed-outline',
  'bicycle-outline',
  'gift-outline',
];

/** The head of a dialog about one order: where from, for whom, its number; then what the dialog adds. */
@Component({
  selector: 'header[ofOrder]',
  imports: [IconDirective, SourceMarkComponent, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  styleUrl: './order-head.component.css',
  template: `
    @if (!isOwn) {
      <source-mark [source]="ofOrder.order.details.source" />
    } @else if (typeIcon) {
      <span class="badge go"><app-icon [name]="typeIcon" aria-hidden="true" /></span>
    }
    <div class="grow">
      <h2 class="cut" [title]="name">{{ name }}</h2>
      @if (ofOrder.customer.customer_name) {
        <small class="cut" [title]="number">{{ number }}</small>
      }
    </div>
    <div class="facts">
      <ng-content />
      @for (place of places; track place.caption) {
        <p class="cut" [title]="place.value">
          <b>{{ place.caption }}:</b>
          {{ place.value }}
        </p>
      }
    </div>
    <button data-escape icon="close-outline" tool="Close" (click)="dismiss.emit()"></button>
  `,
})
export class OrderHeadComponent implements OnInit {
  /**
   * Must be set before the component starts and stay the same order: name, number and places are
   * worked out once and don't follow a later change.
   */
  @Input({ required: true }) ofOrder!: HubOrder;
  readonly dismiss = output();

  /** Made from an order record, so it has a type and a place and no marketplace. */
  protected isOwn = false;
  protected typeIcon?: string;
  protected name = '';
  protected number = '';
  /**
   * Captions must differ from each other, because the template tracks the places by them.
   */
  protected places: { caption: string; value?: string }[] = [];

  ngOnInit(): void {
    const { customer, order, veltraFormat } = this.ofOrder;
    // A missing type becomes NaN, which finds no icon and matches no place, so an own order then
    // has no badge.
    const type = Number(customer.order_type);
    const isContactless = sourceOf(this.ofOrder) === 'contactless';
    this.isOwn = isContactless || sourceOf(this.ofOrder) === 'app';
    // Codes start at 1 and the array at 0, so code 2 takes the second icon.
    this.typeIcon = TYPE_ICONS[type - 1];
    // The reference of an order record is its key, which no other screen shows.
    const ownNumber = this.isOwn && veltraFormat?.guestdata.display_order_no;
    const { ref_id, display_order_no = '' } = order.details;
    // An own order prefers its display number. Otherwise the reference is used, or the display
    // number of the details if there is none. Only the first hyphen is removed: "12-34-5" gives
    // "#1234-5".
    this.number = `#${ownNumber || String(ref_id || display_order_no).replace('-', '')}`;
    // Must follow the number, which stands in for a missing name. The template then leaves out the
    // smaller line, so that the number doesn't appear twice.
    this.name = customer.customer_name || this.number;
    // Each entry holds whether the place applies, its caption and its value.
    const places: [boolean, TextKey, string?][] = [
      [isContactless, 'device.lbl_device', customer.device_name],
      [type === OrderTypeCode.DineIn, 'table_notification.lbl_table', customer.table_name],
      [type === OrderTypeCode.RoomService, 'roomservice.lbl_room', customer.room_no],
      [isContactless && type === OrderTypeCode.RoomService, 'item.lbl_property', customer.paymentMethod],
    ];
    // An entry that doesn't apply or has no value becomes an empty list, which `flatMap` removes.
    // A marketplace order therefore shows no places at all.
    this.places = places.flatMap(([shown, key, value]) =>
      this.isOwn && shown && value ? { caption: text(key), value } : [],
    );
  }
}
