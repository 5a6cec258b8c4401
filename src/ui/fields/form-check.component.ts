import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';

/** A tick box with its label; without one, as in a table's row, give it a `name`. */
@Component({
  selector: 'form-check',
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <button
      type="button"
      role="checkbox"
      [attr.aria-checked]="!checked && partly ? 'mixed' : !!checked"
      [attr.aria-label]="name"
      [disabled]="disabled"
      (click)="checkedChange.emit(!checked)"
    >
      <span class="tick" [class.on]="checked" [class.partly]="!checked && partly"></span>
      {{ label }}
    </button>
  `,
})
export class FormCheckComponent {
  @Input() label = '';
  /** For screen readers only. */
  @Input() name?: string;
  @Input() checked: boolean | undefined = false;
  /** Of a box for all rows: some of them are ticked. */
  @Input() partly = false;
  @Input() disabled = false;
  readonly checkedChange = output<boolean>();
}
