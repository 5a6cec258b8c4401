import { Directive, Input } from '@angular/core';
import { acceptsCharacter, acceptsPaste, type InputMode } from './input-restriction.rules.ts';

/**
 * Lets only some characters into a text field, or into the one inside the element. Keys that type
 * nothing (arrows, Tab, shortcuts) always pass.
 */
@Directive({
  selector: '[appInputRestriction]',
  host: {
    '(keydown)': 'onKey($event)',
    '(beforeinput)': 'onInput($event)',
    '(paste)': 'onPaste($event)',
  },
})
export class InputRestrictionDirective {
  @Input() appInputRestriction: InputMode | '' = '';

  protected onKey(event: KeyboardEvent): void {
    if (event.key?.length === 1 && !event.ctrlKey && !event.metaKey) this.admit(event, event.key);
  }

  /** The keyboards of phones don't say which key went down. */
  protected onInput(event: InputEvent): void {
    if (event.inputType === 'insertText' && event.data?.length === 1) this.admit(event, event.data);
  }

  protected onPaste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    if (!acceptsPaste(this.appInputRestriction, text)) event.preventDefault();
  }

  private admit(event: Event, character: string): void {
    const field = event.composedPath()[0];
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
    const { value } = field;
    // Number fields have no selection to ask for.
    const before = value.slice(0, field.selectionStart ?? value.length);
    const after = value.slice(field.selectionEnd ?? value.length);
    if (!acceptsCharacter(this.appInputRestriction, character, before, after)) event.preventDefault();
    // The digit replaces a number that begins with zero.
    else if (this.appInputRestriction === 'integer' && value.startsWith('0')) field.select();
  }
}
