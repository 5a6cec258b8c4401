/*
 * Lets the user pick a table by floor. The stored floors become tabs, a tab change rebuilds the
 * tiles of that floor through tilesOf, and a tapped tile leaves through the onClickTable output.
 * No orders are passed on, so each tile counts zero orders and names the waiter of the table
 * itself.
 */
import { ChangeDetectionStrategy, Component, inject, output } from '@angular/core';
import type { Floor, FloorTable } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { HorizontalTabsComponent } from '../../ui/tabs/horizontal-tabs.component.ts';
import { FloorTilesComponent } from './floor-tiles.component.ts';
import { type TableTile, tilesOf } from './floor.rules.ts';

/** The floors and their tables without any orders, for choosing one. */
@Component({
  selector: 'table-picker',
  imports: [FloorTilesComponent, HorizontalTabsComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'page' },
  template: `
    <horizontal-tabs listingFor="floorlist" [data]="floorList" (onTabChange)="onFloorChange($event.floor)" />
    <floor-tiles mode="pick" [tables]="tables" (tapped)="onClickTable.emit($event)" />
  `,
})
export class TablePickerComponent {
  readonly onClickTable = output<FloorTable>();

  private readonly storage = inject(StorageService);

  /**
   * Read once at creation. The first tab starts as clicked, matching the floor the constructor
   * opens.
   */
  protected readonly floorList = (this.storage.read('APP_floor') ?? []).map((floor, index) => ({
    id: floor.floorunkid,
    value: floor.floor_name,
    clicked: index === 0 ? 1 : 0,
    floor,
  }));
  protected tables: TableTile[] = [];

  /**
   * Field initialisers run before this body, so floorList is filled by now. Without stored floors
   * the argument is undefined and the tiles stay empty.
   */
  constructor() {
    this.onFloorChange(this.floorList.at(0)?.floor);
  }

  protected onFloorChange(floor?: Floor): void {
    this.tables = tilesOf(floor?.tablelist ?? [], this.storage.read('APP_waiter') ?? []);
  }
}
