import { ChangeDetectionStrategy, Component, inject, Input, output } from '@angular/core';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text } from '../../core/texts/text.ts';
import { IconDirective } from '../icon.directive.ts';
import { unlessDismissed } from '../modal/dialog.ts';
import { ModalService } from '../modal/modal.service.ts';
import { Field } from './field.ts';

const loadCalendar = async () => (await import('./calendar.component.ts')).CalendarComponent;

/** A day, shown in the company's format. All days here are texts like "2024-03-05"; the empty text is none. */
@Component({
  selector: 'date-field',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './pick-field.html',
})
export class DateFieldComponent extends Field {
  @Input() value: string | null | undefined = '';
  /** The earliest and the latest day on offer. */
  @Input() min?: string;
  @Input() max?: string;
  /** The calendar offers to take the day away. */
  @Input() clearable = false;
  /** A tap emits `refused` instead of opening the calendar, so that the screen can say why. */
  @Input() locked = false;
  @Input() override placeholder = text('common.lbl_choose_date');
  readonly valueChange = output<string>();
  readonly refused = output();

  protected readonly icon = 'calendar-outline';
  private readonly modalCtrl = inject(ModalService);

  protected get shown(): string {
    return DateTimeUtil.formatedDate(this.value);
  }

  protected async choose(tap: Event): Promise<void> {
    if (this.locked) return this.refused.emit();
    const [day, min, max] = [this.value, this.min, this.max].map((date) => date?.slice(0, 10) || undefined);
    const { clearable } = this;
    const chosen = await unlessDismissed(
      this.modalCtrl.createPopover(loadCalendar(), tap, { day, min, max, clearable }),
    );
    if (!chosen) return;
    this.value = chosen.day;
    this.valueChange.emit(chosen.day);
  }
}
