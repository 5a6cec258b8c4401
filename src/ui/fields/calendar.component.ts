import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  type OnInit,
  ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { dateText } from '../../core/dates/date-forms.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { Dialog } from '../modal/dialog.ts';

/** Without a latest day Ionic's list of years would end with this one. */
const YEARS_AHEAD = 20;

/** The calendar under a date field. A tap or Enter on a day ends it; the arrows move among the days. */
@Component({
  selector: 'date-calendar',
  imports: [IonButton, IonDatetime, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  styleUrl: './calendar.component.css',
  template: `
    <ion-datetime presentation="date" [value]="day" [min]="min" [max]="max" (click)="take($event)" />
    @if (clearable && day) {
      <ion-button fill="clear" (click)="close({ day: '' })">{{ 'common.lbl_no_date' | text }}</ion-button>
    }
  `,
})
export class CalendarComponent extends Dialog<{ day: string }> implements OnInit {
  day?: string;
  min?: string;
  max = `${new Date().getFullYear() + YEARS_AHEAD}-12-31` as string | undefined;
  clearable = false;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    this.popover?.addEventListener('ionPopoverDidPresent', () => this.focusDay(), { once: true });
  }

  /** Not `ionChange`: that also comes from the wheels of months and years, when no day is chosen yet. */
  protected take(tap: Event): void {
    const button = tap.composedPath().find((target) => target instanceof HTMLButtonElement);
    const { year, month, day } = button?.dataset ?? {};
    if (day) this.close({ day: dateText(new Date(Number(year), Number(month) - 1, Number(day))) });
  }

  private focusDay(): void {
    const month = this.element
      .querySelector('ion-datetime')
      ?.shadowRoot?.querySelector('.calendar-month:nth-of-type(2)');
    const days = ['.calendar-day-active', '.calendar-day-today', '.calendar-day'].map((kind) =>
      month?.querySelector<HTMLElement>(`${kind}:enabled`),
    );
    days.find(Boolean)?.focus({ preventScroll: true });
  }
}
