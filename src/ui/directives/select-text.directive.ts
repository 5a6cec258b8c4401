import { Directive, Input } from '@angular/core';

/**
 * Selects the text of a field that gets the focus, so that what is typed replaces it; on an element around several
 * fields, for each of them. It listens to `focusin`, which isn't sent when a dialog on top has taken the focus back:
 * at `focus`, selecting would take it again, without end.
 */
@Directive({
  selector: '[selectText]',
  host: {
    '(focusin)': 'select($event.target)',
    '(click)': 'selectAgain($event.target)',
    '(input)': 'untouched = undefined',
  },
})
export class SelectTextDirective {
  @Input() selectText: boolean | '' = '';

  /** Has had the focus since before it was tapped, as the first field of a dialog has. */
  protected untouched?: HTMLInputElement;

  protected select(field: EventTarget | null): void {
    if (this.selectText === false || !(field instanceof HTMLInputElement)) return;
    field.select();
    this.untouched = field;
  }

  /**
   * The tap puts the cursor into the text, after this event, and a typed 350 would make 3501 of a 1. On a slow device
   * the first figures may be there by then.
   */
  protected selectAgain(field: EventTarget | null): void {
    setTimeout(() => {
      if (field === this.untouched && this.untouched?.matches(':focus')) this.untouched.select();
      this.untouched = undefined;
    });
  }
}
