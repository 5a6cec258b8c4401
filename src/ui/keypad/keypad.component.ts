import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Input,
  type OnChanges,
  type OnInit,
  output,
  type SimpleChanges,
} from '@angular/core';
import { asNumberText } from '../../core/digit-scripts.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../icon.directive.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';
import { Layers } from '../modal/layers.ts';
import { CodeReader } from './code-reader.service.ts';
import { mayBeNumber } from './key-buffer.ts';
import type { KeypadNumber, KeypadParams, KeypadReport, KeypadResult } from './keypad-params.ts';
import { isSet, KeypadEntry } from './keypad.rules.ts';

const isIn = ({ target }: Event, selector: string) => target instanceof Element && !!target.closest(selector);

/** Edits and checks one number, as a modal or placed in a screen, by touch or by the hardware keyboard. */
@Component({
  selector: 'keypad',
  imports: [CurrencyDecimalPipe, DialogHeaderComponent, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.dialog]': 'isModal', '(document:keydown)': 'typeKey($event)' },
  templateUrl: './keypad.component.html',
})
export class KeypadComponent extends Dialog<KeypadResult> implements KeypadParams, OnInit, OnChanges {
  @Input() title = '';
  @Input() action = '';
  @Input() min: KeypadNumber;
  @Input() max: KeypadNumber;
  @Input() initVal: KeypadNumber;
  @Input() showDot = false;
  @Input() soldByWeight = false;
  @Input() actualPrice: KeypadNumber;
  @Input() inputType = '';
  @Input() isModal = false;
  readonly onEnter = output<KeypadReport>();

  protected entry = new KeypadEntry(this);

  private readonly codes = inject(CodeReader);
  private forgetCode?: () => void;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly layers = inject(Layers);

  constructor() {
    super();
    this.codes.listen((code, isInField) => this.heedCode(code, isInField), inject(DestroyRef));
  }

  ngOnInit(): void {
    this.entry = new KeypadEntry(this);
    this.forgetCode = this.entry.remember();
  }

  ngOnChanges(changes: SimpleChanges): void {
    if (changes['actualPrice'] && this.soldByWeight) this.entry.reprice();
  }

  protected get hint(): string {
    if (this.action === 'qty' && this.soldByWeight) return text('front_common.lbl_entr_qnty_bet');
    if (this.action === 'pin' || this.action === 'tip' || !isSet(this.min) || !isSet(this.max)) return '';
    const start =
      this.action === 'qty'
        ? text('front_common.lbl_entr_qnt_bet')
        : `${text('front_common.lbl_enter')} ${this.action} ${text('front_common.lbl_between')}`;
    const [min, max] = [Number(this.min), Number(this.max)];
    if (max === Infinity) return min ? `${start} ${min}` : '';
    return `${start} ${min} ${text('front_common.lbl_to')} ${max}`;
  }

  protected get shownText(): string {
    return this.inputType === 'password' ? '•'.repeat(this.entry.text.length) : this.entry.text;
  }

  protected addDigit(key: string): void {
    if (this.entry.press(key)) this.sendToParent();
  }

  protected backspace(): void {
    this.entry.backspace();
    this.sendToParent();
  }

  protected clearAll(): void {
    this.entry.clear();
    this.sendToParent();
  }

  protected save(): void {
    if (!this.entry.acceptable) return;
    const result = { action: this.action, value: this.entry.value };
    if (this.isModal) this.close(result);
    else this.onEnter.emit(result);
  }

  protected typeKey(event: KeyboardEvent): void {
    if (!this.hears(event)) return;
    const key = asNumberText(event.key);
    if (key.length === 1 && this.codes.length === 1) this.forgetCode = this.entry.remember();
    if (key === 'Enter' && isIn(event, 'button:not(.entry), ion-button')) return;
    if (/^\d$/.test(key)) this.addDigit(key);
    else if ((key === '.' || key === ',') && this.showDot) this.addDigit('.');
    else if (key === 'Backspace') this.backspace();
    else if (key === 'Delete' || key.toLowerCase() === 'c') this.clearAll();
    else if (key === 'Enter') this.save();
    else return;
    event.preventDefault();
  }

  /** Somebody scans the next item while a weight or a quantity is still asked for. A quick hand or a card types a PIN. */
  private heedCode(code: string, isInField: boolean): false | undefined {
    if (isInField || mayBeNumber(code) || !this.isInSight) return undefined;
    if (this.action === 'pin' && Number(code) <= Number(this.max)) return false;
    this.forgetCode?.();
    this.sendToParent();
    return undefined;
  }

  /** Keys are the keypad's while it is in sight, unless a field has the focus. */
  private hears(event: KeyboardEvent): boolean {
    if (!event.key || event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return false;
    return this.isInSight && !isIn(event, 'input, textarea');
  }

  private get isInSight(): boolean {
    return !this.layers.covers(this.element) && this.element.getClientRects().length > 0;
  }

  private sendToParent(): void {
    if (!this.isModal) this.onEnter.emit({ action: this.action, ...this.entry.report, next: false });
  }
}
