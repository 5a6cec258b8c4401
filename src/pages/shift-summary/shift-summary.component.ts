/*
 * Shows the figures of a closed shift and prints them with or without details. The record comes
 * from the opener, and print() keeps its print count up to date.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type { ShiftSummaryRecord } from '../../services/shifts/shift-records.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { ShiftFiguresComponent } from '../shared/shifts/shift-figures.component.ts';

/** A shift that has just been closed. It always ends with "true", so that what follows it always runs. */
@Component({
  selector: 'shift-summary',
  imports: [
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    IconDirective,
    IonButton,
    ShiftFiguresComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './shift-summary.component.html',
  styles: 'footer { flex-wrap: wrap; }',
})
export class ShiftSummaryComponent extends Dialog<'true'> {
  /**
   * The inner data is the closed shift itself, beside the flag that comes with it.
   */
  data!: { isLogoutFlag: boolean; data: ShiftSummaryRecord };

  protected readonly shiftService = inject(ShiftManagementService);

  protected async print(withDetail: boolean): Promise<void> {
    const shift = this.data.data;
    // The count goes up only after a print that reports success. Number() matters if it arrives as
    // text: '1' + 1 would give '11' instead of 2. The opener's own record is changed, not a copy.
    if (await this.shiftService.callPrint(shift.shiftunkid, withDetail, true))
      shift.printcount = Number(shift.printcount) + 1;
  }
}
