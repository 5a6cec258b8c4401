/*
 * Asks for one opening amount per currency and hands the rows to the store function of whoever
 * opened it. The opener sets the title and the currencies, ngOnInit() makes the editable rows from
 * them, and the fields write into those rows.
 */
import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TextPipe } from '../../core/texts/text.ts';
import type { OpeningAmount } from '../../services/shifts/shift.rules.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';

/** The opening amounts of a shift that a manager starts. */
@Component({
  selector: 'user-shift',
  imports: [DialogHeaderComponent, FormFieldComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog typed-in' },
  styles: ':host { --dialog-width: 400px; } .form { align-content: start; }',
  template: `
    <header [dialogTitle]="data.title" (dismiss)="close()"></header>
    <div class="form scroll">
      @for (row of rows; track row) {
        <form-field
          keyboard="decimal"
          [label]="row.sign"
          [maxlength]="19"
          [decimals]="row.digitsafterdecimal"
          [takesFocus]="$first"
          [(value)]="row.currencyamount"
          (keydown.enter)="$event.preventDefault(); save()"
        />
      }
    </div>
    <footer>
      <ion-button (click)="save()">{{ 'common.lbl1' | text }}</ion-button>
    </footer>
  `,
})
export class ShiftOpeningComponent extends StoringDialog<OpeningAmount[]> implements OnInit {
  /**
   * Has to be set before ngOnInit() runs, which reads the currencies from it.
   */
  data!: { title: string; currencylist: OpeningAmount[] };

  /** Copies: the stored currencies are shared. */
  protected rows: OpeningAmount[] = [];

  ngOnInit(): void {
    // Each amount starts at 0, even if the stored currency carries one. An empty list gives a
    // dialog without fields.
    this.rows = this.data.currencylist.map((row) => ({ ...row, currencyamount: 0 }));
  }

  /**
   * Reached by the button and by Enter in any field, so one amount may be confirmed while others
   * are still 0.
   */
  protected save(): Promise<void> {
    return this.finish(() => this.rows);
  }
}
