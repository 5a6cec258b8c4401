import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { text, TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../icon.directive.ts';

/** In the place of what couldn't be read: nothing there would say that there is nothing. */
@Component({
  selector: 'not-loaded',
  imports: [IconDirective, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'note', '[attr.role]': "isLoading ? null : 'alert'" },
  template: `
    @if (!isLoading) {
      <app-icon class="stop" name="warning-outline" aria-hidden="true" />
      <p>{{ reason || unknown }}</p>
      <ion-button fill="outline" (click)="retry.emit()">{{ 'order.lbl_menu_retry' | text }}</ion-button>
    }
  `,
})
export class NotLoadedComponent {
  /** It is still on its way, so the place stays blank. */
  @Input() isLoading = false;
  @Input() reason = '';
  readonly retry = output();
  protected readonly unknown = text('front_common.lbl_not_loaded');
}
