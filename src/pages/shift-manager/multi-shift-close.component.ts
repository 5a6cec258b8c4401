/*
 * Collects the counted closing amount of several shifts in one dialog and hands the rows to
 * whoever opened it. The opener sets shiftdata, and calcVariance() writes each typed amount and
 * its variance straight into those row objects. save() therefore has nothing to gather and passes
 * on the same array, which the opener may also shorten between two tries.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type { MultiShiftClosingRow } from '../../services/shifts/shift-records.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { CountCellDirective } from '../shared/shifts/count-cell.directive.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';
import { VarianceComponent } from '../shared/shifts/variance.component.ts';
import { calcVariance } from './shift-manager.rules.ts';

/** One counted amount for each of several shifts. No question follows, so only the button ends them, never Enter. */
@Component({
  selector: 'multi-shift-close',
  imports: [
    CountCellDirective,
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    IonButton,
    TakesMoneyDirective,
    TextPipe,
    VarianceComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog typed-in' },
  templateUrl: './multi-shift-close.component.html',
  styleUrl: '../shared/shifts/count-sheet.css',
})
export class MultiShiftCloseComponent extends StoringDialog<MultiShiftClosingRow[]> {
  shiftdata: MultiShiftClosingRow[] = [];

  /**
   * Taken over once when the dialog is created; a later change of the service's value would not
   * show here.
   */
  protected readonly viewShiftBal = inject(ShiftManagementService).viewShiftBal;
  protected readonly digits = new Common().getCurDigitsAfterDecimal();
  /**
   * An Angular template reaches only members of its component, so the imported function needs this
   * field.
   */
  protected readonly calcVariance = calcVariance;

  protected save(): Promise<void> {
    return this.finish(() => this.shiftdata);
  }
}
