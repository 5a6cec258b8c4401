import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { keptOffline, setFirstPage, signIn } from '../e2e/steps.ts';
import { Dice } from './dice.ts';
import { Kitchen } from './kitchen.ts';
import { Ledger, MARK, type StoredFolio } from './ledger.ts';
import { Terminal } from './terminal.ts';
import { type Evening, Waiter } from './waiter.ts';

const START_MS = 3000;
const LONGEST_WORK_MS = 8000;
/** From just before a tap on Save, or the network's return, until its writes and tickets are done. */
const DELICATE_MS = 300;
const PRINTING_MS = 2000;
const COMPARE_EVERY = 10;
/** A ticket's way from the save to the paper, also by way of a printer that is asked again. */
const PAPER_MS = 30_000;
/** On a machine that is busy with other things. */
const INSTALL_MS = 120_000;
const FLOOR = '1';

const STAFF = [
  { user: { login: 'manager', name: 'Maya Lindqvist' }, ownTables: ['1', '2'] },
  { user: { login: 'admin', name: 'Alex Morgan' }, ownTables: ['5', '6'] },
];
const sharedTables = ['9'];

/** A restaurant's evening against a back office without orders. The first fault ends it with an error. */
export class Soak {
  readonly counts: Record<string, number> = {};
  private readonly office: BackOffice;
  private readonly ledger = new Ledger();
  private readonly kitchen = new Kitchen();
  private readonly tills: Till[];
  private hasFailed = false;

  constructor(office: BackOffice, seed: string, terminals = STAFF.length) {
    this.office = office;
    const { ledger, counts } = this;
    const count = (event: string) => void (counts[event] = (counts[event] ?? 0) + 1);
    this.tills = STAFF.slice(0, terminals).map(
      (staff, index) => new Till(`${seed}-${index + 1}`, { ...staff, sharedTables, office, ledger, count }),
    );
  }

  /** `compared` hears of each comparison that was passed. */
  async run(kills: number, compared?: (kills: number) => void): Promise<void> {
    const { office, tills } = this;
    await office.demo('table/folio', undefined, 'DELETE');
    await office.demo('table/outlet', {
      set: { outletconfiglist: { dinein: { courselist: '0' } } },
    });
    await office.demo('table/product', { where: { product_name: MARK }, set: { ask_qty: '1' } });
    try {
      // Storing a whole build is much work for a busy machine.
      for (const till of tills) await till.open();
      for (let done = 0; done < kills;) {
        const next = Math.min(done + COMPARE_EVERY, kills);
        await this.together(async (till, index) => {
          for (let kill = done + 1 + index; kill <= next && !this.hasFailed; kill += tills.length) {
            await till.live(`life ${kill}`, (terminal, dice) => till.workUntilKilled(terminal, dice));
            await this.kitchen.readTickets(office);
            this.counts['kills'] = (this.counts['kills'] ?? 0) + 1;
          }
        });
        await this.compare(`comparison after ${next}`);
        done = next;
        compared?.(done);
      }
    } finally {
      await Promise.all(tills.map((till) => till.close()));
    }
  }

  /** Where one fails, the others still end their life. */
  private async together(work: (till: Till, index: number) => Promise<void>): Promise<void> {
    const failed = () => (this.hasFailed = true);
    const ends = this.tills.map((till, index) => {
      const end = work(till, index);
      end.catch(failed);
      return end;
    });
    await Promise.allSettled(ends);
    await Promise.all(ends);
  }

  /** With all terminals alive and nothing left to send or to print. */
  private async compare(name: string, [till, ...others] = this.tills): Promise<void> {
    if (till) {
      return till.live(name, async (terminal, dice) => {
        await till.settle(terminal, dice);
        await this.compare(name, others);
      });
    }
    const folios = await this.office.demo<StoredFolio[]>('table/folio');
    this.counts['orders'] = folios.length;
    const faults = this.ledger.compare(folios);
    if (faults.length) throw new Error(faults.join('\n'));
    const printing = expect.poll(
      async () => {
        await this.kitchen.readTickets(this.office);
        return this.kitchen.compare(folios);
      },
      { timeout: PAPER_MS },
    );
    await printing.toEqual([]);
  }
}

/** One terminal with its waiter, from kill to kill. */
class Till {
  private readonly seed: string;
  private readonly evening: Evening;
  private profile = '';

  constructor(seed: string, evening: Omit<Evening, 'online' | 'atCounter'>) {
    this.seed = seed;
    this.evening = { ...evening, online: true, atCounter: false };
  }

  /** The first kill comes right after the login. Without its cache no browser could start offline. */
  async open(): Promise<void> {
    const { office, user } = this.evening;
    this.profile = await mkdtemp(join(tmpdir(), 'soak-'));
    await setFirstPage(office, user.login, FLOOR);
    await this.live('login', async ({ page }) => {
      await page.goto('/');
      await keptOffline(page, { timeout: INSTALL_MS });
      await signIn(page, user.login, { outlet: 'Kitchen' });
    });
  }

  close(): Promise<void> {
    return rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  /** Every life has dice of its own, so that a slower machine changes one life and not all after it. */
  async live(name: string, life: (terminal: Terminal, dice: Dice) => Promise<void>): Promise<void> {
    const terminal = await Terminal.switchOn(this.profile, this.evening.office.url, !this.evening.online);
    try {
      await life(terminal, new Dice(`${this.seed} ${name}`));
      if (terminal.errors.length) throw new Error(`Uncaught: ${terminal.errors.join('\n')}`);
    } catch (cause) {
      const path = `dist/soak/${this.seed}.png`;
      if (!terminal.killed) await terminal.page.screenshot({ path }).catch(() => undefined);
      throw new Error(`Seed ${this.seed}, ${name}: ${(cause as Error).message}`, { cause });
    } finally {
      await terminal.kill();
    }
  }

  /** Of seven kills one hits the start, two come at any time of the work, and four are aimed at a write or a ticket. */
  async workUntilKilled(terminal: Terminal, dice: Dice): Promise<void> {
    const waiter = new Waiter(terminal.page, this.evening, dice);
    const aim = dice.pick(['start', 'work', 'work', 'write', 'write', 'write', 'print'] as const);
    const delays = { start: START_MS, work: LONGEST_WORK_MS, write: DELICATE_MS, print: PRINTING_MS };
    const delay = dice.below(delays[aim]);
    let timer: NodeJS.Timeout | undefined;
    const killSoon = () => (timer ??= setTimeout(() => void terminal.kill(), delay));
    let spared = dice.below(4);
    if (aim === 'start') killSoon();
    if (aim === 'write' || aim === 'print') waiter.onDelicateMoment = () => void (spared-- || killSoon());
    const work = waiter.resume().then(() => {
      if (aim === 'work') killSoon();
      return waiter.work();
    });
    try {
      await Promise.race([work, terminal.gone]);
    } catch (error) {
      if (!terminal.killed) throw error;
    } finally {
      clearTimeout(timer);
    }
    if (!terminal.killed) throw new Error('The browser ended by itself.');
  }

  async settle({ page }: Terminal, dice: Dice): Promise<void> {
    const waiter = new Waiter(page, this.evening, dice);
    await waiter.resume();
    await waiter.synchronise();
  }
}
