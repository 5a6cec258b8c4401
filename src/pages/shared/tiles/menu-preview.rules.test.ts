import { expect, it } from 'vitest';
import { changedDisplay, displayConfigOf, type SavedMenuPreview } from './menu-preview.rules.ts';

const DEFAULTS = { column: 5, noOfLines: 0, activeItemCodeScane: false };

it.each([
  ['no device list', undefined, {}],
  ['one that is no JSON', '[{', {}],
  ['one that is no list', '{"displaySetting":{"column":2}}', {}],
  ['empty values', '[{"displaySetting":{"column":"","noOfLines":null,"activeItemCodeScane":"0"}}]', {}],
  [
    'the first setting among the devices, in texts',
    '[null,{"name":"Bar"},{"displaySetting":{"column":"4","noOfLines":"6","activeItemCodeScane":true}},{"displaySetting":{"column":2}}]',
    { column: 4, noOfLines: 6, activeItemCodeScane: true },
  ],
])('reads the display setting from %s', (_, deviceList, setting) => {
  expect(displayConfigOf(deviceList)).toEqual({ ...DEFAULTS, ...setting });
});

it.each([
  ['another layout alone', {}, undefined],
  ['columns', { columns: 6 }, { ...DEFAULTS, column: 6 }],
  ['text lines, doubled', { textLines: 4 }, { ...DEFAULTS, noOfLines: 8 }],
  ['the focus', { activeItemCodeScane: true }, { ...DEFAULTS, activeItemCodeScane: true }],
])('finds what is to be saved to the terminal: %s', (_, change, changed) => {
  const saved: SavedMenuPreview = {
    action: 'MenuPreview',
    data: 'withImage',
    columns: 5,
    textLines: 0,
    activeItemCodeScane: false,
  };
  expect(changedDisplay(DEFAULTS, { ...saved, ...change })).toEqual(changed);
});
