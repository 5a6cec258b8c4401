import { terminalForTests } from '../core/test-terminal.ts';
import type { Fields } from '../core/values.ts';

const terminal = terminalForTests('--history', '0');
const [SKIPPED, NOT_INTERESTED] = [1, 3];

const dataOf = async <Data>(path: string) => (await terminal.call<{ data: Data }>(path)).data;

it('brings a skipped announcement again, and a refused one only to other users', async () => {
  const announced = async () => (await dataOf<Fields>('frontservice/getAnnouncementFromSaas'))['tranunkid'];
  await terminal.login('waiter');
  const tranunkid = await announced();
  expect(tranunkid).toBeDefined();

  await terminal.call('frontservice/updateAnnouncementSaas', { tranunkid, description: SKIPPED });
  expect(await announced()).toBe(tranunkid);
  await terminal.call('frontservice/updateAnnouncementSaas', { tranunkid, description: NOT_INTERESTED });
  expect(await announced()).toBeUndefined();
  await terminal.login('manager');
  expect(await announced()).toBe(tranunkid);
});

it("deletes a user's notices of one kind, for that user", async () => {
  const kinds = async () =>
    (await dataOf<Fields[]>('usernotification/get')).map((row) => row['notification_type']);
  const content = { notification_type: 2 };
  await terminal.demo('table/notice', { add: { kind: 'user', content, dismissedBy: [] } });
  await terminal.login('waiter');
  await terminal.call('usernotification/delete', { notification_type: 1 });
  expect(await kinds()).toEqual([2]);
  await terminal.login('manager');
  expect(await kinds()).toEqual([1, 2]);
});

it.each([
  ['1.9.0', true],
  ['v1.10.0', false],
  ['2.0.0', false],
])('forces version 1.10.0 on an installed %s: %s', async (appversion, due) => {
  await terminal.demo('table/company', { set: { update: { version: '1.10.0', force: true } } });
  const notice = await terminal.post('servicecontroller/checkupdate', { appversion });
  expect(notice).toMatchObject({ available: due, force: due });
});
