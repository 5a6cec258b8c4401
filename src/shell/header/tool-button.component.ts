import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { IconDirective } from '../../ui/icon.directive.ts';

/** A button of the header: an icon with its hint. */
@Component({
  selector: 'button[tool]',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: {
    type: 'button',
    class: 'icon-btn',
    '[title]': 'tool',
    '[attr.aria-label]': 'tool',
    '[attr.aria-pressed]': 'pressed',
    '[class.active]': 'pressed',
  },
  template: `
    <app-icon [name]="icon" aria-hidden="true" />
    <ng-content />
  `,
})
export class ToolButtonComponent {
  /** The hint, which is also its name. */
  @Input() tool = '';
  @Input() icon = '';
  /** Only for a button that is on or off. */
  @Input() pressed?: boolean;
}
