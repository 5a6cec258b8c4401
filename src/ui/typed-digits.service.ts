import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { asNumberText } from '../core/digit-scripts.ts';

const NUMBER_FIELDS = ['[type=tel]', '[inputmode=tel]', '[inputmode=numeric]', '[inputmode=decimal]'].join();

/**
 * What is typed for a number reaches the application with the digits 0 to 9, whatever the keyboard's script. So does
 * a number that is searched for. A field belongs to them by the keyboard that it brings up.
 */
@Injectable({ providedIn: 'root' })
export class TypedDigits {
  constructor() {
    const life = new AbortController();
    const options = { capture: true, signal: life.signal };
    inject(DestroyRef).onDestroy(() => life.abort());
    inject(NgZone).runOutsideAngular(() => {
      for (const type of ['input', 'keydown', 'compositionend'] as const)
        addEventListener(type, (event) => this.read(event), options);
    });
  }

  private read(event: Event): void {
    const field = event.target;
    if (!(field instanceof HTMLInputElement) || !holdsNumber(field)) return;
    const { value, selectionStart, selectionEnd } = field;
    const text = asNumberText(value);
    if (text === value) return;
    // The text is the input method's until that is done with it, and so is the Enter that ends it.
    if ('isComposing' in event && event.isComposing) return event.stopImmediatePropagation();
    field.value = text;
    field.setSelectionRange(selectionStart, selectionEnd);
    if (event.type === 'compositionend') field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
}

const holdsNumber = (field: HTMLInputElement): boolean =>
  field.matches(NUMBER_FIELDS) || (field.type === 'search' && !/[^\p{Nd}\s]/u.test(field.value));
