/*
 * Marks the members of a group as group items before their tiles are drawn, and makes them free
 * where the kind of order and the outlet's settings call for it. The marks are written into the
 * objects in data themselves, not into copies.
 */
import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { isOn } from '../../core/records/values.ts';
import { FREE_OF_CHARGE } from '../../order/items/current-order.ts';
import type { ItemGroupParams } from '../../order/items/item-dialogs.ts';
import type { ProductTile } from '../../order/items/item-records.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { ItemTilesComponent } from '../shared/tiles/item-tiles.component.ts';

/** The members of an item group; a tap on one closes the dialog with it. */
@Component({
  selector: 'item-group-modal',
  imports: [DialogHeaderComponent, ItemTilesComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="title" (dismiss)="close()"></header>
    <item-tiles [data]="data" [isItemGroup]="true" (onItemTapped)="close($event)" />
  `,
  styles: 'item-tiles { padding-inline: var(--s5); }',
})
export class ItemGroupModalComponent extends Dialog<ProductTile> implements ItemGroupParams, OnInit {
  title = '';
  data: ProductTile[] = [];
  orderType = 0;

  ngOnInit(): void {
    // Both have to hold: a no-charge order alone keeps its prices unless the outlet also has
    // isitempricezero on.
    const isFree =
      this.orderType === OrderTypeCode.NoCharge &&
      isOn(new Common().getOutletConfig('nocharge')?.isitempricezero);
    // Object.assign skips a false source, so members that aren't free only get the group mark.
    for (const member of this.data) Object.assign(member, { groupItem: true }, isFree && FREE_OF_CHARGE);
  }
}
