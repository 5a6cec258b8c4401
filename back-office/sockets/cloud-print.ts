/*
 * Brings print jobs from terminals to a connection that prints for their outlet, and the answers
 * back to the sender. Each connection registers with its terminal and outlets, and the members map
 * holds this in memory for as long as the connection lasts. Jobs, answers and payment results find
 * their way by socket id; news about printing terminals goes to everybody.
 */
import type { Socket } from 'socket.io';
import { asFields, asList, asText } from '../core/values.ts';
import { socketIoServer } from './servers.ts';

interface Member {
  terminalunkid: string;
  outletunkid: string;
  /** The outlets that it prints for. */
  outletunkids: string[];
}

const NO_PRINT_SERVER = 'The printing terminal is not available. Nothing was printed.';

const io = socketIoServer('cloudprintNotification');
/**
 * A Map keeps the order of insertion, which printServersOf relies on. Who registers again moves to
 * the end, because join removes the old entry first.
 */
const members = new Map<Socket, Member>();

/** The connections that print for the outlet at which `socket` works, oldest first. */
function printServersOf(socket: Socket): [Socket, Member][] {
  const outlet = members.get(socket)?.outletunkid ?? '';
  return [...members].filter(([, member]) => member.outletunkids.includes(outlet));
}

/** The gateway's verdict, for the terminal whose `socketId` came with the payment. It goes out after the running request. */
export function notifyPayment(socketId: string, result: object): void {
  // If the terminal has disconnected meanwhile, nothing is sent.
  setImmediate(() => io.sockets.sockets.get(socketId)?.emit('pgNotification', JSON.stringify(result)));
}

function join(socket: Socket, sent: unknown): void {
  const { terminalunkid, outletunkid, outletunkids } = asFields(sent);
  leave(socket);
  const member = {
    terminalunkid: asText(terminalunkid),
    outletunkid: asText(outletunkid),
    outletunkids: asList(outletunkids).map(asText),
  };
  members.set(socket, member);
  if (member.outletunkids.length) io.emit('iamingroup', member.terminalunkid);
}

function leave(socket: Socket): void {
  const member = members.get(socket);
  // The entry must go before the search below, or the connection would find itself. A terminal
  // with two connections is reported as gone only after the second has left.
  members.delete(socket);
  if (!member?.outletunkids.length) return;
  const stillThere = [...members.values()].some((other) => other.terminalunkid === member.terminalunkid);
  if (!stillThere) io.emit('cloudPrintUserLeft', member.terminalunkid);
}

function relink(sent: unknown): void {
  const outletunkid = asText(asFields(sent)['outletunkid']);
  const terminalunkid = asText(asFields(sent)['terminalunkid']);
  for (const member of members.values()) {
    // The outlet is taken from every member first, so it ends up with one terminal and is not
    // listed twice when that terminal had it already.
    member.outletunkids = member.outletunkids.filter((id) => id !== outletunkid);
    if (member.terminalunkid === terminalunkid) member.outletunkids.push(outletunkid);
  }
  io.emit('outletCloudPrintStatusChange', { outletunkid, terminalunkid });
}

io.on('connection', (socket) => {
  socket.emit('getSocketId', socket.id);
  socket.on('addCloudPrintUser', (sent) => join(socket, sent));
  socket.on('disconnect', () => leave(socket));
  socket.on('outletCloudPrintStatus', relink);
  socket.on('getCloudPrintUsers', () => {
    const terminals = printServersOf(socket).map(([, member]) => member.terminalunkid);
    socket.emit('cloudPrintServerStatus', terminals);
  });
  socket.on('initCloudPrint', (param: unknown) => {
    // The oldest connection gets the job, so it is printed once even if several print for the
    // outlet. The sender's id travels along and has to come back with printResponse.
    const server = printServersOf(socket).at(0)?.[0];
    if (server) server.emit('startCloudPrint', { param, sender: socket.id });
    else socket.emit('showPrintResponse', NO_PRINT_SERVER);
  });
  socket.on('printResponse', (sent) => {
    const { sender, message } = asFields(sent);
    io.sockets.sockets.get(asText(sender))?.emit('showPrintResponse', message);
  });
});
