import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { IconDirective } from '../icon.directive.ts';
import { Field } from './field.ts';

/** Shows a choice; the screen opens its own picker for it. */
@Component({
  selector: 'form-pick',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './pick-field.html',
})
export class FormPickComponent extends Field {
  /** The choice in words. */
  @Input() value?: string | null;
  @Input() icon = 'chevron-down-outline';
  readonly open = output<Event>();

  protected get shown(): string {
    return this.value ?? '';
  }

  protected choose(tap: Event): void {
    this.open.emit(tap);
  }
}
