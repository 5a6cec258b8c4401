import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { BackOffice } from '../e2e/back-office.ts';
import { keptOffline, signIn } from '../e2e/steps.ts';
import { Privilege } from '../src/core/privileges.ts';
import { allOf, Books } from './books.ts';
import { Dice } from './dice.ts';
import { furnish } from './house.ts';
import { openToOutside } from './jobs/outside.ts';
import type { StoredFolio } from './ledger.ts';
import { readMenu } from './menu.ts';
import { PrintTill } from './print-till.ts';
import { employ, STAFF } from './staff.ts';
import { Storeman } from './storeman.ts';
import { letAllArrive, Terminal } from './terminal.ts';
import { type Evening, Waiter } from './waiter.ts';

const START_MS = 3000;
/** So many writes a life has at most, however long a busy machine takes for them. */
const MOST_WRITES = 6;
/** From just before its last write, or the network's return: until that is done, until the tickets are, or any time after. */
const LATEST_KILL_MS = { write: 300, print: 2000, work: 8000 };
const COMPARE_EVERY = 10;
/** A ticket's way from the save to the paper, also by way of a printer or a till that is asked again. */
const PAPER_MS = 45_000;
/** On a machine that is busy with other things. */
const INSTALL_MS = 120_000;
const FLOOR = '1';
const EVIDENCE = 'dist/soak';

const sharedTables = ['9'];

/** A restaurant's evening against a back office without orders. The first fault ends it with an error. */
export class Soak {
  readonly counts: Record<string, number> = {};
  private readonly office: BackOffice;
  private readonly seed: string;
  private readonly books = new Books();
  private readonly tills: Till[];
  private readonly storeman: Storeman;
  /** In every other house. */
  private readonly printTill?: PrintTill;
  private house: object = {};
  private hasFailed = false;

  constructor(office: BackOffice, seed: string, terminals = 2) {
    this.office = office;
    this.seed = seed;
    const { books, counts } = this;
    const count = (event: string) => void (counts[event] = (counts[event] ?? 0) + 1);
    this.storeman = new Storeman(`${seed}-store`, office, books.stock, count);
    if (new Dice(`${seed} printing`).oneIn(2)) this.printTill = new PrintTill(`${seed}-till`, office, count);
    const evening = { sharedTables, office, books, printTill: this.printTill, count };
    // A browser prints only through a till.
    const isOnWeb = !!this.printTill && new Dice(`${seed} web`).oneIn(2);
    this.tills = STAFF.slice(0, terminals).map((staff, index) => {
      const platform = isOnWeb && index === terminals - 1 ? 'web' : 'electron';
      return new Till(`${seed}-${index + 1}`, { ...staff, ...evening, platform });
    });
  }

  /** `compared` hears of each comparison that was passed. */
  async run(kills: number, compared?: (kills: number) => void): Promise<void> {
    const { office, tills } = this;
    await office.demo('table/folio', undefined, 'DELETE');
    const { orders, outsiders, rooms, invoices, stock, night } = this.books;
    this.house = {
      ...(await furnish(office, new Dice(`${this.seed} house`))),
      ...(await outsiders.open(office, this.seed)),
      ...rooms.open(this.seed),
      ...(await invoices.open(office, this.seed, outsiders.hasPrinter)),
      ...(await night.open(office, this.seed)),
    };
    await openToOutside(office);
    await stock.open(office);
    orders.menu = await readMenu(office);
    try {
      await this.printTill?.open();
      // Storing a whole build is much work for a busy machine.
      for (const till of tills) await till.open();
      for (let done = 0; done < kills;) {
        const next = Math.min(done + COMPARE_EVERY, kills);
        await night.fall(office);
        const lives = tills.map(async (till, index) => {
          for (let kill = done + 1 + index; kill <= next && !this.hasFailed; kill += tills.length) {
            await till.live(`life ${kill}`, (waiter, terminal) => till.workUntilKilled(waiter, terminal));
            await this.readOn();
            this.counts['kills'] = (this.counts['kills'] ?? 0) + 1;
          }
        });
        const printing = this.printTill?.comeAndGo(`life ${next}`, Promise.allSettled(lives));
        await this.together([
          ...lives,
          this.storeman.work(`life ${next}`, Math.ceil((next - done) / tills.length)),
          ...(printing ? [printing] : []),
        ]);
        if (await night.closeDay(office)) {
          for (const till of tills) till.missDay();
          await this.printTill?.missDay();
        }
        await office.demo('faults', undefined, 'DELETE');
        await letAllArrive(office);
        await this.compare(`comparison after ${next}`);
        done = next;
        compared?.(done);
      }
    } catch (fault) {
      await this.keepEvidence();
      throw fault;
    } finally {
      const all = [...tills, this.storeman, this.printTill, night].filter((one) => !!one);
      await Promise.all(all.map((one) => one.close()));
    }
  }

  /** Where one fails, the others still end their life. */
  private async together(lives: Promise<void>[]): Promise<void> {
    for (const life of lives) life.catch(() => (this.hasFailed = true));
    await Promise.allSettled(lives);
    await Promise.all(lives);
  }

  /** With all terminals alive and nothing left to send or to print. */
  private async compare(name: string, waiters: Waiter[] = []): Promise<void> {
    const { office, tills } = this;
    if (waiters.length < tills.length) {
      return tills[waiters.length].live(name, async (waiter, terminal) => {
        await waiter.start();
        if (waiter.evening.atCounter) await waiter.goToFloor();
        await this.compare(name, [...waiters, waiter]);
        // What a browser keeps of its session is written late: a kill would bring back that of the closed day.
        if (waiter.isWeb) await terminal.close();
      });
    }
    // Also of what they have just saved or given up.
    await letAllArrive(office);
    // First everybody sends, then everybody gets what the others have sent.
    for (const waiter of [...waiters, ...waiters]) await waiter.synchronise();
    for (const [subject, book] of allOf(this.books)) {
      // What differs after all that time has been looked for once more: on a busy machine, a look takes long itself.
      for (const end = Date.now() + PAPER_MS; ; await pause(1000)) {
        const isLast = Date.now() > end;
        for (const waiter of waiters) await waiter.lookUp();
        await this.readOn();
        const folios = await office.demo<StoredFolio[]>('table/folio');
        this.counts['orders'] = folios.length;
        const faults = await book.compare({ folios, office, waiters });
        if (!faults.length) break;
        if (isLast) throw new Error([subject, ...faults].join('\n'));
      }
    }
  }

  /** For whoever looks into a fault. */
  private async keepEvidence(): Promise<void> {
    const { office, tills } = this;
    const evidence = {
      'house.json': JSON.stringify(this.house, undefined, 1),
      'lives.txt': tills.flatMap(({ lives }) => lives).join('\n'),
      'kitchen.txt': this.books.kitchen.all.join('\n'),
      'receipts.txt': this.books.receipts.all.join('\n'),
      'orders.json': JSON.stringify(await office.demo('table/folio'), undefined, 1),
      'sales.json': JSON.stringify(await office.demo('table/tax_sale'), undefined, 1),
      'charges.json': JSON.stringify(await office.demo('table/hotel_charge'), undefined, 1),
      'requests.json': JSON.stringify(await office.demo('requests'), undefined, 1),
    };
    const folder = join(EVIDENCE, this.seed);
    await mkdir(folder, { recursive: true });
    for (const [name, text] of Object.entries(evidence)) await writeFile(join(folder, name), text);
  }

  private async readOn(): Promise<void> {
    for (const [, book] of allOf(this.books)) await book.readOn?.(this.office);
  }
}

/** One terminal with its waiter, from kill to kill. */
class Till {
  /** What was done in each. */
  readonly lives: string[] = [];
  private readonly seed: string;
  private readonly evening: Evening;
  private profile = '';

  constructor(
    seed: string,
    evening: Omit<Evening, 'online' | 'atCounter' | 'atRooms' | 'atSummary' | 'mayBeOut' | 'isOnOldDay'>,
  ) {
    this.seed = seed;
    const isNowhere = {
      atCounter: false,
      atRooms: false,
      atSummary: false,
      mayBeOut: false,
      isOnOldDay: false,
    };
    this.evening = { ...evening, ...isNowhere, online: true };
  }

  /** The first kill comes right after the login. Without its cache no browser could start offline. */
  async open(): Promise<void> {
    const { office, books, user, printTill, platform } = this.evening;
    this.profile = await mkdtemp(join(tmpdir(), 'soak-'));
    // It takes a manager to go on at night.
    await employ(office, user.login, FLOOR, books.night.isOpen ? [Privilege.orderAfterDayCloseHours] : []);
    await this.live('login', async ({ page }) => {
      await page.goto('/');
      await keptOffline(page, { timeout: INSTALL_MS });
      await signIn(page, user.login, {
        outlet: 'Kitchen',
        newTerminal: `Phone of ${user.login}`,
      });
      // A browser has no other way.
      if (platform === 'electron') await printTill?.serve(page);
      await printTill?.greet(page);
    });
  }

  /** Its day has been closed while it was off. */
  missDay(): void {
    this.evening.isOnOldDay = true;
  }

  close(): Promise<void> {
    return rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  /** Every life has dice of its own, so that a slower machine changes one life and not all after it. */
  async live(name: string, life: (waiter: Waiter, terminal: Terminal) => Promise<void>): Promise<void> {
    const { office, online, platform } = this.evening;
    const terminal = await Terminal.switchOn(this.profile, office.url, !online, platform);
    const waiter = new Waiter(terminal.page, this.evening, new Dice(`${this.seed} ${name}`));
    try {
      await life(waiter, terminal);
      if (terminal.errors.length) throw new Error(`Uncaught: ${terminal.errors.join('\n')}`);
    } catch (cause) {
      const path = join(EVIDENCE, `${this.seed}.png`);
      if (!terminal.killed) await terminal.page.screenshot({ path }).catch(() => undefined);
      throw new Error(`Seed ${this.seed}, ${name}: ${(cause as Error).message}`, { cause });
    } finally {
      this.lives.push(`${this.seed} ${name}: ${waiter.done.join(', ')}`);
      await terminal.kill();
    }
  }

  /** Of seven kills one hits the start, two come at any time of the work, and four are aimed at a write or a ticket. */
  async workUntilKilled(waiter: Waiter, terminal: Terminal): Promise<void> {
    const { dice } = waiter;
    const aim = dice.pick(['start', 'work', 'work', 'write', 'write', 'write', 'print'] as const);
    const delay = dice.below(aim === 'start' ? START_MS : LATEST_KILL_MS[aim]);
    let timer: NodeJS.Timeout | undefined;
    const killSoon = () => (timer ??= setTimeout(() => terminal.cutPower(), delay));
    let spared = dice.below(MOST_WRITES);
    if (aim === 'start') killSoon();
    else waiter.onDelicateMoment = () => void (spared-- || killSoon());
    const work = waiter.start().then(() => waiter.work());
    try {
      await Promise.race([work, terminal.gone]);
    } catch (error) {
      if (!terminal.killed) throw error;
    } finally {
      clearTimeout(timer);
    }
    if (!terminal.killed) throw new Error('The browser ended by itself.');
  }
}
