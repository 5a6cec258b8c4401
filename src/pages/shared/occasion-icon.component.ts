/*
 * Draws the small picture of a table notification from its icon class. The name is looked up in a
 * table of icons first; a birthday cake is drawn as inline SVG, and any other name leaves the
 * element empty.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { IconDirective } from '../../ui/icon.directive.ts';

/**
 * Keys must match the whole class text, `fa ` included. `Partial` makes an unknown name
 * `undefined` to the type checker, as it is at run time, which sends the template to its next
 * branch.
 */
const ICONS: Partial<Record<string, string>> = {
  'fa fa-coffee': 'cafe-outline',
  'fa fa-table': 'grid-outline',
  'fa fa-beer': 'beer-outline',
  'fa fa-glass': 'wine-outline',
  'fa fa-money': 'cash-outline',
};

/** The pictogram of a table notification, by its `notification_icon`; nothing for one that we don't know. */
@Component({
  selector: 'occasion-icon',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { 'aria-hidden': 'true' },
  styles: ':host { display: flex; flex: none; }',
  template: `
    @if (icons[name ?? '']; as icon) {
      <app-icon [name]="icon" />
    } @else if (name === 'fa fa-birthday-cake') {
      <!-- The icon set has no cake. -->
      <svg
        width="22"
        height="22"
        viewBox="0 0 24 24"
        fill="none"
        stroke="currentColor"
        stroke-width="1.5"
        stroke-linecap="round"
      >
        <path
          d="M2 21h20M4 21v-8a2 2 0 0 1 2-2h12a2 2 0 0 1 2 2v8M4 15q2 2 4 0q2 2 4 0q2 2 4 0q2 2 4 0M12 11V7M12 4V3"
        />
      </svg>
    }
  `,
})
export class OccasionIconComponent {
  @Input() name?: string | null;

  /**
   * A template reaches only members of its class, so the constant is exposed here.
   */
  protected readonly icons = ICONS;
}
