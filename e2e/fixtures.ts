import {
  test as base,
  type BrowserContext,
  type BrowserContextOptions,
  expect,
  type Page,
} from '@playwright/test';
import { APP_DIR, BackOffice } from './back-office.ts';

/** "electron" is a terminal that keeps orders offline; "web" is online only. */
type Platform = 'electron' | 'web';

interface Fixtures {
  platform: Platform;
  officeOptions: string[];
  office: BackOffice;
  /** Opens one more browser beside the story's own, signed in as nobody yet. */
  openBrowser: OpenBrowser;
  /** A second browser, online only. */
  other: Page;
}

/** For `openBrowser`. */
export const PHONE = { viewport: { width: 390, height: 844 } };

export type OpenBrowser = (options?: BrowserContextOptions & { platform?: Platform }) => Promise<Page>;

/** The loader's own report: a story that goes offline loses what was just being fetched ahead. */
const LOST_SCRIPT = /SystemJS \S+#3\)/;

/** A list that grows by every error that the application doesn't catch. */
export function watchErrors(context: BrowserContext): string[] {
  const errors: string[] = [];
  context.on('weberror', (failure) => errors.push(String(failure.error().stack)));
  // What the application's own handler takes never reaches the window; it writes a warning, then the error.
  let handled = false;
  context.on('console', (message) => {
    if (handled && !LOST_SCRIPT.test(message.text())) errors.push(message.text());
    handled = message.text() === '--- Error handler ---';
  });
  return errors;
}

/** Where the cache worker is blocked, its part is played from the moment when the network first goes. */
function keepScriptsOffline(context: BrowserContext): void {
  const setOffline = context.setOffline.bind(context);
  let routed: Promise<unknown> | undefined;
  context.setOffline = async (offline) => {
    await (routed ??= context.route('**/chunk-*.js', (route) =>
      route.fulfill({ path: APP_DIR + new URL(route.request().url()).pathname }),
    ));
    return setOffline(offline);
  };
}

/**
 * While a window opens, the debugger halts the page that opens it, and Chromium then forgets to say which animations
 * had just ended there. A dialog that came up in that moment could never be closed.
 */
function sayWhatEnded(): void {
  // eslint-disable-next-line @typescript-eslint/unbound-method -- It is called on its element.
  const { animate } = Element.prototype;
  Element.prototype.animate = function (...options) {
    const animation = animate.apply(this, options);
    let said = false;
    const say = () => said || animation.dispatchEvent(new AnimationPlaybackEvent('finish'));
    animation.addEventListener('finish', () => (said = true));
    animation.finished.then(
      () => setTimeout(say, 100),
      () => undefined,
    );
    return animation;
  };
}

async function prepare(context: BrowserContext, platform: Platform): Promise<void> {
  await context.addInitScript(`globalThis.PLATFORM = '${platform}'`);
  await context.addInitScript(sayWhatEnded);
}

/** A worker's back offices by their options: resetting one is much quicker than starting one. */
type Offices = Map<string, BackOffice>;

/**
 * Every story has a new browser profile and a back office with fresh data, and fails on an uncaught error.
 * One that starts the application without a server needs `test.use({ serviceWorkers: 'allow' })`.
 */
export const test = base.extend<Fixtures, { offices: Offices }>({
  platform: ['electron', { option: true }],
  officeOptions: [[], { option: true }],
  offices: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads a fixture's needs from this pattern.
    async ({}, use) => {
      const offices: Offices = new Map();
      await use(offices);
      for (const office of offices.values()) await office.stop();
    },
    { scope: 'worker' },
  ],
  office: async ({ offices, officeOptions }, use) => {
    const key = officeOptions.join(' ');
    let office = offices.get(key);
    // The story before may have left it stopped.
    if (!(await office?.demo('reset', {}).catch(() => false))) {
      offices.set(key, (office = new BackOffice(officeOptions)));
      await office.start();
    }
    await use(office!);
  },
  openBrowser: async ({ browser, office }, use) => {
    const opened: { context: BrowserContext; errors: string[] }[] = [];
    await use(async ({ platform = 'web', ...options } = {}) => {
      const context = await browser.newContext({ baseURL: office.url, ...options });
      opened.push({ context, errors: watchErrors(context) });
      await prepare(context, platform);
      return context.newPage();
    });
    for (const { context } of opened) await context.close();
    expect(opened.flatMap(({ errors }) => errors)).toEqual([]);
  },
  other: async ({ openBrowser }, use) => use(await openBrowser()),
  baseURL: ({ office }, use) => use(office.url),
  context: async ({ context, platform, serviceWorkers }, use) => {
    const errors = watchErrors(context);
    if (serviceWorkers === 'block') keepScriptsOffline(context);
    await prepare(context, platform);
    await use(context);
    expect(errors).toEqual([]);
  },
});

export { expect };
