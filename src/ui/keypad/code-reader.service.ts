import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { Layers } from '../modal/layers.ts';
import { KeyBuffer, MAX_GAP_MS, mayBeNumber } from './key-buffer.ts';

const NOTICE_MS = 6000;
/** So many keys are the shortest code that is printed on goods. A quick hand types shorter numbers into fields. */
const PRINTED_CODE = 8;
const FIELDS = 'input:not([type=checkbox]), textarea, [contenteditable]';
/** A guest's phone or card has another keyboard. */
const NUMBERS = '[inputmode=decimal], [inputmode=numeric]';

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
  /** Where the reader types, and what stood there before. */
  private field?: { element: HTMLInputElement; value: string };
  /** The names of what is to be scanned again, as far as they are known. */
  private missed = new Set<string>();
  /** When its notice ends. While a dialog is open, another may take its place, so it comes again. */
  private missedUntil = 0;
  private withdrawn?: AbortController;

  constructor() {
    const life = new AbortController();
    inject(DestroyRef).onDestroy(() => life.abort());
    const hear = (event: KeyboardEvent) => this.hear(event);
    this.zone.runOutsideAngular(() =>
      addEventListener('keydown', hear, { capture: true, signal: life.signal }),
    );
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
    if (event.key.length === 1) this.keysSoFar++;
    const code = this.keys.take(event);
    const element = event.target instanceof Element ? event.target.closest<HTMLInputElement>(FIELDS) : null;
    if (this.length === 1 || element !== this.field?.element)
      this.field = element ? { element, value: element.value } : undefined;
    // A blank would press the button that was tapped last, too.
    if (event.key === ' ' && this.length > 1 && !element) event.preventDefault();
    // Some readers end a code with two Enters.
    const isSecond = !code && event.key === 'Enter' && event.timeStamp - this.takenAt < MAX_GAP_MS;
    if (!isSecond && !(code && this.zone.run(() => this.isTaken(code, element)))) return;
    this.takenAt = event.timeStamp;
    event.preventDefault();
    event.stopPropagation();
    this.clearField();
  }

  private isTaken(code: string, field: Element | null): boolean {
    const isPrinted = code.length >= PRINTED_CODE;
    if (field && this.layers.top && !isPrinted) return false;
    for (const take of this.takers) {
      const isTaken = take(code, !!field);
      if (isTaken !== undefined) return isTaken;
    }
    const isCode = field ? isPrinted && field.matches(NUMBERS) : !mayBeNumber(code);
    return isCode && this.refuse();
  }

  private clearField(): void {
    if (!this.field || this.field.element.value === this.field.value) return;
    this.field.element.value = this.field.value;
    this.field.element.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
}
