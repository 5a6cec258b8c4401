import { paths, type Call } from '../core/paths.ts';
import { notices, type Notice } from './tables.ts';

/** What the announcement dialog reports for "not interested"; a skipped announcement comes again. */
const NOT_INTERESTED = '3';

function unread(kind: Notice['kind'], { user }: Call): Notice[] {
  return notices.all({ kind }).filter((notice) => !notice.dismissedBy.includes(user.userunkid));
}

function dismiss(dismissed: Notice[], { user }: Call): void {
  for (const notice of dismissed)
    notices.save({ ...notice, dismissedBy: [...notice.dismissedBy, user.userunkid] });
}

function announcement(call: Call): object {
  const newest = unread('announcement', call).at(-1);
  return { data: newest ? { ...newest.content, tranunkid: newest.id } : { show_popup: '0' } };
}

function answerAnnouncement(call: Call): void {
  if (call.text('description') !== NOT_INTERESTED) return;
  dismiss(
    unread('announcement', call).filter((notice) => notice.id === call.text('tranunkid')),
    call,
  );
}

function deleteUserNotices(call: Call): void {
  const ofType = (notice: Notice) =>
    String(notice.content['notification_type']) === call.text('notification_type');
  dismiss(unread('user', call).filter(ofType), call);
}

const contents = (rows: Notice[]) => rows.map((notice) => notice.content);

paths({
  'frontservice/getAnnouncementFromSaas': { ok: 'Success', run: announcement },
  'frontservice/updateAnnouncementSaas': { ok: 'Success', run: answerAnnouncement },
  'frontservice/releasedata': {
    bare: true,
    run: () => JSON.stringify(contents(notices.all({ kind: 'release' }))),
  },
  'usernotification/get': {
    run: (c) => ({
      data: contents(unread('user', c)).map((row) => ({ outletunkid: c.login?.outlet, ...row })),
    }),
  },
  'usernotification/delete': { run: deleteUserNotices },
});
