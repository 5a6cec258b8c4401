/*
 * Shows a warning with a retry button once loading is over, and nothing inside its host element
 * while loading lasts. It loads nothing itself: a press only emits `retry`, and the parent has to
 * start the load and pass the new `isLoading` back in.
 */
import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../../ui/icon.directive.ts';

/** In the place of figures that are on their way, or have failed. */
@Component({
  selector: 'not-loaded',
  imports: [IconDirective, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'note' },
  template: `
    @if (!isLoading) {
      <app-icon class="stop" name="warning-outline" aria-hidden="true" />
      <p>{{ 'front_common.lbl_not_loaded' | text }}</p>
      <ion-button fill="outline" (click)="retry.emit()">{{ 'order.lbl_menu_retry' | text }}</ion-button>
    }
  `,
})
export class NotLoadedComponent {
  @Input({ required: true }) isLoading!: boolean;
  readonly retry = output();
}
