/*
 * Lets the user tick free tables and then assign them to a waiter or clear their waiter. Ticks
 * gather in selectedTable, assignWaiter sends them in one request, and on success both the waiter
 * counts here and the orders in the shared FloorState are loaded again. A refused step ends in a
 * message and leaves the choice as it was.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Id } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { DineInService, type WaiterAssignmentRow } from '../../services/dine-in/dine-in.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FloorState } from './floor-state.service.ts';
import type { TableTile } from './floor.rules.ts';

/** Gives the ticked tables to a waiter, or takes their waiter off. The ticks last as long as the panel. */
@Component({
  selector: 'waiter-panel',
  imports: [IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'sheet' },
  templateUrl: './waiter-panel.component.html',
  styleUrl: './waiter-panel.component.css',
})
export class WaiterPanelComponent implements OnInit {
  private readonly floor = inject(FloorState);
  private readonly dineInService = inject(DineInService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('DINEIN');
  private readonly common = new Common();

  /**
   * Replaced by a new array on each change, never altered in place.
   */
  selectedTable: readonly Id[] = [];
  protected selectedWaiter: Id = '';
  protected assignedWaiterList: WaiterAssignmentRow[] = [];
  protected readonly canAssignWaiter = this.common.hasPrivilege(Privilege.assignWaiter);
  protected readonly canUnAssignWaiter = this.common.hasPrivilege(Privilege.unassignWaiter);

  /**
   * Takes the tables of each waiter row from the floor's total: 4 occupied and 6 vacant with rows
   * of 3 and 2 leave 5. Number() is needed because a count may arrive as text.
   */
  protected get unassignedTable(): number {
    const { totalOccupied, totalVacant } = this.floor.screenSummary;
    return this.assignedWaiterList.reduce(
      (left, row) => left - Number(row.assigncnt),
      totalOccupied + totalVacant,
    );
  }

  ngOnInit(): void {
    void this.loadWaiters();
  }

  /**
   * A table with running orders cannot be ticked; the tap only gives a warning.
   */
  selectTable({ tableunkid, runningOrdersCount }: TableTile): void {
    if (runningOrdersCount) return this.warn('front_common.lbl_orderrunning');
    const others = this.selectedTable.filter((id) => id !== tableunkid);
    // A shorter list means the table was ticked, so the tap unticks it. With 1 and 2 ticked,
    // tapping 2 leaves 1, and tapping 3 gives 1, 2, 3.
    this.selectedTable = others.length < this.selectedTable.length ? others : [...others, tableunkid];
  }

  protected async assignWaiter(takesOff = false): Promise<void> {
    if (!this.selectedTable.length) return this.warn('dinein.lbl_selectminonetable');
    // Taking a waiter off needs no chosen waiter, as an empty id is sent in that case.
    if (!takesOff && !this.selectedWaiter) return this.warn('dinein.lbl29');
    if (!this.internetService.isInternetConnected())
      return this.failures.tell('No Internet', 'You are not connected to Internet.');
    const assign = () =>
      this.dineInService.assignWaiter(this.selectedTable, takesOff ? '' : this.selectedWaiter);
    // Leaving here keeps the ticks and the chosen waiter, so the user can try again without
    // picking anew.
    if (!(await this.failures.attempt(assign, { fallback: text('dinein.lbl_waiter_not_assigned') }))) return;
    this.selectedTable = [];
    this.selectedWaiter = '';
    // The two loads do not depend on each other and run side by side.
    await Promise.all([this.loadWaiters(), this.floor.loadRunningOrders()]);
  }

  private async loadWaiters(): Promise<void> {
    // Without a result the list becomes empty, so unassignedTable still has an array to sum.
    this.assignedWaiterList =
      (await this.failures.attempt(() => this.dineInService.getAssignedWaiterList())) ?? [];
  }

  private warn(reason: TextKey): void {
    this.failures.tell(text('front_common.lbl_warning'), text(reason));
  }
}
