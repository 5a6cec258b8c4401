/*
 * Shows a dialog's heading and a close button that only emits `dismiss`; the dialog around it
 * decides what to close with, and `DialogHost` finds the button by `data-escape`.
 */
import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { ToolButtonComponent } from '../tool-button.component.ts';

/** A dialog's title with the close button, which Escape presses too. */
@Component({
  selector: 'header[dialogTitle]',
  imports: [ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <h2 class="grow">{{ dialogTitle }}</h2>
    <button data-escape icon="close-outline" tool="Close" (click)="dismiss.emit()"></button>
  `,
})
export class DialogHeaderComponent {
  @Input() dialogTitle = '';
  readonly dismiss = output();
}
