import { TestBed } from '@angular/core/testing';
import { TouchHints } from './touch-hints.service.ts';

const hint = () => document.querySelector('.touch-hint')?.textContent;
let owner: HTMLButtonElement;
let taken: number;

beforeEach(() => {
  TestBed.inject(TouchHints);
  owner = Object.assign(document.createElement('button'), { title: 'Garlic bread' });
  owner.style.cssText = 'width: 60px; overflow: hidden; white-space: nowrap';
  taken = 0;
  owner.addEventListener('click', () => taken++);
  document.body.append(owner);
});
afterEach(() => owner.remove());

function touch(type: string, x = 5): void {
  const event = { bubbles: true, pointerType: 'touch', clientX: x, clientY: 5 };
  owner.dispatchEvent(new PointerEvent(type, event));
}

it.each([
  ['an icon says what it stands for, and is not pressed by that', '', 600, 5, 'Garlic bread', 0],
  ['a cut text is told in full, and a slow tap counts', 'Garlic bread', 600, 5, 'Garlic bread', 1],
  ['a text that can be read needs no hint', 'Garlic', 600, 5, undefined, 1],
  ['a quick tap is a tap', '', 0, 5, undefined, 1],
  ['a finger that moves on is scrolling', '', 600, 50, undefined, 1],
])('%s', async (_rule, text, ms, x, shown, taps) => {
  owner.textContent = text;
  touch('pointerdown');
  touch('pointermove', x);
  await new Promise((resolve) => setTimeout(resolve, ms));
  expect(hint()).toBe(shown);
  touch('pointerup', x);
  owner.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  expect(taken).toBe(taps);

  touch('pointerdown');
  expect(hint()).toBeUndefined();
  touch('pointerup');
  owner.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  expect(taken).toBe(taps + 1);
});
