import {
  type AfterViewChecked,
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  type OnInit,
  ViewChild,
} from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { type HeaderActionEvent, HeaderComponent } from '../../shell/header/header.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { TablePanel } from '../shared/table-panel/table-panel.ts';
import { FloorActions } from './floor-actions.service.ts';
import { FloorState } from './floor-state.service.ts';
import { FloorTilesComponent } from './floor-tiles.component.ts';
import type { TableTile } from './floor.rules.ts';
import { WaiterPanelComponent } from './waiter-panel.component.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** The one whose order was opened last, until the floor is there again. */
    leftTable: Id | null;
    /** How far the tables were scrolled then. */
    leftFloorAt: number;
  }
}

/** Who sits where: the page on which a waiter starts and picks up orders. */
@Component({
  selector: 'page-dinein',
  imports: [
    FloorTilesComponent,
    FooterComponent,
    HeaderComponent,
    IconDirective,
    TextPipe,
    WaiterPanelComponent,
  ],
  providers: [FloorState, FloorActions, TablePanel],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './dine-in.page.html',
  styleUrl: './dine-in.page.css',
})
export class DineInPage implements OnInit, AfterViewChecked {
  /** Opens on the floor of the latest order from a guest's phone. */
  toPendingOrder = false;

  @ViewChild(WaiterPanelComponent) protected waiterPanel?: WaiterPanelComponent;
  @ViewChild(FloorTilesComponent, { read: ElementRef }) private tiles!: ElementRef<HTMLElement>;

  protected readonly floor = inject(FloorState);
  protected readonly actions = inject(FloorActions);
  protected readonly noTicks = [];
  protected showWaiterAssignment = false;
  private readonly storage = inject(StorageService);
  private leftTable = this.storage.read('leftTable');

  ngOnInit(): void {
    this.storage.remove('leftTable');
    void this.floor
      .initDineIn()
      .then(() => (this.toPendingOrder ? this.floor.showPendingFloor() : undefined));
  }

  /** The waiter finds the floor where he left it. */
  ngAfterViewChecked(): void {
    const { leftTable } = this;
    const at = leftTable ? this.floor.tables.findIndex((table) => sameId(table.tableunkid, leftTable)) : -1;
    if (at < 0) return;
    this.leftTable = null;
    const tiles = this.tiles.nativeElement;
    tiles.scrollTop = this.storage.read('leftFloorAt') ?? 0;
    tiles.children[at].scrollIntoView({ block: 'nearest' });
  }

  ionViewWillLeave(): void {
    this.storage.add('leftFloorAt', this.tiles.nativeElement.scrollTop);
  }

  protected async onHeaderAction({ action }: HeaderActionEvent): Promise<void> {
    if (typeof action === 'string') return;
    if (action.for === 'floorchange') return this.floor.showFloor(action.floor.floorunkid);
    this.showWaiterAssignment = !this.showWaiterAssignment;
    if (!this.showWaiterAssignment) await this.floor.initDineIn();
  }

  protected onTableTap(table: TableTile): Promise<void> | void {
    return this.waiterPanel ? this.waiterPanel.selectTable(table) : this.actions.openTable(table);
  }
}
