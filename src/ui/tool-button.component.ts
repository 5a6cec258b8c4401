import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { IconDirective } from './icon.directive.ts';

/** An icon with its hint: `<button icon="add-outline" tool="New order" (click)="create()"></button>` */
@Component({
  selector: 'button[tool]',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { type: 'button', class: 'icon-btn', '[title]': 'hint || tool', '[attr.aria-label]': 'tool' },
  template: `
    <app-icon [name]="icon" aria-hidden="true" />
    <ng-content />
  `,
})
export class ToolButtonComponent {
  /** Its name, which is also its hint. */
  @Input({ required: true }) tool = '';
  /** Another one, such as what has to be done first. */
  @Input() hint = '';
  @Input({ required: true }) icon = '';
}
