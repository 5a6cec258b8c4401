import { Directive } from '@angular/core';

/** A tap in here leaves the focus where it is, so Enter ends the dialog instead of repeating that tap. */
@Directive({ selector: '[appKeepFocus]', host: { '(mousedown)': '$event.preventDefault()' } })
export class KeepFocusDirective {}
