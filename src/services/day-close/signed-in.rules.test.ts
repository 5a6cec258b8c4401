import { expect, test } from 'vitest';
import { browserUsers, othersAmong, userCards } from './signed-in.rules.ts';

const tab = (id: string, socketname: string) => ({
  id,
  socketname,
  outletunkid: '1',
  login_from: 'Browser',
  logindatetime: '',
});
const till = { name: '<img src=x>', login_from: 'IONBROWSER', logindatetime: '', appdeviceunkid: '9' };

test.each([
  ['a browser', undefined, ['My other tab', 'Wren', till.name]],
  ['the till', '9', ['Me', 'My other tab', 'Wren']],
])('the others, as %s sees them', (_, device, names) => {
  const users = [...browserUsers([tab('5', 'Me'), tab('5', 'My other tab'), tab('6', 'Wren')], '5'), till];
  expect(othersAmong(users, device).map(({ name }) => name)).toEqual(names);
});

test('a name on a card is text', () => {
  expect(userCards([till], '9', () => 'Just now')).toBe(
    '<p><b>&lt;img src=x&gt;</b><br>Browser - Just now <b>Current Device</b></p>',
  );
});
