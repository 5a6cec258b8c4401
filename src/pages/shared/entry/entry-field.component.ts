import { ChangeDetectionStrategy, Component, ElementRef, inject, Input, output } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { TextPipe } from '../../../core/texts/text.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';

/** A labelled field of the sign-in and password screens. */
@Component({
  selector: 'entry-field',
  imports: [IonInput, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-input
      fill="outline"
      label-placement="floating"
      autocomplete="off"
      autocapitalize="off"
      [attr.data-autofocus]="first ? '' : null"
      [label]="label"
      [type]="shown ? 'text' : type"
      [value]="value"
      [maxlength]="maxlength"
      [readonly]="readonly"
      [clearOnEdit]="false"
      [class.has-error]="touched && invalid"
      (ionInput)="valueChange.emit($event.detail.value ?? '')"
      (ionBlur)="touched = true"
    />
    @if (revealable) {
      <button
        [icon]="shown ? 'eye-outline' : 'eye-off-outline'"
        [tool]="'common.lbl_show_typed' | text"
        [attr.aria-pressed]="shown"
        (mousedown)="$event.preventDefault()"
        (click)="shown = !shown"
      ></button>
    }
  `,
})
export class EntryFieldComponent {
  @Input() label = '';
  @Input() type: 'text' | 'password' | 'tel' | 'email' = 'text';
  @Input() value = '';
  @Input() maxlength?: number;
  @Input() readonly = false;
  /** Shows only once the user has been in the field. */
  @Input() invalid = false;
  /** Adds the eye button to a password field. */
  @Input() revealable = false;
  @Input() shown = false;
  /** In a dialog, the field that has the focus at first. */
  @Input() first = false;
  readonly valueChange = output<string>();

  touched = false;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  focus(): void {
    // Ionic draws the inner field a frame after its page.
    requestAnimationFrame(() => this.element.querySelector('input')?.focus());
  }

  /** For a page that opens: it takes the focus from nobody, and brings up no screen keyboard. */
  offerFocus(): void {
    requestAnimationFrame(() => {
      const typing =
        document.activeElement instanceof HTMLInputElement && document.activeElement.offsetParent;
      if (!typing && matchMedia('(pointer: fine)').matches) this.element.querySelector('input')?.focus();
    });
  }
}
