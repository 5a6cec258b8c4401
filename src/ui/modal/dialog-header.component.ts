import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { IconDirective } from '../icon.directive.ts';

/** A dialog's title with the close button, which Escape presses too. */
@Component({
  selector: 'header[dialogTitle]',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <h2 class="grow">{{ dialogTitle }}</h2>
    <button
      type="button"
      class="icon-btn"
      aria-label="Close"
      title="Close"
      data-escape
      (click)="dismiss.emit()"
    >
      <app-icon name="close-outline" aria-hidden="true" />
    </button>
  `,
})
export class DialogHeaderComponent {
  @Input() dialogTitle = '';
  readonly dismiss = output();
}
