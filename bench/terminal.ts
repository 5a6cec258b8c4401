import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { type BrowserContext, type CDPSession, chromium, type Locator, type Page } from '@playwright/test';
import { BackOffice } from '../e2e/back-office.ts';
import { NO_HISTORY } from '../e2e/order-steps.ts';
import { findChromium } from '../scripts/chromium.js';
import { application } from './builds.ts';
import { FRAME_MS } from './figures.ts';

export const LARGE_MENU = ['--products', '10000'];
export const SCREEN = { viewport: { width: 1280, height: 800 }, hasTouch: true };
const PROFILES = 'dist/bench';
const FINGER_DOWN_MS = 50;

/** A touch terminal with a browser profile on the disk, and a demo back office of its own. */
export class Terminal {
  readonly office: BackOffice;
  browser!: BrowserContext;
  private readonly profile: string;

  private constructor(officeOptions: string[]) {
    mkdirSync(PROFILES, { recursive: true });
    this.profile = mkdtempSync(`${PROFILES}/profile-`);
    this.office = new BackOffice([...NO_HISTORY, ...officeOptions], application());
  }

  static async use<Result>(
    officeOptions: string[],
    work: (terminal: Terminal) => Promise<Result>,
  ): Promise<Result> {
    const terminal = new Terminal(officeOptions);
    try {
      await terminal.office.start();
      await terminal.restart();
      return await work(terminal);
    } finally {
      await Promise.all([terminal.browser?.close(), terminal.office.stop()]);
      rmSync(terminal.profile, { recursive: true, maxRetries: 5 });
    }
  }

  get page(): Page {
    return this.browser.pages()[0];
  }

  /** Ends the browser and starts it again, on a blank page. */
  async restart(): Promise<void> {
    await this.browser?.close();
    this.browser = await chromium.launchPersistentContext(this.profile, {
      executablePath: findChromium(),
      baseURL: this.office.url,
      ...SCREEN,
    });
    await this.browser.addInitScript(`globalThis.PLATFORM = 'electron'`);
  }
}

export interface Point {
  x: number;
  y: number;
}

export async function middleOf(control: Locator): Promise<Point> {
  const box = await control.boundingBox();
  if (!box) throw new Error(`Not on the screen: ${control.toString()}`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

export const inputOf = (page: Page): Promise<CDPSession> => page.context().newCDPSession(page);

/** A finger, and nothing else: Playwright's own taps run its checks in the page. */
export async function touch(input: CDPSession, point: Point): Promise<void> {
  await input.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] });
  await sleep(FINGER_DOWN_MS);
  await input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** At least `ms`, and up to a frame more, so that inputs fall on every moment between two frames. */
export const pause = (ms: number): Promise<void> => sleep(ms + Math.random() * FRAME_MS);
