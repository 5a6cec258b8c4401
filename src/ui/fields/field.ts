import { Directive, Input } from '@angular/core';

let lastId = 0;

/** What all fields of a form have. */
@Directive({ host: { class: 'field', '[class.mandatory]': 'mandatory' } })
export abstract class Field {
  @Input() label = '';
  @Input() placeholder = '';
  @Input() disabled = false;
  @Input() mandatory = false;
  /** What is wrong with the value: it marks the field and stands under it. */
  @Input() problem = '';

  protected readonly problemId = `field-problem-${++lastId}`;
}
