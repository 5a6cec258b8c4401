import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { Layers } from '../modal/layers.ts';
import { KeyBuffer, MAX_GAP_MS, mayBeNumber } from './key-buffer.ts';

const NOTICE_MS = 6000;
/** So many keys are the shortest code that is printed on goods. A quick hand types shorter numbers into fields. */
const PRINTED_CODE = 8;
/** A reader needs less for a key, on average. No hand keeps that up for a whole amount. */
const READER_PACE_MS = 50;
const FIELDS = 'input:not([type=checkbox]), textarea, [contenteditable]';
/** A guest's phone or card has another keyboard. */
const NUMBERS = '[inputmode=decimal], [inputmode=numeric]';

/** What a reader may be typing into: since when, and what stood there before. */
interface Typing {
  element: HTMLInputElement;
  since: number;
  value: string;
  selection: [number | null, number | null];
}

const fieldOf = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLInputElement>(FIELDS) : null;

const typingIn = (element: HTMLInputElement, since: number): Typing => {
  const { value, selectionStart, selectionEnd } = element;
  return { element, since, value, selection: [selectionStart, selectionEnd] };
};

/**
 * True once the code is dealt with, and false where its keys do what a hand's would. Undefined leaves it to whoever has begun
 * to listen before.
 */
export type CodeTaker = (code: string, isInField: boolean) => boolean | undefined;

/**
 * What a barcode reader types, wherever the focus is: it presses no button and is no number. Somebody on the screen takes it,
 * or the user reads that it has to be scanned again.
 */
@Injectable({ providedIn: 'root' })
export class CodeReader {
  private readonly layers = inject(Layers);
  private readonly zqAlert = inject(AlertService);
  private readonly zone = inject(NgZone);
  private readonly keys = new KeyBuffer();
  private takers: CodeTaker[] = [];
  private keysSoFar = 0;
  private takenAt = -Infinity;
  private field?: Typing;
  /** The names of what is to be scanned again, as far as they are known. */
  private missed = new Set<string>();
  /** When its notice ends. While a dialog is open, another may take its place, so it comes again. */
  private missedUntil = 0;
  private withdrawn?: AbortController;

  constructor() {
    const life = new AbortController();
    inject(DestroyRef).onDestroy(() => life.abort());
    const options = { capture: true, signal: life.signal };
    this.zone.runOutsideAngular(() => {
      addEventListener('keydown', (event) => this.hear(event), options);
      addEventListener('keyup', (event) => this.holdBlank(event), options);
    });
    const remind = () => !this.layers.top && this.missedUntil === Infinity && this.tell();
    this.layers.removed.subscribe(() => this.missedUntil === Infinity && setTimeout(remind));
  }

  listen(taker: CodeTaker, life: DestroyRef): void {
    this.takers.unshift(taker);
    life.onDestroy(() => (this.takers = this.takers.filter((other) => other !== taker)));
  }

  /** How many keys have come at a reader's speed, the last one included. */
  get length(): number {
    return this.keys.length;
  }

  /** Whether another character follows the last one at a reader's speed. */
  async goesOn(): Promise<boolean> {
    const { keysSoFar } = this;
    // In two steps: a busy device deals with the keys that wait before the second one.
    for (const wait of [MAX_GAP_MS, 0]) await new Promise((resolve) => setTimeout(resolve, wait));
    return keysSoFar !== this.keysSoFar;
  }

  /** Only what an item is called is shown: an unknown code may be somebody's card. */
  refuse(...names: (string | undefined)[]): true {
    const known = names.filter((name) => name !== undefined);
    // Beside a name, nobody would look for what has none.
    if (performance.now() > this.missedUntil || (!known.length && !this.layers.top)) this.missed.clear();
    for (const name of known) this.missed.add(name);
    this.tell();
    return true;
  }

  /** It may have been scanned again. */
  added(name = ''): void {
    if (performance.now() > this.missedUntil || !this.missed.delete(name)) return;
    if (this.missed.size) return this.tell();
    this.missedUntil = 0;
    this.withdrawn?.abort();
  }

  private tell(): void {
    const names = [...this.missed].join(', ');
    const message = text('order.lbl_scan_again', 'Not added, scan it again');
    this.missedUntil = this.layers.top ? Infinity : performance.now() + NOTICE_MS;
    this.withdrawn = new AbortController();
    const { signal } = this.withdrawn;
    this.zqAlert.showNotification(names ? `${message}: ${names}` : message, NOTICE_MS, undefined, signal);
  }

  private hear(event: KeyboardEvent): void {
    // A browser that fills in a form sends key events without a key.
    if (!event.key) return this.keys.clear();
    // Shift comes before each capital.
    const isCharacter = event.key.length === 1;
    if (isCharacter) this.keysSoFar++;
    const code = this.keys.take(event);
    const element = fieldOf(event);
    // A hand goes on from a field to the next one, or to its button.
    if (event.key === 'Tab' && element) this.keys.clear();
    if ((isCharacter && this.length === 1) || element !== this.field?.element)
      this.field = element ? typingIn(element, event.timeStamp) : undefined;
    this.holdBlank(event);
    // Some readers end a code with two Enters.
    const isSecond = !code && event.key === 'Enter' && event.timeStamp - this.takenAt < MAX_GAP_MS;
    if (!isSecond && !(code && this.zone.run(() => this.isTaken(code, event.timeStamp)))) return;
    this.takenAt = event.timeStamp;
    event.preventDefault();
    event.stopPropagation();
    this.clearField();
  }

  /** It would press the button that was tapped last, too, both when its key goes down and when it goes up. */
  private holdBlank(event: KeyboardEvent): void {
    if (event.key === ' ' && this.length > 1 && !fieldOf(event)) event.preventDefault();
  }

  private isTaken(code: string, now: number): boolean {
    const { field } = this;
    const isPrinted = code.length >= PRINTED_CODE;
    if (field && this.layers.top && !isPrinted) return false;
    for (const take of this.takers) {
      const isTaken = take(code, !!field);
      if (isTaken !== undefined) return isTaken;
    }
    const isTyped = field && (now - field.since > code.length * READER_PACE_MS || !isPrinted);
    if (isTyped || mayBeNumber(code)) return false;
    return (!field || field.element.matches(NUMBERS)) && this.refuse();
  }

  private clearField(): void {
    if (!this.field || this.field.element.value === this.field.value) return;
    const { element, value, selection } = this.field;
    element.value = value;
    element.dispatchEvent(new InputEvent('input', { bubbles: true }));
    // What was selected is typed over, as before, also if somebody taps there first: `SelectTextDirective` sees to that.
    if (selection[0] !== null) element.setSelectionRange(...selection);
    if (value && selection[0] === 0 && selection[1] === value.length)
      element.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
  }
}
