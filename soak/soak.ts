import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BackOffice } from '../e2e/back-office.ts';
import type { Folio } from '../e2e/order-steps.ts';
import { keptOffline, signIn } from '../e2e/steps.ts';
import { Dice } from './dice.ts';
import { Ledger } from './ledger.ts';
import { Terminal } from './terminal.ts';
import { type Evening, Waiter } from './waiter.ts';

const START_MS = 3000;
const LONGEST_WORK_MS = 8000;
/** From just before a tap on Save, or the network's return, until its writes are done. */
const DELICATE_MS = 300;
const COMPARE_EVERY = 10;

/** One terminal's evening against a back office without orders. The first fault ends it with an error. */
export class Soak implements Evening {
  readonly office: BackOffice;
  readonly ledger = new Ledger();
  readonly counts: Record<string, number> = {};
  online = true;
  private readonly seed: string;
  private profile = '';

  constructor(office: BackOffice, seed: string) {
    this.office = office;
    this.seed = seed;
  }

  count(event: string): void {
    this.counts[event] = (this.counts[event] ?? 0) + 1;
  }

  /** `compared` hears of each comparison that was passed. */
  async run(kills: number, compared?: (kills: number) => void): Promise<void> {
    this.profile = await mkdtemp(join(tmpdir(), 'soak-'));
    try {
      await this.live('login', (terminal) => this.logIn(terminal));
      for (let kill = 1; kill <= kills; kill++) {
        await this.live(`life ${kill}`, (terminal, dice) => this.workUntilKilled(terminal, dice));
        this.count('kills');
        if (kill % COMPARE_EVERY && kill < kills) continue;
        await this.live(`comparison after ${kill}`, (terminal, dice) => this.compare(terminal, dice));
        compared?.(kill);
      }
    } finally {
      await rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
    }
  }

  /** Every life has dice of its own, so that a slower machine changes one life and not all after it. */
  private async live(name: string, life: (terminal: Terminal, dice: Dice) => Promise<void>): Promise<void> {
    const terminal = await Terminal.switchOn(this.profile, this.office.url, !this.online);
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

  /** The first kill comes right after the login. Without its cache no browser could start offline. */
  private async logIn({ page }: Terminal): Promise<void> {
    await page.goto('/');
    await keptOffline(page);
    await signIn(page, 'manager', { outlet: 'Kitchen' });
  }

  /** Of six kills one hits the start, two come at any time of the work, and three are aimed at a write. */
  private async workUntilKilled(terminal: Terminal, dice: Dice): Promise<void> {
    const waiter = new Waiter(terminal.page, this, dice);
    const aim = dice.pick(['start', 'work', 'work', 'write', 'write', 'write'] as const);
    const delay = dice.below({ start: START_MS, work: LONGEST_WORK_MS, write: DELICATE_MS }[aim]);
    let timer: NodeJS.Timeout | undefined;
    const killSoon = () => (timer ??= setTimeout(() => void terminal.kill(), delay));
    let spared = dice.below(6);
    if (aim === 'start') killSoon();
    if (aim === 'write') waiter.onDelicateMoment = () => void (spared-- || killSoon());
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

  private async compare({ page }: Terminal, dice: Dice): Promise<void> {
    const waiter = new Waiter(page, this, dice);
    await waiter.resume();
    await waiter.synchronise();
    const folios = await this.office.demo<Folio[]>('table/folio');
    this.counts['orders'] = folios.length;
    const faults = this.ledger.compare(folios);
    if (faults.length) throw new Error(faults.join('\n'));
  }
}
