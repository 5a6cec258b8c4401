import { once } from 'node:events';
import { createServer } from 'node:net';

/** Some systems let two programs share a port when one listens at a single address, so each is tried. */
const HOSTS = [undefined, '127.0.0.1', '::1'];
const TAKEN = ['EADDRINUSE', 'EACCES'];
const NO_SUCH_ADDRESS = ['EADDRNOTAVAIL', 'EAFNOSUPPORT'];

/** This port, or else the next one that no other program has. @param {number} port */
export async function freePort(port) {
  while (!(await isFree(port))) port++;
  return port;
}

/** @param {number} port */
async function isFree(port) {
  for (const host of HOSTS) {
    const server = createServer();
    try {
      await once(server.listen(port, host), 'listening');
      await once(server.close(), 'close');
    } catch (error) {
      const { code = '' } = /** @type {NodeJS.ErrnoException} */ (error);
      if (TAKEN.includes(code)) return false;
      if (!NO_SUCH_ADDRESS.includes(code)) throw error;
    }
  }
  return true;
}
