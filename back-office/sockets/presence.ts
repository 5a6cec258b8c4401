import type { Socket } from 'socket.io';
import { company } from '../company/tables.ts';
import { asFields, asText, type Fields } from '../core/values.ts';
import { socketIoServer } from './servers.ts';

/** Changes that one terminal tells the others of. */
const RELAYED = ['itemFreezeUnfreeze', 'itemMenustock', 'DineInRefreshList'] as const;

const io = socketIoServer('daycloseNotification');
/** What each connection said of itself when it signed in. */
const members = new Map<Socket, Fields>();

const roomOf = (companyId: unknown) => `company_${asText(companyId)}`;
const membersWith = (field: string, value: unknown) =>
  [...members].filter(([, member]) => asText(member[field]) === asText(value));

/** The users who are signed in at an outlet, one record a connection. */
const outletUsers = (outletunkid: unknown): Fields[] =>
  membersWith('outletunkid', outletunkid).map(([, member]) => member);

/** Tells every terminal of a change that none of them made. It goes out after the running request. */
export function notifyTerminals(event: (typeof RELAYED)[number], data: object): void {
  const room = roomOf(company().companycode);
  setImmediate(() => io.to(room).emit(event, data));
}

function join(socket: Socket, sent: unknown): void {
  leave(socket);
  const member = asFields(sent);
  const room = asText(member['room']);
  members.set(socket, member);
  void socket.join(room);
  socket.to(room).emit('userJoined', { id: member['id'] });
  io.to(room).emit('iamingroup', { id: member['id'] });
}

function leave(socket: Socket): void {
  const member = members.get(socket);
  if (!member) return;
  const room = asText(member['room']);
  members.delete(socket);
  void socket.leave(room);
  io.to(room).emit('userLeft', { id: member['id'] });
}

io.on('connection', (socket) => {
  /** An event that counts only from somebody who has signed in. */
  const onMember = (event: string, handle: (sent: unknown, me: Fields) => void) =>
    socket.on(event, (sent) => {
      const me = members.get(socket);
      if (me) handle(sent, me);
    });

  socket.on('adduser', (sent) => join(socket, sent));
  socket.on('disconnectUser', () => leave(socket));
  socket.on('disconnect', () => leave(socket));
  socket.on('getUsers', (companyId) => {
    const ids = membersWith('room', roomOf(companyId)).map(([, member]) => member['id']);
    socket.emit('userList', ids);
  });
  socket.on('getoutletusers', (outletunkid) => socket.emit('onoutletusers', outletUsers(outletunkid)));
  onMember('initdayclose', (sent, me) => {
    const notice = { outletunkid: asFields(sent)['outletunkid'], username: me['socketname'] };
    socket.to(asText(me['room'])).emit('daycloseStarted', notice);
  });
  onMember('notifyEndShift', (id, me) => {
    for (const [other] of membersWith('id', id))
      other.emit('doLogOutForEndShift', { id, uname: me['socketname'] });
  });
  for (const event of RELAYED) onMember(event, (sent, me) => socket.to(asText(me['room'])).emit(event, sent));
});
