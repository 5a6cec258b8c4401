import type { ChoiceRow } from '../../core/choice-row.ts';
import type { KeypadParams } from '../../ui/keypad/keypad-params.ts';
import type { ProgressRow } from '../../ui/progress-bar/progress-bar.component.ts';
import type { TabRecord } from '../../ui/tabs/horizontal-tabs.component.ts';

export const rowsOf = (...names: string[]): ChoiceRow[] =>
  names.map((value, id) => ({ id: String(id), value }));

export const discounts = (): ChoiceRow[] => [
  { id: 1, value: 'Staff meal', desc: '30 % on food' },
  { id: 2, value: 'Early evening', desc: '15 % until 19:00' },
  { id: 3, value: 'Hotel guest', desc: '10 % on the whole order', checked: true, selected: true },
  { id: 4, value: 'Service recovery', desc: 'Up to 25.00, asks for a remark', disable: true },
  { id: 5, value: 'Birthday dessert for a guest of the house and for everybody else at the same table' },
];

export const manyRows = (): ChoiceRow[] =>
  Array.from({ length: 5000 }, (_, index) => ({
    id: index,
    value: `Stock item ${index + 1}`,
    desc: `Shelf ${(index % 40) + 1}`,
    checked: index === 3720,
  }));

export const floors: ChoiceRow[] = [
  {
    id: 1,
    value: 'Ground floor',
    list: [
      { id: 11, value: 'T1', list: [{ id: 1041, value: 'Order 1041', desc: 'Elena Marlow' }] },
      { id: 12, value: 'T2', list: rowsOf('Order 1038', 'Order 1042') },
    ],
  },
  { id: 2, value: 'Terrace', list: [{ id: 21, value: 'T21', list: rowsOf('Order 1039') }] },
  { id: 3, value: 'Roof', list: [] },
];

const weight = { min: 0.0001, max: 999, showDot: true, soldByWeight: true, actualPrice: 200, initVal: 1 };

export const keypads: Record<string, KeypadParams> = {
  Quantity: { action: 'qty', title: 'Quantity', min: 1, max: 999, initVal: 5 },
  'By weight': { action: 'qty', title: 'Quantity', ...weight },
  Price: {
    action: 'price',
    title: 'Enter Price',
    min: '5.0000',
    max: '80.0000',
    showDot: true,
    initVal: '5.0000',
  },
  Seat: { action: 'seat', title: 'Seat', min: 1, max: 99, initVal: '1' },
  Discount: { action: 'discount', title: 'Discount', min: 0, max: 30, showDot: true, initVal: 1 },
  Tip: { action: 'tip', title: 'Tip', min: 0, max: 999999, showDot: true, initVal: 0 },
  PIN: { action: 'pin', title: 'PIN', min: 0, max: 9999, initVal: '', inputType: 'password' },
};

export const menuGroups = (): TabRecord[] =>
  'Starters,Mains,Grill,Sides,Desserts,Coffee and tea,Soft drinks,Beer,Wine,Cocktails,Spirits,Shop'
    .split(',')
    .map((value, id) => ({ id, value, clicked: Number(value === 'Cocktails') }));

export const splitParts = (): TabRecord[] => [
  { id: 1, value: 'Bill 1', clicked: 1, badgeContent: 4 },
  { id: 2, value: 'Bill 2', clicked: 0, badgeContent: 2, disabled: 1 },
  { id: 3, value: 'Bill 3', clicked: 0, badgeContent: 0 },
];

export const shares: ProgressRow[] = [
  { for: 'order-type', title: 'Dine in', subtitle: 42, count: 2480.5, progress: 64, img: '' },
  {
    for: 'top-item',
    title: 'Ribeye 300 g',
    subtitle: 18,
    count: 612,
    progress: 30,
    img: '',
    color: 'var(--d1)',
  },
  { for: 'outlet', title: 'Garden Bar', subtitle: 0, count: 96, progress: 6, img: 'logo.svg' },
];

export const callers = ['Amelia Hart', 'Noor Aziz', 'Pieter de Wit'].map((fname, index) => ({
  contractunkid: String(index + 1),
  fname,
  mobile: `202555010${index}`,
  phone: '',
  email: '',
  address: `${index + 8} Lighthouse Road`,
  birthdate: `199${index}-03-04`,
  formatted_birthdate: `04/03/199${index}`,
}));
