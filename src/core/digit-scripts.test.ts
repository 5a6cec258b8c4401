import { asNumberText } from './digit-scripts.ts';

const WRITTEN_WITH_DIGITS = /^[^\u{10000}-\u{10ffff}一]+$/u;

it('reads the digits of every script that has its own, and leaves other text', () => {
  const scripts = Intl.supportedValuesOf('numberingSystem').map((numberingSystem) =>
    new Intl.NumberFormat('en', { numberingSystem, useGrouping: false }).format(1234567890),
  );
  const read = scripts.filter((text) => WRITTEN_WITH_DIGITS.test(text)).map(asNumberText);
  expect(read.length).toBeGreaterThan(30);
  expect(new Set(read)).toEqual(new Set(['1234567890']));
  expect(['１５０．５', '٤٧٫٢٥', '1.5', 'Tisch 四'].map(asNumberText)).toEqual([
    '150.5',
    '47.25',
    '1.5',
    'Tisch 四',
  ]);
});
