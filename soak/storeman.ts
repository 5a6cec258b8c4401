import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import * as inv from '../e2e/inventory-steps.ts';
import { button, field, signIn } from '../e2e/steps.ts';
import { Dice } from './dice.ts';
import { expect } from './expect.ts';
import { BOTTLES, ITEM, type Stock } from './stock.ts';
import { Terminal } from './terminal.ts';

const LATEST_KILL_MS = 800;

/** What he types besides the quantity, by the register. */
const KINDS = [
  {
    register: 'Goods receipt',
    prefix: 'GRN',
    least: 0,
    path: 'folio/save',
    column: 'Quantity',
    async head(page: Page) {
      await inv.pick(page, 'Vendor', 'Harbour Beverages');
      await field(page, 'Vendor invoice').fill('88301');
    },
  },
  {
    register: 'Stock transfer',
    prefix: 'ST',
    least: 0,
    path: 'inv_voucher/saveps',
    column: 'Quantity',
    head: (page: Page) => inv.pick(page, 'Outlet', 'Brindlecove Kitchen'),
  },
  {
    register: 'Physical stock',
    prefix: 'PS',
    least: BOTTLES,
    path: 'inv_voucher/saveps',
    column: 'Physical Stock',
    head: (page: Page) => inv.pick(page, 'Stock type', 'Closing Stock'),
  },
];

/** Writes stock documents in the web build, while the waiters work. His browser is killed as he saves. */
export class Storeman {
  private readonly seed: string;
  private readonly office: BackOffice;
  private readonly stock: Stock;
  private readonly count: (event: string) => void;
  private profile = '';

  constructor(seed: string, office: BackOffice, stock: Stock, count: (event: string) => void) {
    this.seed = seed;
    this.office = office;
    this.stock = stock;
    this.count = count;
  }

  /** So many documents, of which the last is cut off. */
  async work(name: string, documents: number): Promise<void> {
    this.profile ||= await mkdtemp(join(tmpdir(), 'soak-'));
    const dice = new Dice(`${this.seed} ${name}`);
    const terminal = await Terminal.switchOn(this.profile, this.office.url, false, 'web');
    const { page } = terminal;
    try {
      await page.goto('/');
      const login = page.locator('page-login');
      await expect(inv.register(page).or(login).first()).toBeVisible();
      if (await login.isVisible()) await signIn(page, 'storeman', { newTerminal: 'Office' });
      await inv.idle(page);
      for (let written = 1; written < documents; written++) await this.write(page, dice, dice.pick(KINDS));
      const killSoon = () => setTimeout(() => terminal.cutPower(), dice.below(LATEST_KILL_MS));
      await Promise.race([this.write(page, dice, dice.pick(KINDS), killSoon), terminal.gone]);
      if (terminal.errors.length) throw new Error(`Uncaught: ${terminal.errors.join('\n')}`);
    } catch (cause) {
      if (terminal.killed) return;
      await page.screenshot({ path: `dist/soak/${this.seed}.png` }).catch(() => undefined);
      throw new Error(`Seed ${this.seed}, ${name}: ${(cause as Error).message}`, { cause });
    } finally {
      await terminal.kill();
    }
  }

  async close(): Promise<void> {
    if (this.profile) await rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  private async write(
    page: Page,
    dice: Dice,
    kind: (typeof KINDS)[number],
    atRisk?: () => void,
  ): Promise<void> {
    const quantity = String(kind.least + this.stock.newQuantity());
    await inv.openRegister(page, kind.register);
    await inv.newDocument(page);
    await kind.head(page);
    await inv.addLines(page, [ITEM]);
    await inv.type(page, ITEM, { [kind.column]: quantity });
    if (dice.oneIn(3)) {
      const fault = { path: kind.path, kind: dice.pick(['lose-reply', 'lose-request']), times: 1 };
      await this.office.demo('faults', { ...fault, user: 'storeman' });
    }
    const what = `${kind.prefix} ${quantity}`;
    const told = this.stock.note(what);
    atRisk?.();
    await button(inv.form(page), 'Save').click();
    if (!(await this.isSaved(page))) return;
    told();
    this.count(`${kind.register.toLowerCase()}s`);
    if (kind.prefix === 'PS' && dice.oneIn(2)) await this.process(page, what);
  }

  /** Without an answer it may have been saved all the same. */
  private async isSaved(page: Page): Promise<boolean> {
    const alert = page.getByRole('alertdialog');
    await expect(inv.register(page).or(alert).first()).toBeVisible();
    if (!(await alert.isVisible())) {
      await inv.backInRegister(page);
      return true;
    }
    await expect(alert).toContainText('may have been saved');
    await inv.answer(page, 'OK');
    await button(page, 'Cancel').click();
    await inv.answer(page, 'Yes');
    await inv.backInRegister(page);
    return false;
  }

  /** What was counted is then what there is. */
  private async process(page: Page, what: string): Promise<void> {
    await inv.show(page, 'PS-');
    await inv.act(page, 'Approve');
    await inv.show(page, /PS-.*Approved/s);
    const told = this.stock.note(`${what} processed`);
    await inv.act(page, 'Process');
    await expect(inv.rows(page, 'PS-').first()).toContainText('Processed');
    told();
  }
}
