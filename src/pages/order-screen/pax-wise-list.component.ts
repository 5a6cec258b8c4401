import { ChangeDetectionStrategy, Component } from '@angular/core';
import { ItemListComponent } from './order-side/lines/item-list.component.ts';

/** A seat's heading over its lines. No screen places it; the kit page shows it. */
@Component({
  selector: 'pax-wise-list',
  imports: [ItemListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <p class="seat">Seat 1</p>
    <item-list />
  `,
})
export class PaxWiseListComponent {}
