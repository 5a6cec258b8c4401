import { Directive, ElementRef, inject } from '@angular/core';
import { InputRestrictionDirective } from '../../../ui/directives/input-restriction.directive.ts';

/** An amount or a quantity to type in on a count sheet. */
@Directive({
  selector: 'input[countCell]',
  hostDirectives: [InputRestrictionDirective],
  host: {
    class: 'cell',
    'data-autofocus': 'desk',
    inputmode: 'decimal',
    autocomplete: 'off',
    maxlength: '19',
    placeholder: '0.0000',
    '(focus)': 'cell.select()',
  },
})
export class CountCellDirective {
  protected readonly cell = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;

  constructor() {
    inject(InputRestrictionDirective).appInputRestriction = 'float';
  }
}
