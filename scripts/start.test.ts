import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';

/** As npm does it, through a shell that can be killed alone. */
const start = (options: string) =>
  spawn(`"${process.execPath}" scripts/run.js scripts/start.js --seed empty ${options}; exit $?`, {
    shell: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  });

it('takes the next free port, and leaves nothing behind when only npm is stopped', async () => {
  const other = createServer();
  await once(other.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void other.close());
  const { port } = other.address() as AddressInfo;

  const npm = start(`--port ${port}`);
  // Every process of the start holds the other end.
  const allGone = text(npm.stderr);
  let address = '';
  for await (const line of createInterface(npm.stdout)) {
    address ||= /http:\S+/.exec(line)?.[0] ?? '';
    if (line.startsWith('Building')) break;
  }
  expect(Number(new URL(address).port)).toBeGreaterThan(port);
  expect((await fetch(`${address}/demo/clock`)).status).toBe(200);
  npm.kill();
  await allGone;
});

it('tells its options before anything is installed', async () => {
  const clone = mkdtempSync(join(tmpdir(), 'clone-'));
  onTestFinished(() => rmSync(clone, { recursive: true }));
  const isTheirs = (file: string) => !file.includes('node_modules');
  cpSync('scripts', join(clone, 'scripts'), { recursive: true, filter: isTheirs });
  const npm = spawn(process.execPath, ['scripts/run.js', 'scripts/start.js', '--help'], { cwd: clone });
  expect(await text(npm.stdout)).toContain('--port N');
});

it.each(['--prot 1', '--printer Kitchen', '--port none'])(
  'ends at once with %s, and says why',
  async (options) => {
    const npm = start(options);
    const ended = once(npm, 'exit');
    expect(await text(npm.stderr)).toMatch(/^.*(--prot|--printer|port).*\n$/);
    expect(await ended).toEqual([1, null]);
  },
);
