import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';

/**
 * Starts a demo back office of its own for a test or a benchmark, on a free port unless one is given.
 * No guest's order rings in the Kitchen, unless `--guest-orders` is given.
 * @param {string[]} options further command-line options
 * @returns {Promise<{ url: string, stop: () => Promise<void> }>}
 */
export function startBackOffice(...options) {
  const port = options.includes('--port') ? [] : ['--port', '0'];
  const server = spawn(
    process.execPath,
    ['back-office/main.ts', '--quiet', '--no-guest-orders', ...port, ...options],
    {
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  );
  const kill = () => void server.kill('SIGKILL');
  const ended = new Promise((resolve) => server.once('exit', resolve));
  process.once('exit', kill);
  async function stop() {
    process.off('exit', kill);
    kill();
    await ended;
  }
  return new Promise((resolve, reject) => {
    createInterface(server.stdout).on('line', (line) => {
      const url = /http:\/\/localhost:\d+/.exec(line)?.[0];
      if (url) resolve({ url, stop });
    });
    void ended.then(() => reject(new Error('The demo back office did not start.')));
  });
}
