import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { CDPSession } from '@vitest/browser-playwright';
import { cdp } from 'vitest/browser';
import { InputRestrictionDirective } from './directives/input-restriction.directive.ts';
import { TypedDigits } from './typed-digits.service.ts';

@Component({
  selector: 'app-fields',
  imports: [InputRestrictionDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <form (input)="hear($event.target)" (keydown.enter)="heard.push('Enter')">
      <input name="code" type="tel" maxlength="5" />
      <input name="amount" inputmode="decimal" appInputRestriction="float" />
      <input name="search" type="search" />
      <input name="remark" />
    </form>
  `,
})
class Fields {
  heard: string[] = [];

  hear(field: EventTarget | null): void {
    this.heard.push((field as HTMLInputElement).value);
  }
}

it.each([
  ['code', '１０００１', '10001'],
  ['amount', '４７．５', '47.5'],
  ['amount', '٤٧ kg', '47'],
  ['search', '４７', '47'],
  ['search', '４番', '４番'],
  ['remark', '４', '４'],
])('what an input method writes into the %s, "%s", is read as "%s"', async (name, typed, read) => {
  TestBed.inject(TypedDigits);
  const fixture = TestBed.createComponent(Fields);
  fixture.detectChanges();
  const field = (fixture.nativeElement as HTMLElement).querySelector<HTMLInputElement>(`[name=${name}]`)!;
  const { heard } = fixture.componentInstance;
  const browser: CDPSession = cdp();
  field.focus();
  for (const length of [1, typed.length]) {
    const text = typed.slice(0, length);
    await browser.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
  }
  if (read !== typed) expect(heard).toEqual([]);
  await browser.send('Input.insertText', { text: typed });
  expect([field.value, heard.at(-1)]).toEqual([read, read]);
});
