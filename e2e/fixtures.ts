import { test as base, type BrowserContext, expect } from '@playwright/test';
import { BackOffice } from './back-office.ts';

interface Fixtures {
  /** "electron" is a terminal that keeps orders offline; "web" is online only. */
  platform: 'electron' | 'web';
  officeOptions: string[];
  office: BackOffice;
}

/** A list that grows by every error that the application doesn't catch. */
export function watchErrors(context: BrowserContext): string[] {
  const errors: string[] = [];
  context.on('weberror', (failure) => errors.push(String(failure.error().stack)));
  // What the application's own handler takes never reaches the window; it writes a warning, then the error.
  let handled = false;
  context.on('console', (message) => {
    if (handled) errors.push(message.text());
    handled = message.text() === '--- Error handler ---';
  });
  return errors;
}

/** Every story has a new browser profile and a back office of its own, and fails on an uncaught error. */
export const test = base.extend<Fixtures>({
  platform: ['electron', { option: true }],
  officeOptions: [[], { option: true }],
  office: async ({ officeOptions }, use) => {
    const office = new BackOffice(officeOptions);
    await office.start();
    await use(office);
    await office.stop();
  },
  baseURL: ({ office }, use) => use(office.url),
  context: async ({ context, platform }, use) => {
    const errors = watchErrors(context);
    await context.addInitScript(`globalThis.PLATFORM = '${platform}'`);
    await use(context);
    expect(errors).toEqual([]);
  },
});

export { expect };
