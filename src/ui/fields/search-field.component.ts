import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type ElementRef,
  inject,
  Input,
  output,
  ViewChild,
} from '@angular/core';
import { text, TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../icon.directive.ts';
import { ToolButtonComponent } from '../tool-button.component.ts';

const PAUSE_MS = 250;

/** The one search field. Keys pressed in it can be listened to on the element. */
@Component({
  selector: 'search-field',
  imports: [IconDirective, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './search-field.component.html',
})
export class SearchFieldComponent {
  @Input() value = '';
  @Input() placeholder = text('common.lbl_search', 'Search');
  /** For screen readers, where the placeholder is only a hint. */
  @Input() label?: string;
  /** Shows a spinner. */
  @Input() busy = false;
  /** When the dialog opens, where that brings up no screen keyboard. */
  @Input() takesFocus = false;
  /** Where its arrow keys steer a list: the ids of the list and of the row pointed at. */
  @Input() listId?: string;
  @Input() rowId?: string | null;
  /** At every key: for a search among rows at hand. */
  readonly valueChange = output<string>();
  /** After a pause in typing, and at once on Enter or when emptied: for a search at the back office. */
  readonly searched = output<string>();

  @ViewChild('field', { static: true }) input!: ElementRef<HTMLInputElement>;

  private pause?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.pause));
  }

  protected take(value: string): void {
    this.value = value;
    this.valueChange.emit(value);
    clearTimeout(this.pause);
    if (value) this.pause = setTimeout(() => this.search(), PAUSE_MS);
    else this.search();
  }

  protected clear(tap: Event): void {
    // The label would focus the field, and bring up the screen keyboard.
    tap.preventDefault();
    this.take((this.input.nativeElement.value = ''));
  }

  protected search(): void {
    clearTimeout(this.pause);
    this.searched.emit(this.value);
  }
}
