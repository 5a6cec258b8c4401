/*
 * Shows a warning strip about users who are still signed in when the day is to be closed. The
 * strip only informs: whether closing is really barred is for the parent to enforce.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { TextPipe } from '../../../core/texts/text.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';

/** Says that others are still signed in, and whether the day may be closed all the same. */
@Component({
  selector: 'still-signed-in',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'warning' },
  template: `
    <app-icon name="warning-outline" aria-hidden="true" />
    <p>
      {{ 'front_common.lbl_still_continue_dayclose_msg' | text }}
      @if (!restricted) {
        <b>{{ 'front_common.lbl_still_continue_dayclose' | text }}</b>
      }
    </p>
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      align-items: center;
      gap: var(--s3);
      padding: var(--s3) var(--s4);
      border-radius: var(--round-m);
      background: var(--wait-soft);
    }

    app-icon {
      color: var(--wait);
    }

    b {
      display: block;
    }
  `,
})
export class StillSignedInComponent {
  /**
   * When true, the bold line about continuing is left out and only the first message remains. The
   * parent has to bind it, so the initial false is no default to rely on.
   */
  @Input({ required: true }) restricted = false;
}
