import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import { CallOrderPanelComponent, type FindGuests } from './call-order-panel.component.ts';
import type { CallOrderGuest } from './call-order.rules.ts';

/** The call-order panel over guests that its host holds. The host must be checked eagerly, or the form stays empty. */
@Component({
  selector: 'delivery-new-order',
  imports: [CallOrderPanelComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  styles: ':host { display: block; }',
  template: '<call-order-panel [findGuests]="findGuests" />',
})
export class DeliveryGuestLookupComponent {
  @Input() guestList?: CallOrderGuest[];

  private readonly propFilter = inject(PropertyFilterPipe);

  protected readonly findGuests: FindGuests = (number, { offset, size }) =>
    Promise.resolve(
      this.propFilter
        .transform(this.guestList ?? [], { mobile: number, phone: number })
        .slice(offset, offset + size),
    );
}
