import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { button, expectFirstPage, logOut, setFirstPage, signIn, stored } from '../e2e/steps.ts';
import { openTill, putToSleep } from '../e2e/till-steps.ts';
import { Dice } from './dice.ts';
import { expect } from './expect.ts';
import { alertOn } from './notices.ts';
import { Terminal } from './terminal.ts';

const USER = 'cashier';
const NAME = 'Counter';
const LONGEST_MS = { work: 20_000, absence: 15_000, logout: 120_000 };

/** Has all printers, and the waiters' phones none: they print through it, and it comes and goes. */
export class PrintTill {
  private readonly seed: string;
  private readonly office: BackOffice;
  private readonly count: (event: string) => void;
  private profile = '';
  private terminal?: Terminal;

  constructor(seed: string, office: BackOffice, count: (event: string) => void) {
    this.seed = seed;
    this.office = office;
    this.count = count;
  }

  /** Before the waiters sign in, whose terminals learn then where they print. */
  async open(): Promise<void> {
    const { office } = this;
    this.profile = await mkdtemp(join(tmpdir(), 'soak-'));
    await office.demo('table/user', { where: { username: USER }, set: { operationbyshift: '0' } });
    await setFirstPage(office, USER, '0');
    await this.switchOn();
    await openTill(this.page, office, USER, NAME);
    const [{ terminalunkid }] = await office.demo<{ terminalunkid: string }[]>(
      `table/terminal?terminal_name=${NAME}`,
    );
    const link = { cloudserver_terminalunkid: terminalunkid, cloudserver_terminal_name: NAME };
    await office.demo('table/outlet', { where: { outlet_name: 'Brindlecove Kitchen' }, set: link });
    await this.signInAgain();
  }

  /** A phone that has just signed in wishes to print here from now on. */
  async serve(phone: Page): Promise<void> {
    const wish = async () =>
      (await stored<{ appdeviceunkid: string; print_via_cloudserver: string }>(phone, 'appSetting')) ?? {};
    await expect.poll(async () => (await wish()).appdeviceunkid).toBeTruthy();
    const { appdeviceunkid } = await wish();
    const set = { print_via_cloudserver: '1' };
    await this.office.demo('table/device', { where: { appdeviceunkid }, set });
    await phone.reload();
    await expect.poll(wish).toMatchObject(set);
  }

  /** Until a phone has heard from the till once, it takes what was sent for printed: an older build gives no answer. */
  async greet(phone: Page): Promise<void> {
    await expect.poll(() => stored(phone, 'answeringPrintServer')).toBeTruthy();
  }

  /** Until the waiters' lives are over. Then it is there. */
  async comeAndGo(name: string, lives: Promise<unknown>): Promise<void> {
    const dice = new Dice(`${this.seed} ${name}`);
    let isOver = false;
    const over = lives.then(() => (isOver = true));
    for (;;) {
      await Promise.race([setTimeout(dice.below(LONGEST_MS.work)), over]);
      if (this.terminal!.errors.length)
        throw new Error(`Uncaught at the till: ${this.terminal!.errors.join('\n')}`);
      if (isOver) return;
      const absence = dice.pick(['sleeps', 'restarts', 'signs out', 'is switched off'] as const);
      this.count(`the till ${absence}`);
      const pause = () => setTimeout(dice.below(LONGEST_MS.absence));
      if (absence === 'sleeps') {
        const wakeUp = await putToSleep(this.page);
        await pause();
        await wakeUp();
      } else if (absence === 'restarts') {
        await this.page.reload();
        await expectFirstPage(this.page);
      } else if (absence === 'signs out') {
        await this.signInAgain(pause);
      } else {
        await this.terminal!.kill();
        await pause();
        await this.switchOn();
        await expectFirstPage(this.page);
      }
    }
  }

  /** Its day has been closed while it stood there: once that has been read, it signs out by itself, and the cashier in again. */
  async missDay(): Promise<void> {
    const message = alertOn(this.page);
    await expect(async () => {
      if (await message.isVisible()) await button(message, 'OK').click({ timeout: 1000 });
      await expect(this.page.locator('page-login')).toBeVisible({ timeout: 1000 });
      await expect(message).toHaveCount(0, { timeout: 1000 });
    }).toPass({ timeout: LONGEST_MS.logout });
    await signIn(this.page, USER, { outlet: 'Kitchen' });
  }

  async close(): Promise<void> {
    await this.terminal?.kill();
    if (this.profile) await rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  private get page(): Page {
    return this.terminal!.page;
  }

  private async switchOn(): Promise<void> {
    this.terminal = await Terminal.switchOn(this.profile, this.office.url, false);
    await this.page.goto('/');
  }

  private async signInAgain(pause = () => Promise.resolve<unknown>(undefined)): Promise<void> {
    await logOut(this.page);
    await pause();
    await signIn(this.page, USER, { outlet: 'Kitchen' });
  }
}
