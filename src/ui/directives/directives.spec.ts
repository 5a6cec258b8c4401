/*
 * Tests the directives for input, focus, clicks and lists on small host components in a real
 * browser. For the first three, show builds the form, whose heard array logs the events in their
 * order, and paste stands in for the clipboard. Tests that depend on the company's number signs
 * store them before they call show. The lists at the end have a host of their own and are checked
 * after each change of their entries.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { userEvent } from 'vitest/browser';
import type { CompanySettings } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { ClickDebounceDirective } from './click-debounce.directive.ts';
import { ClickOutsideDirective } from './click-outside.directive.ts';
import { InputRestrictionDirective } from './input-restriction.directive.ts';
import { acceptsPaste, type InputMode } from './input-restriction.rules.ts';
import { SelectTextDirective } from './select-text.directive.ts';
import { SteadyDirective } from './steady.directive.ts';

/**
 * The form and the paragraph listen for clicks elsewhere, the paragraph as a date field.
 * Cancelling the submit event keeps the browser from leaving the test page.
 */
@Component({
  selector: 'app-form',
  imports: [InputRestrictionDirective, ClickOutsideDirective, ClickDebounceDirective, SelectTextDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <form (submit)="heard.push('submit'); $event.preventDefault()" (clickOutside)="heard.push('outside')">
      <input selectText [appInputRestriction]="mode" [decimals]="decimals" />
      <button no-double-click (click)="heard.push('press')"><span>Save</span></button>
    </form>
    <p isDatePicker="1" (clickOutside)="heard.push('close calendar')"></p>
  `,
})
class Form {
  mode: InputMode | '' = '';
  decimals = Infinity;
  heard: string[] = [];
}

/**
 * The inputs are set before the first change detection, so the directives start with them.
 */
function show(mode: InputMode | '' = '', decimals = Infinity) {
  const fixture = TestBed.createComponent(Form);
  Object.assign(fixture.componentInstance, { mode, decimals });
  fixture.detectChanges();
  const root = fixture.nativeElement as HTMLElement;
  return { root, heard: fixture.componentInstance.heard, field: root.querySelector('input')! };
}

describe('a restricted field', () => {
  // Keys in braces are pressed, not typed. In 13{ArrowLeft}2 the 2 lands before the 3. After
  // Control+A a new point is fine, because it replaces the old one. Of twenty ones the field keeps
  // 19, so Backspace and a 2 leave 18 ones and the 2.
  it.each<[InputMode, string, string]>([
    ['integer', '1a.-2', '12'],
    ['integer', '0070', '70'],
    ['integer', '13{ArrowLeft}2', '123'],
    ['float', '12.5.x1', '12.51'],
    ['float', '1.5{Control>}a{/Control}.7', '.7'],
    ['float', `${'1'.repeat(20)}{Backspace}2`, `${'1'.repeat(18)}2`],
    ['float', '٤٧٫٥', '47.5'],
    ['integer', '４７', '47'],
    ['percentage', '1001', '100'],
    ['percentage', '12.345', '12.34'],
    ['noSpecialChars', '#a #1?é', '#a 1?é'],
    ['noSpace', 'a b', 'ab'],
  ])('in mode %s makes of %s: %s', async (mode, keys, expected) => {
    const { field } = show(mode);
    await userEvent.type(field, keys);
    expect(field.value).toBe(expected);
  });

  // With 3 decimals the 5 is refused, which leaves 1.234. Four steps left from its end put the
  // caret behind the 1, so the 7 makes 17.234: the limit holds for decimals, not for digits before
  // the point. With 0 decimals the point itself still stays.
  it.each([
    [3, '1.2345{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}7', '17.234'],
    [0, '12.5', '12.'],
  ])('takes %d decimals of %s: %s', async (decimals, keys, expected) => {
    const { field } = show('float', decimals);
    await userEvent.type(field, keys);
    expect(field.value).toBe(expected);
  });

  // A comma that isn't a decimal sign is dropped, which makes 15050. Where it is one, by the
  // company's symbol or the device's language, the first becomes a point and the second is
  // dropped.
  it.each([
    ['.', 'en-GB', '15050'],
    [',', 'en-GB', '150.50'],
    ['.', 'de-DE', '150.50'],
  ])(
    'with the decimal symbol "%s" on a device in %s makes of 150,5,0: %s',
    async (symbol, language, expected) => {
      new StorageService().add('companySetting', { decimalSymbol: symbol } as CompanySettings);
      vi.spyOn(navigator, 'language', 'get').mockReturnValue(language);
      const { field } = show('float');
      await userEvent.type(field, '150,5,0');
      expect(field.value).toBe(expected);
      vi.restoreAllMocks();
    },
  );

  /** Typed, and pasted into an empty field. */
  it.each([
    [2, '1.250,50', '1250.50'],
    [2, '1.500', '1500'],
    [2, '1.250.000,5', '1250000.5'],
    [2, '12.5', '12.5'],
    [2, '12,50', '12.50'],
    [0, '1.500', '1500'],
    [3, '1.500', '1.500'],
    [3, '1.500,250', '1500.250'],
    [Infinity, '1.500', '1.500'],
    [Infinity, '1.500,5', '1500.5'],
  ])('where points group thousands, with %d decimals, reads %s as %s', async (decimals, text, expected) => {
    // Whether a point groups depends on what follows. In 1.500 three digits are too many for 2
    // decimals, so it reads 1500, but with 3 decimals it stays 1.500. A later comma settles it:
    // 1.500,250 is 1500.250.
    const signs = { decimalSymbol: ',', digitGroupingSymbol: '.' };
    new StorageService().add('companySetting', signs as CompanySettings);
    const { field } = show('float', decimals);
    await userEvent.type(field, text);
    const typed = field.value;
    field.value = '';
    paste(field, text);
    expect([typed, field.value]).toEqual([expected, expected]);
  });

  // Both texts end up with three digits behind a point, which looks like grouping. The 12.50 was
  // set by code, so a further 0 is refused instead of making 12500. In 12,345 the point comes from
  // a typed comma, so the 5 is dropped.
  it('takes no point that a field held before, nor a decimal comma, for one that groups', async () => {
    const signs = { decimalSymbol: ',', digitGroupingSymbol: '.' };
    new StorageService().add('companySetting', signs as CompanySettings);
    const { field } = show('float', 2);
    field.value = '12.50';
    await userEvent.type(field, '{End}0');
    expect(field.value).toBe('12.50');
    await userEvent.clear(field);
    await userEvent.type(field, '12,345');
    expect(field.value).toBe('12.34');
  });

  // A paste is judged as a whole: 12a is refused, where typing would keep the 12. The rules also
  // differ from typing, since noSpace lets a pasted space through.
  it.each([
    ['float', '12.50', true],
    ['float', '12', true],
    ['float', '-5.5', false],
    ['float', '1,5', false],
    ['integer', '12a', false],
    ['noSpecialChars', 'word 1', false],
    ['noSpace', 'a b', true],
  ])('in mode %s takes a pasted %s: %s', (mode, text, taken) => {
    expect(acceptsPaste(mode, text)).toBe(taken);
  });

  // Surrounding white space goes and full-width digits become plain ones. Pasting .2 behind 1.5
  // would make a second point, so the field stays as it was.
  it.each([
    ['', ' 7.25\n', '7.25'],
    ['', '１５０', '150'],
    ['1.5', '.2', '1.5'],
    ['1.5', '2', '1.52'],
  ])('that holds "%s" makes of it with a pasted "%s": %s', (value, pasted, expected) => {
    const { field } = show('float');
    field.focus();
    field.value = value;
    paste(field, pasted);
    expect(field.value).toBe(expected);
  });
});

// The click comes when the field already has the focus and must not lose the selection, or 350
// would land inside 43.14 instead of replacing it. End then drops the selection, so the 1 is added
// to 350.
it('selects the text of the field that gets the focus, and leaves the focus to a dialog that takes it back', async () => {
  const { root, field } = show();
  field.value = '43.14';
  field.focus();
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 5]);
  await userEvent.click(field);
  await userEvent.keyboard('350');
  await userEvent.click(field);
  await userEvent.keyboard('{End}1');
  expect(field.value).toBe('3501');

  const ofDialog = root.querySelector('button')!;
  ofDialog.focus();
  // Acts like a dialog that holds the focus. The focus event doesn't bubble, so the document hears
  // it only while capturing, which is before the field's own listeners run.
  const takeBack = ({ target }: FocusEvent) => target === field && ofDialog.focus();
  document.addEventListener('focus', takeBack, true);
  field.focus();
  document.removeEventListener('focus', takeBack, true);
  expect(document.activeElement).toBe(ofDialog);
});

/**
 * Pastes at the end of the field. The event must be cancelable: dispatchEvent returns false once a
 * listener has prevented it, and then the text isn't inserted here, so whatever the listener wrote
 * stays.
 */
function paste(field: HTMLInputElement, text: string): void {
  const end = field.value.length;
  field.setSelectionRange(end, end);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  const init = { clipboardData, bubbles: true, composed: true, cancelable: true };
  // The browser itself pastes only what a user does.
  if (field.dispatchEvent(new ClipboardEvent('paste', init))) field.setRangeText(text, end, end, 'end');
}

describe('clicks', () => {
  it('on a guarded button count once in 700 ms, and that one still submits', () => {
    const { root, heard } = show();
    // The press at 699 is swallowed and must not restart the pause: 700 is measured from 0 and
    // passes. The time is defined on the event itself, because timeStamp is read-only.
    for (const timeStamp of [0, 699, 700]) {
      const click = new MouseEvent('click', { bubbles: true, cancelable: true });
      root
        .querySelector('span')!
        .dispatchEvent(Object.defineProperty(click, 'timeStamp', { value: timeStamp }));
    }
    expect(heard).toEqual(['press', 'submit', 'press', 'submit']);
  });

  it('elsewhere are reported; to a date field only beside its open calendar', () => {
    const { root, heard, field } = show();
    field.click();
    root.click();
    // The click on the field was inside the form, and the date field is silent without a calendar.
    // Splice empties the log for the next part.
    expect(heard.splice(0)).toEqual(['outside']);

    // Put inside the form, so that clicks in the calendar or on the field don't count as outside
    // for the form as well.
    root.querySelector('form')!.insertAdjacentHTML('beforeend', '<date-calendar><b>4</b></date-calendar>');
    root.querySelector('b')!.click();
    expect(heard).toEqual([]);
    field.click();
    expect(heard).toEqual(['close calendar']);
  });
});

/**
 * Tracking by entry lets a row keep its element when it moves, so a change of place is a real
 * move.
 */
@Component({
  selector: 'app-list',
  imports: [SteadyDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ul [steady]="anchor">
      @for (entry of entries; track entry) {
        <li>{{ entry }}</li>
      }
    </ul>
  `,
})
class List {
  anchor: SteadyDirective['steady'] = '';
  entries: string[] = [];
}

/** Each list takes the place of the one before it. */
it.each([
  ['', ['', 'ab', 'abc', 'ac', 'xac', 'de'], ['ac', 'xac']],
  ['end', ['', 'ab', 'b', 'bx', 'xb'], ['bx', 'xb']],
] as const)(
  'a list that holds on to its start or "%s" takes no tap for a moment when others come to where one stood',
  async (anchor, lists, moved) => {
    const fixture = TestBed.createComponent(List);
    Object.assign(fixture.componentInstance, { anchor });
    const { style } = (fixture.nativeElement as HTMLElement).querySelector('ul')!;
    const paused: string[] = [];
    for (const entries of lists) {
      fixture.componentInstance.entries = [...entries];
      fixture.detectChanges();
      // Gives the directive a turn of the event loop to react before the style is read.
      await new Promise((resolve) => setTimeout(resolve));
      if (style.pointerEvents) paused.push(entries);
      // Waits until taps work again, so that one pause isn't counted for the next list.
      await expect.poll(() => style.pointerEvents).toBe('');
    }
    expect(paused).toEqual(moved);
  },
);
