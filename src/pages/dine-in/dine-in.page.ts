import { ChangeDetectionStrategy, Component, inject, type OnInit, ViewChild } from '@angular/core';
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
export class DineInPage implements OnInit {
  /** Opens on the floor of the latest order from a guest's phone. */
  toPendingOrder = false;

  @ViewChild(WaiterPanelComponent) protected waiterPanel?: WaiterPanelComponent;

  protected readonly floor = inject(FloorState);
  protected readonly actions = inject(FloorActions);
  protected readonly noTicks = [];
  protected showWaiterAssignment = false;

  ngOnInit(): void {
    void this.floor
      .initDineIn()
      .then(() => (this.toPendingOrder ? this.floor.showPendingFloor() : undefined));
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
