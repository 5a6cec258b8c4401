/*
 * Makes a plain input into a cell for decimal figures by putting two other directives and a fixed
 * set of attributes on it.
 */
import { Directive, inject } from '@angular/core';
import { InputRestrictionDirective } from '../../../ui/directives/input-restriction.directive.ts';
import { SelectTextDirective } from '../../../ui/directives/select-text.directive.ts';

/** An amount or a quantity to type in on a count sheet. */
@Directive({
  selector: 'input[countCell]',
  hostDirectives: [{ directive: InputRestrictionDirective, inputs: ['decimals'] }, SelectTextDirective],
  host: {
    class: 'cell',
    'data-autofocus': 'desk',
    inputmode: 'decimal',
    autocomplete: 'off',
    maxlength: '19',
    placeholder: '0',
  },
})
export class CountCellDirective {
  constructor() {
    // Angular creates host directives before their host, so the instance can be injected here.
    // Only `decimals` is passed on as an input, so a template can't choose the kind of restriction
    // through this directive, and it has to be set in code.
    inject(InputRestrictionDirective).appInputRestriction = 'float';
  }
}
