import { Directive, inject, Input } from '@angular/core';
import { asNumberText } from '../../core/digit-scripts.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Numeric } from '../../core/records/values.ts';
import {
  acceptsCharacter,
  acceptsPaste,
  commaIsPoint,
  fitsDecimals,
  isNumberMode,
  type InputMode,
  withoutGroups,
} from './input-restriction.rules.ts';

/**
 * Lets only some characters into a text field, or into the one inside the element. Keys that type
 * nothing (arrows, Tab, shortcuts) always pass. A number's text always has the digits 0 to 9, and a point where a decimal
 * comma is typed.
 */
@Directive({
  selector: '[appInputRestriction]',
  host: {
    '(keydown)': 'onKey($event)',
    '(beforeinput)': 'onInput($event)',
    '(paste)': 'onPaste($event)',
    '(compositionend)': 'onComposed($event)',
    '(focusin)': 'hasTypedPoint = false',
  },
})
export class InputRestrictionDirective {
  @Input() appInputRestriction: InputMode | '' = '';
  /** For an amount: its currency's decimals. */
  @Input() decimals: Numeric = Infinity;

  private readonly storage = inject(StorageService);
  /** Since the field got the focus, and as a point. It may turn out to group thousands; one that stood there doesn't. */
  protected hasTypedPoint = false;

  protected onKey(event: KeyboardEvent): void {
    if (event.key?.length === 1 && !event.ctrlKey && !event.metaKey) this.admit(event, event.key);
  }

  /** The keyboards of phones don't say which key went down. */
  protected onInput(event: InputEvent): void {
    if (event.inputType === 'insertText' && event.data?.length === 1) this.admit(event, event.data);
  }

  protected onPaste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const meant = this.meantBy(isNumberMode(this.appInputRestriction) ? text.trim() : text);
    const { before, after } = aroundSelection(fieldOf(event));
    const fits = fitsDecimals(before + meant + after, Number(this.decimals));
    if (!fits || !acceptsPaste(this.appInputRestriction, meant, before, after)) event.preventDefault();
    else if (meant !== text) insertInstead(event, meant);
  }

  /** What an input method has put together comes unasked: of a number, what can be typed in one stays. */
  protected onComposed(event: CompositionEvent): void {
    const field = fieldOf(event);
    const end = field?.selectionStart;
    if (!field || !end || !isNumberMode(this.appInputRestriction)) return;
    const start = end - event.data.length;
    const { before, after } = aroundSelection(field);
    const kept = [...event.data].reduce((text, character) => {
      const meant = this.meantBy(character);
      return this.accepts(meant, before.slice(0, start) + text, after) ? text + meant : text;
    }, '');
    if (kept === field.value.slice(start, end)) return;
    field.setSelectionRange(start, end);
    insertInstead(event, kept);
  }

  private admit(event: Event, character: string): void {
    const field = fieldOf(event);
    if (!field) return;
    const { before, after } = aroundSelection(field);
    const typed = before + asNumberText(character);
    const ungrouped = this.hasTypedPoint && !after ? this.ungroup(typed, Number(this.decimals)) : typed;
    if (ungrouped !== typed) {
      this.hasTypedPoint = ungrouped.endsWith('.');
      field.select();
      return insertInstead(event, this.meantBy(ungrouped));
    }
    const meant = this.meantBy(character);
    if (!this.accepts(meant, before, after)) return event.preventDefault();
    if (meant === '.') this.hasTypedPoint = typed.endsWith('.');
    if (meant !== character) insertInstead(event, meant);
    // The digit replaces a number that begins with zero.
    else if (this.appInputRestriction === 'integer' && field.value.startsWith('0')) field.select();
  }

  private accepts(character: string, before: string, after: string): boolean {
    return (
      fitsDecimals(before + character + after, Number(this.decimals)) &&
      acceptsCharacter(this.appInputRestriction, character, before, after)
    );
  }

  private meantBy(typed: string): string {
    if (!isNumberMode(this.appInputRestriction)) return typed;
    // A whole text was pasted, and is no longer being typed: one digit behind a point is no group.
    const text = this.ungroup(asNumberText(typed), Math.max(Number(this.decimals), 2));
    if (!text.includes(',')) return text;
    const symbol = this.storage.read('companySetting')?.decimalSymbol;
    return commaIsPoint(this.appInputRestriction, symbol, navigator.language) ? text.replace(',', '.') : text;
  }

  private ungroup(text: string, decimals: number): string {
    const isGrouped = this.storage.read('companySetting')?.digitGroupingSymbol === '.';
    return isGrouped && this.appInputRestriction === 'float' ? withoutGroups(text, decimals) : text;
  }
}

function fieldOf(event: Event): HTMLInputElement | HTMLTextAreaElement | undefined {
  const [field] = event.composedPath();
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement ? field : undefined;
}

/** Number fields have no selection to ask for: there it is the end. */
function aroundSelection(field?: HTMLInputElement | HTMLTextAreaElement): { before: string; after: string } {
  const { value = '', selectionStart = null, selectionEnd = null } = field ?? {};
  return {
    before: value.slice(0, selectionStart ?? value.length),
    after: value.slice(selectionEnd ?? value.length),
  };
}

/** A number field has no selection; it reads a decimal comma by itself. */
function insertInstead(event: Event, text: string): void {
  const field = fieldOf(event);
  if (!field || field.readOnly || field.selectionStart === null) return;
  event.preventDefault();
  field.setRangeText(text, field.selectionStart, field.selectionEnd ?? field.selectionStart, 'end');
  field.dispatchEvent(new InputEvent('input', { bubbles: true, composed: true }));
}
