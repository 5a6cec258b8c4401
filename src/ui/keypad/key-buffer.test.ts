import { expect, it } from 'vitest';
import { KeyBuffer } from './key-buffer.ts';

/** A number is a pause in ms; without one the keys come 10 ms apart. A key with "*" is being held down. */
function codesOf(keys: (string | number)[]): string[] {
  const buffer = new KeyBuffer();
  let timeStamp = 0;
  return keys.flatMap((key) => {
    timeStamp += typeof key === 'number' ? key - 10 : 10;
    if (typeof key === 'number') return [];
    return buffer.take({ key: key.replace('*', ''), timeStamp, repeat: key.endsWith('*') }) ?? [];
  });
}

it.each([
  ['a reader', ['4', '0', '1', 'Enter'], ['401']],
  ['keys that type nothing', ['Shift', 'A', 'CapsLock', '1', 'Enter'], ['A1']],
  ['two codes without a pause', ['1', 'Enter', '2', 'Enter'], ['1', '2']],
  ['a reader that ends with two Enters', ['1', 'Enter', 'Enter'], ['1']],
  ['a slow reader', ['1', 99, '2', 99, 'Enter'], ['12']],
  ['a hand', ['1', 100, '2', 100, 'Enter'], []],
  ['a reader after a hand', ['x', 400, '1', '2', 'Enter'], ['12']],
  ['a key held down', ['1', '1*', '1*', 'Enter*'], []],
])('reads %s', (_, keys, codes) => {
  expect(codesOf(keys)).toEqual(codes);
});
