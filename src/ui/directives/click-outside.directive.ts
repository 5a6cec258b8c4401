import {
  DestroyRef,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  NgZone,
  Output,
} from '@angular/core';
import { type Flag, isOn } from '../../core/records/values.ts';

/** The calendar that a date field opens. */
const CALENDAR = 'date-calendar';

/** Tells its element that the user clicked elsewhere. */
@Directive({ selector: '[clickOutside]' })
export class ClickOutsideDirective {
  /** On: only while a calendar is open, and "elsewhere" is outside that calendar. */
  @Input() isDatePicker: Flag = '0';
  @Output() readonly clickOutside = new EventEmitter<void>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    const zone = inject(NgZone);
    const listener = (event: MouseEvent) => {
      // The path, because the click may already have taken its target out of the document.
      if (this.isOutside(event.composedPath())) zone.run(() => this.clickOutside.emit());
    };
    zone.runOutsideAngular(() => document.addEventListener('click', listener));
    inject(DestroyRef).onDestroy(() => document.removeEventListener('click', listener));
  }

  private isOutside(path: EventTarget[]): boolean {
    if (!isOn(this.isDatePicker)) return !path.includes(this.element);
    const calendar = document.querySelector(CALENDAR);
    const [target] = path;
    const ofPicker =
      target instanceof Element && target.matches('[isdatepicker], [class*=calendar], [class*=datepicker]');
    return calendar !== null && !path.includes(calendar) && !ofPicker;
  }
}
