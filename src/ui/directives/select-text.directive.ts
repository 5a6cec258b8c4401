import { Directive, Input } from '@angular/core';

/**
 * Selects the text of a field that gets the focus, so that what is typed replaces it. It listens to `focusin`, which
 * isn't sent when a dialog on top has taken the focus back: at `focus`, selecting would take it again, without end.
 */
@Directive({ selector: '[selectText]', host: { '(focusin)': 'select($event.target)' } })
export class SelectTextDirective {
  @Input() selectText: boolean | '' = '';

  protected select(field: EventTarget | null): void {
    if (this.selectText !== false && field instanceof HTMLInputElement) field.select();
  }
}
