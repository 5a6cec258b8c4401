import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { dialog } from '../e2e/order-steps.ts';
import { payCash, settlement } from '../e2e/settlement-steps.ts';
import { beginDayClose, dayCloseSteps, finishDayClose } from '../e2e/shift-steps.ts';
import { button, signIn } from '../e2e/steps.ts';
import { readDate } from '../src/core/dates/date-forms.ts';
import type { Book, Round } from './books.ts';
import { Dice } from './dice.ts';
import { expect } from './expect.ts';
import { itemsIn, type Ledger, PAID, type StoredFolio } from './ledger.ts';
import { alertOn } from './notices.ts';
import { paid, type PaidFolio, type Payments } from './payments.ts';
import { CLOSER, employ } from './staff.ts';
import { moveClocks, Terminal } from './terminal.ts';

const PATIENCE = { timeout: 120_000 };
/** For all that is left to settle. */
const NIGHT_MS = 600_000;
const KITCHEN = 'Brindlecove Kitchen';
/** Of an evening, whenever it is played: without a night, no midnight may pass. */
const BEGINNING = 18;
/** The waiters start their terminals meanwhile. */
const SHORTLY_MS = 30_000;

interface DatedFolio extends StoredFolio {
  day: string;
  syncedLate?: boolean;
}

/**
 * In every other house the days are closed: midnight passes while the waiters work, who then need a manager's approval
 * for a new order. When they have gone, he settles what is left and closes the day. They come back on the next one.
 */
export class Night implements Book {
  isOpen = false;
  private readonly orders: Ledger;
  private readonly payments: Payments;
  /** By the orders' ids. */
  private readonly days = new Map<string, string>();
  /** The last day that was closed. */
  private closed = '';
  private seed = '';
  private profile = '';
  private hour = 0;

  constructor(orders: Ledger, payments: Payments) {
    this.orders = orders;
    this.payments = payments;
  }

  /** Before anybody signs in. */
  async open(office: BackOffice, seed: string): Promise<object> {
    this.seed = seed;
    await moveClocks(office, new Date(new Date().setHours(BEGINNING, 0, 0, 0)));
    const dice = new Dice(`${seed} night`);
    this.isOpen = dice.oneIn(2);
    if (!this.isOpen) return { closesDays: false };
    const notifyafterhours = dice.pick(['', '04:00']);
    this.hour = Number(notifyafterhours.slice(0, 2));
    const general = { activatedayclose: '1', workingtrandate: '1', notifydayclose: '0', notifyafterhours };
    await office.demo('table/outlet', {
      where: { outlet_name: KITCHEN },
      set: { outletconfiglist: { general } },
    });
    await employ(office, CLOSER, '0');
    return { closesDays: notifyafterhours || 'at midnight' };
  }

  /** Whether the order's day has been closed: no list of the new one has it. */
  isOver(folio: StoredFolio): boolean {
    return (folio as DatedFolio).day <= this.closed;
  }

  /** The day's hour is about to pass. */
  async fall(office: BackOffice): Promise<void> {
    if (!this.isOpen) return;
    const hour = readDate(await workingDate(office)).setHours(24 + this.hour);
    await moveClocks(office, new Date(hour - SHORTLY_MS));
  }

  /** With all others gone, some of them without having sent all that they have. */
  async closeDay(office: BackOffice): Promise<boolean> {
    if (!this.isOpen) return false;
    // By then everybody answers him.
    await office.demo('faults', undefined, 'DELETE');
    this.profile ||= await mkdtemp(join(tmpdir(), 'soak-'));
    const terminal = await Terminal.switchOn(this.profile, office.url, false);
    const { page } = terminal;
    try {
      await page.goto('/');
      await signIn(page, CLOSER, { outlet: 'Kitchen', newTerminal: 'Night desk' });
      // In a house whose terminals print through a till, his doesn't.
      const unprinted = alertOn(page).filter({ hasText: 'was not printed' }).last();
      await page.addLocatorHandler(unprinted, () => button(unprinted, 'OK').click(), { noWaitAfter: true });
      await beginDayClose(page);
      const finish = button(dayCloseSteps(page), 'Finish');
      await expect(async () => {
        if (await finish.isVisible()) return;
        await this.settleAll(page, office);
        await button(dayCloseSteps(page), 'Next').click({ timeout: 1000 });
        await expect(finish).toBeVisible({ timeout: 1000 });
      }).toPass({ timeout: NIGHT_MS });
      for (const { foliounkid, day } of await office.demo<DatedFolio[]>('table/folio'))
        this.days.set(foliounkid, day);
      this.closed = await workingDate(office);
      await finishDayClose(page);
      return true;
    } catch (cause) {
      await page.screenshot({ path: `dist/soak/${this.seed}-night.png` }).catch(() => undefined);
      throw new Error(`Seed ${this.seed}-night: ${(cause as Error).message}`, { cause });
    } finally {
      await terminal.kill();
    }
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    if (!this.isOpen) return [];
    const today = await workingDate(office);
    return (folios as DatedFolio[]).flatMap(({ foliounkid, guestdata, day, syncedLate }) => {
      const due = this.days.get(foliounkid) ?? today;
      return day === due || syncedLate
        ? []
        : [`#${guestdata.display_order_no} lies on ${day}, not on ${due}.`];
    });
  }

  async close(): Promise<void> {
    if (this.profile) await rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  /** One by one, since some are paid in part. */
  private async settleAll(page: Page, office: BackOffice): Promise<void> {
    const settling = page.getByRole('button', { name: /^Settle/ });
    const rows = dayCloseSteps(page).locator('tbody tr').filter({ has: settling });
    const heldDishes = button(dialog(page), 'Pay');
    for (let left = await rows.count(); left > 0; left--) {
      const shown = await rows.first().innerText();
      const folios = await office.demo<PaidFolio[]>('table/folio?state=running');
      const folio = folios.find(({ guestdata }) => shown.split(/\s+/).includes(guestdata.display_order_no))!;
      await rows.first().locator(settling).click();
      // A killed terminal had it open, or the kitchen waits with a dish.
      const questions = button(dialog(page), 'Unlock').or(heldDishes);
      await expect(async () => {
        if (await questions.isVisible()) await questions.click({ timeout: 1000 });
        await expect(settlement(page)).toBeVisible({ timeout: 1000 });
      }).toPass(PATIENCE);
      const told = this.settle(folio);
      await payCash(page);
      await expect(rows).toHaveCount(left - 1);
      told();
    }
  }

  private settle(folio: PaidFolio): () => void {
    const { totalPaid, baldue } = folio.sums;
    const card = { items: itemsIn(folio), notes: {} };
    this.orders.recalled(CLOSER, card, true);
    const after = { ...card, items: { ...card.items, [PAID]: totalPaid + baldue } };
    const told = [
      this.orders.attempt(CLOSER, card, after).told,
      this.payments.take(CLOSER, paid('Cash', baldue)),
    ];
    return () => told.forEach((tell) => tell());
  }
}

async function workingDate(office: BackOffice): Promise<string> {
  const [{ workingdate }] = await office.demo<{ workingdate: string }[]>(
    `table/outlet?outlet_name=${KITCHEN}`,
  );
  return workingdate;
}
