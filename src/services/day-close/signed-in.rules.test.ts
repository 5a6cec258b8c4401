/*
 * Checks who counts as somebody else at an outlet, and that names are escaped in the cards' HTML.
 */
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

// Without a mark, the first entry with id 5 is taken for the asking browser. The till passes no
// user, so only its device id 9 or a mark takes entries out.
test.each([
  ['a browser', '5', undefined, false, ['My other tab', 'Wren', till.name]],
  ['the till', null, '9', false, ['Me', 'My other tab', 'Wren']],
  ['a till that was announced as a browser', null, '9', true, ['My other tab', 'Wren']],
])('the others, as %s sees them', (_, me, device, isSelf, names) => {
  const own = { ...tab('5', 'Me'), isSelf };
  const users = [...browserUsers([own, tab('5', 'My other tab'), tab('6', 'Wren')], me), till];
  expect(othersAmong(users, device).map(({ name }) => name)).toEqual(names);
});

test('a name on a card is text', () => {
  expect(userCards([till], '9', () => 'Just now')).toBe(
    '<p><b>&lt;img src=x&gt;</b><br>Browser - Just now <b>Current Device</b></p>',
  );
});
