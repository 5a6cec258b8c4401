import { execFileSync } from 'node:child_process';
import { type BrowserContext, chromium, type Page, type Route } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { watchErrors } from '../e2e/fixtures.ts';
import { findChromium } from '../scripts/chromium.js';
import { PATIENCE_MS } from './expect.ts';

/** The browser's process group, which a start script may lead. Windows has none. */
function groupOf(pid: number): number {
  if (process.platform === 'win32') return pid;
  return -Number(execFileSync('ps', ['-o', 'pgid=', '-p', String(pid)], { encoding: 'utf8' }));
}

/** The printers are on the local network, which is there when the line to the back office isn't. */
async function toPrinter(route: Route): Promise<void> {
  const request = route.request();
  const answer = fetch(request.url(), {
    method: request.method(),
    headers: await request.allHeaders(),
    body: new Uint8Array(request.postDataBuffer() ?? []),
  }).then(async (reply) => {
    const headers = { 'access-control-allow-origin': '*' };
    return { status: reply.status, headers, body: await reply.text() };
  });
  // Without one, the line has broken. The browser may be dead by now; the printer has its ticket.
  await answer
    .then(
      (reply) => route.fulfill(reply),
      () => route.abort(),
    )
    .catch(() => undefined);
}

/**
 * A computer's clock with another time, which can change while pages are open. What the application does every few
 * minutes comes ten times as often.
 */
const CLOCK = `
  const wait = globalThis.setTimeout;
  globalThis.setTimeout = (work, ms, ...args) => wait(work, ms < 240_000 ? ms : ms / 10, ...args);
  globalThis.Date = new Proxy(Date, {
    construct: (date, args, made) =>
      Reflect.construct(date, args.length ? args : [date.now() + (globalThis.ahead ?? 0)], made),
    apply: () => String(new Date()),
    get: (date, key) => (key === 'now' ? () => date.now() + (globalThis.ahead ?? 0) : Reflect.get(date, key)),
  });
`;
/**
 * A notice that comes up under a finger takes the tap away. As anybody would, he taps once more as soon as it has gone.
 * Says nothing of taps that the application leaves unheard.
 */
const FINGER = `{
  const LONGEST_MS = 10_000;
  let down;
  addEventListener('pointerdown', ({ target, clientX, clientY }) => (down = { target, spot: [clientX, clientY] }), true);
  addEventListener('click', (click) => {
    // One that is made by a key has no detail.
    if (!click.isTrusted || !click.detail || !down) return;
    const [{ target, spot }, end] = [down, performance.now() + LONGEST_MS];
    down = undefined;
    if (click.composedPath().includes(target)) return;
    const tapAgain = () => {
      if (target.contains(document.elementFromPoint(...spot))) target.click();
      else if (target.isConnected && performance.now() < end) requestAnimationFrame(tapAgain);
    };
    requestAnimationFrame(tapAgain);
  }, true);
}`;
/** In milliseconds. */
let ahead = 0;
export const now = (): number => Date.now() + ahead;
const contexts = new Set<BrowserContext>();
const setAhead = () => `globalThis.ahead = ${ahead}`;

/** Of the back office and of all terminals, also of those that are switched on later. */
export async function moveClocks(office: BackOffice, time: Date): Promise<void> {
  ahead = time.getTime() - Date.now();
  await office.demo('clock', { now: time.toISOString() });
  for (const context of contexts) {
    await context.addInitScript(setAhead());
    for (const page of context.pages()) await page.evaluate(setAhead());
  }
}

/** After so long, the applications know that nothing arrives any more of what killed browsers have sent. */
const ALL_ARRIVED_MS = 150_000;

export const letAllArrive = (office: BackOffice): Promise<void> =>
  moveClocks(office, new Date(now() + ALL_ARRIVED_MS));

/** One life of a browser on a profile that outlives it. */
export class Terminal {
  readonly page: Page;
  /** What the application didn't catch. */
  readonly errors: string[];
  killed = false;
  private readonly group: number;
  readonly gone: Promise<unknown>;

  private constructor(context: BrowserContext, pid: number) {
    this.page = context.pages()[0];
    this.errors = watchErrors(context);
    this.group = groupOf(pid);
    this.gone = new Promise((resolve) => context.once('close', resolve));
  }

  static async switchOn(
    profile: string,
    baseURL: string,
    offline: boolean,
    platform = 'electron',
  ): Promise<Terminal> {
    const context = await chromium.launchPersistentContext(profile, {
      executablePath: findChromium(),
      viewport: { width: 1280, height: 800 },
      hasTouch: true,
      baseURL,
      offline,
    });
    context.setDefaultTimeout(PATIENCE_MS);
    for (const script of [`globalThis.PLATFORM = '${platform}'`, CLOCK, FINGER, setAhead()])
      await context.addInitScript(script);
    contexts.add(context);
    context.once('close', () => contexts.delete(context));
    // The fiscal one has an address of its own.
    for (const printer of ['**/dev/tcp?*', /:3041\//]) await context.route(printer, toPrinter);
    const session = await context.browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return new Terminal(context, processInfo.find(({ type }) => type === 'browser')!.id);
  }

  /** The browser has a process group of its own: all of it dies at once, with no chance to write anything. */
  cutPower(): void {
    if (!this.killed) process.kill(this.group, 'SIGKILL');
    this.killed = true;
  }

  async kill(): Promise<void> {
    this.cutPower();
    await this.gone;
  }

  /** It has the time to write all. */
  async close(): Promise<void> {
    this.killed = true;
    await this.page.context().close();
  }
}
