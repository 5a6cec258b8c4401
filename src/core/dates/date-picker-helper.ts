import { FormControl } from '@angular/forms';
import { DateTimeUtil } from './date-time-util.ts';

export interface DatePicker {
  readonly opened: boolean;
  open(): void;
  close(): void;
}

/** The state behind a form's date field. */
export class DatePickerHelper {
  readonly dtpDate = new FormControl(new Date(), { nonNullable: true });
  /** The empty text: no limit. */
  maxDate: Date | '' = '';
  minDate: Date | '' = '';
  disabled = false;

  togglePicker(picker: DatePicker): void {
    if (picker.opened) picker.close();
    else if (!this.disabled) picker.open();
  }

  setDate(dateTime: string): void {
    this.dtpDate.setValue(DateTimeUtil.str2objDateTime(dateTime));
  }
}
