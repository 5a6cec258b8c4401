/*
 * Collects a new password and its repetition, and emits the password once newPasswordProblem finds
 * nothing wrong with the pair. The two-way bindings keep the typed texts in this class, where save
 * reads them on submit. It sends nothing itself: what happens to the password is up to whoever
 * listens to chosen.
 */
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  output,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { hasPasswordLength, newPasswordProblem } from './credentials.rules.ts';
import { EntryFieldComponent } from './entry-field.component.ts';

/** Takes a new password twice, and hands it on when it keeps the rules. */
@Component({
  selector: 'new-password-form',
  imports: [EntryFieldComponent, IonButton],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <form novalidate (submit)="$event.preventDefault(); save()">
      @if (username !== undefined) {
        <entry-field label="Username" [value]="username" [readonly]="true" />
      }
      <entry-field
        #first
        label="New Password"
        type="password"
        [revealable]="true"
        [invalid]="!hasPasswordLength(newPassword)"
        [(value)]="newPassword"
      />
      <entry-field label="Confirm Password" type="password" [revealable]="true" [(value)]="confirmPassword" />
      <ion-button type="submit" expand="block">{{ action }}</ion-button>
      <ng-content />
    </form>
  `,
})
export class NewPasswordFormComponent implements AfterViewInit {
  /** The caption of the button. */
  @Input() action = '';
  /**
   * Undefined leaves the field out; an empty text would still show it.
   */
  @Input() username?: string;
  readonly chosen = output<string>();

  /**
   * A template reaches only members of its class, so the imported function needs a field here.
   */
  protected readonly hasPasswordLength = hasPasswordLength;
  protected newPassword = '';
  protected confirmPassword = '';

  private readonly zqAlert = inject(AlertService);
  private readonly first = viewChild.required<EntryFieldComponent>('first');

  /**
   * A required view child can't be read before the view exists; in the constructor it would throw.
   */
  ngAfterViewInit(): void {
    this.first().offerFocus();
  }

  /**
   * The fields mark only the length as invalid; that the two texts differ comes to light here, on
   * submit. The password goes out exactly as typed.
   */
  protected save(): void {
    const problem = newPasswordProblem(this.newPassword, this.confirmPassword);
    if (problem) this.zqAlert.showNotification(problem);
    else this.chosen.emit(this.newPassword);
  }
}
