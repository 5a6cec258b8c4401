/*
 * Takes the count for one shift's end and turns it into the request that is stored. The rows live
 * in a DrawerCount made from the dialog's data when it opens. Amounts are entered there directly,
 * or come from a NoteCount that replaces the amounts on screen until it is applied or dropped.
 * Saving asks first, naming any variance the user may see, and only then builds the request.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Injector,
  type OnInit,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { CurrencyDecimalPipe, FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { toDecimals } from '../../order/engine/amounts.ts';
import { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type { ShiftClosingRow, ShiftEndRequest } from '../../services/shifts/shift-records.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { focusStart } from '../../ui/modal/dialog-focus.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { CountCellDirective } from '../shared/shifts/count-cell.directive.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';
import { VarianceComponent } from '../shared/shifts/variance.component.ts';
import { DrawerCount, NoteCount, notesOf, type ShiftToClose } from './drawer-count.ts';

/** The count at the end of one shift: typed for each currency, or made note by note. */
@Component({
  selector: 'close-shift',
  imports: [
    CountCellDirective,
    CurrencyDecimalPipe,
    FixedDecimalPipe,
    DialogHeaderComponent,
    IonButton,
    TextPipe,
    VarianceComponent,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog typed-in' },
  templateUrl: './close-shift.component.html',
  styleUrl: '../shared/shifts/count-sheet.css',
})
export class CloseShiftComponent extends StoringDialog<ShiftEndRequest> implements OnInit {
  /**
   * Must be set before ngOnInit, which builds the count from it. The count works on copies of the
   * rows, so typing leaves these as they were.
   */
  data!: ShiftToClose;

  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly viewShiftBal = inject(ShiftManagementService).viewShiftBal;
  protected count!: DrawerCount;
  /** While it is there, it is shown in place of the amounts. */
  protected notes?: NoteCount;

  ngOnInit(): void {
    const currencies = this.storage.read('APP_currency') ?? {};
    // With no stored currencies the empty object makes each row fall back on the base currency's
    // digits and on its own rates.
    this.count = new DrawerCount(this.data, new Common().getCurDigitsAfterDecimal(), currencies);
  }

  protected hasNotes(row: ShiftClosingRow): boolean {
    return notesOf(row).length > 0;
  }

  protected showDenomination(row: ShiftClosingRow): void {
    // A new count starts from the notes last applied to the row, so one that was left without
    // applying is not seen again.
    this.show(new NoteCount(row));
  }

  protected backHome(apply: boolean): void {
    if (apply && this.notes) this.count.apply(this.notes);
    this.show(undefined);
  }

  protected save(): Promise<void> {
    return this.finish(async () => {
      const question = {
        title: text('shiftmanagement.lbl_endshift'),
        message: this.variance() + text('shiftmanagement.lbl_confirmendshift'),
        primaryButton: text('common_report.lbl_end'),
      };
      // Without a yes there is no request, and undefined is handed to finish instead.
      if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return undefined;
      // The time is taken after the answer, so it is the moment of consent and not that of opening
      // the dialog.
      return this.count.request(dateTimeText(new Date()));
    });
  }

  /** For a user who may see it. */
  private variance(): string {
    // Variance is expected minus counted, so a positive one is money missing: 520 expected and 420
    // counted give 100.
    const { varianceBaseAmount: amount, digits } = this.count;
    if (!amount || !this.viewShiftBal) return '';
    const caption = text(amount > 0 ? 'shiftmanagement.lbl_missing' : 'shiftmanagement.lbl_too_much');
    // The caption already tells the direction, so the amount goes without its sign.
    return `${caption}: ${toDecimals(Math.abs(amount), digits)}. `;
  }

  /** What had the focus goes with its view. */
  private show(notes: NoteCount | undefined): void {
    this.notes = notes;
    // The new view isn't in the page until the next render, so the focus has to wait. The injector
    // is passed because this runs outside an injection context.
    afterNextRender(() => focusStart(this.element), { injector: this.injector });
  }
}
