import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { panel, tapTable } from '../e2e/floor-steps.ts';
import { answer, foliosWith, orderSide, press } from '../e2e/order-steps.ts';
import { button, field, signIn } from '../e2e/steps.ts';
import { openFromMenu } from '../e2e/summary-steps.ts';
import { notPrinted } from '../e2e/till-steps.ts';
import { isOwnPosting } from '../src/order/engine/settlement/tenders.ts';
import type { Books } from './books.ts';
import type { Dice } from './dice.ts';
import { expect, hasCome, PATIENCE_MS } from './expect.ts';
import type { Job, Place } from './job.ts';
import { JOBS } from './jobs/index.ts';
import { type Items, PAID, type StoredFolio } from './ledger.ts';
import { Reloaded, saveRestored, saveWhatIsLeft } from './left-over.ts';
import { answerNotices, objectionOn, readAlert } from './notices.ts';
import type { PaidFolio } from './payments.ts';
import type { PrintTill } from './print-till.ts';
import { readSheet, type Shown } from './sheet.ts';

const LATEST_RELOAD_MS = 500;

const FAULTY_PATHS = [
  'order/save',
  'order/saveall',
  'order/get',
  'order/void',
  'order/save_splite_merge_transfer',
  'frontservice/gettableguestlist',
  'frontservice/updateGuestTransfer',
  'appdevice/updatecounter',
];
const FAULTS = ['lose-request', 'lose-reply', 'delay', 'twice'];
/** By then, a terminal no longer waits for a fiscal printer. */
const LATE_MS = 17_000;
const CHANGED_ELSEWHERE = 'changed on another terminal';
/** A bill that was left with changes takes none of them any more. */
const DAY_CLOSED = 'The day of this order is already closed';
/** The hotel has charged its guest for it a moment ago. */
const ON_A_ROOM = 'has already been posted to room';
/** The browser build keeps no order on the device. */
const UNSAVED = /save it again|has not got this. Try again/;
/** A killed terminal had the order open. */
const LOCKED = /Do you want to unlock it\?/;

/** A room may have been charged. */
const IN_DOUBT = "Check the guest's bill";

const CASH_BACK = /([\d.]+) back in cash: why\?/;

/** What outlives a terminal's kills. */
export interface Evening {
  /** In the browser build, nobody works without a line. */
  readonly platform: 'electron' | 'web';
  readonly office: BackOffice;
  readonly books: Books;
  /** The login, and the name that the screen shows. */
  readonly user: { login: string; name: string };
  /** Only this terminal serves these. */
  readonly ownTables: readonly string[];
  readonly ownRooms: readonly string[];
  readonly sharedTables: readonly string[];
  /** Through which this terminal prints, if it has no printers of its own. */
  readonly printTill?: PrintTill;
  online: boolean;
  /** Where it takes orders to take away, in place of the floor. */
  atCounter: boolean;
  /** An order of a hotel's guest may be on the screen, or have been left there unsaved. */
  atRooms: boolean;
  /** An order of "Order summary" may be, whatever its kind. */
  atSummary: boolean;
  /** His shift has ended, or perhaps is about to: he may have to sign in again. */
  mayBeOut: boolean;
  /** The outlet's day was closed while this terminal was off. */
  isOnOldDay: boolean;
  count(event: string): void;
}

/** Works by touch, one job after the other, and believes only what the screen shows. */
export class Waiter {
  readonly page: Page;
  readonly evening: Evening;
  readonly dice: Dice;
  /** One that isn't answered by itself. */
  readonly alert: Locator;
  /** The one that was tapped last, and the orders in its panel. */
  table = '';
  cards: Shown[] = [];
  /** What he has done in this life, for whoever looks into a fault. */
  readonly done: string[] = [];
  /** Of those that tell what a hotel or the tax office has done. */
  noticesRead = 0;
  /** Called just before the application has something to write. */
  onDelicateMoment?: () => void;
  /** Its first table. */
  readonly floor: Locator;
  readonly guestForm: Locator;
  private reloadAt = Infinity;

  constructor(page: Page, evening: Evening, dice: Dice) {
    this.page = page;
    this.evening = evening;
    this.dice = dice;
    this.floor = page.locator('page-dinein .table-tile').first();
    this.guestForm = page.locator('order-information');
    this.alert = objectionOn(page);
  }

  get isWeb(): boolean {
    return this.evening.platform === 'web';
  }

  get login(): string {
    return this.evening.user.login;
  }

  /** Starts the application, which must still know its user, and saves what it has brought back. */
  async start(): Promise<void> {
    await answerNotices(this);
    await this.page.goto('/');
    await this.resume();
  }

  /** Also when the page is reloaded once more meanwhile. */
  private async resume(): Promise<void> {
    try {
      await saveWhatIsLeft(this);
    } catch (error) {
      if (!(error instanceof Reloaded)) throw error;
      await this.resume();
    }
  }

  async work(): Promise<never> {
    for (;;) {
      try {
        if (this.dice.oneIn(4) && !this.isWeb) await this.setOnline(!this.evening.online);
        if (this.dice.oneIn(4)) await this.spoil(this.dice.pick(FAULTY_PATHS), FAULTS);
        if (!this.evening.atCounter) await this.onFloor();
        // Who closes the only order of the screen has left it.
        else if (!(await field(this.page, 'Item code').isVisible())) await this.goToCounter();
        await this.do(this.evening.atCounter ? 'counter' : 'floor');
      } catch (error) {
        if (!(error instanceof Reloaded)) throw error;
        await this.resume();
      }
    }
  }

  /** To be called right before a tap that writes: this is when kills and reloads come. */
  takeRisk(): void {
    if (this.dice.oneIn(8)) this.reloadAt = Date.now() + this.dice.below(LATEST_RELOAD_MS);
    this.onDelicateMoment?.();
  }

  /** Draws one of the jobs that can be done here, if there is one. */
  async do(place: Place): Promise<void> {
    const fitting: Job[] = [];
    for (const job of JOBS) if (job.at === place && (await (job.fits?.(this) ?? true))) fitting.push(job);
    if (!fitting.length) return;
    let drawn = this.dice.below(fitting.reduce((sum, { weight }) => sum + weight, 0));
    const job = fitting.find(({ weight }) => (drawn -= weight) < 0)!;
    this.done.push(job.name);
    await job.do(this);
  }

  /** Lets everything go up, as it does when the network comes back. */
  async synchronise(): Promise<void> {
    const status = this.page.getByRole('button', { name: /^Status/ });
    await this.evening.office.demo('faults', undefined, 'DELETE');
    if (this.isWeb) return;
    await this.setOnline(false);
    await expect(status).toHaveAccessibleName(/Offline/);
    await this.setOnline(true);
    await expect(status).toHaveAccessibleName(/^Status: (Online|Own numbers)$/);
  }

  /** Answers what is asked right now. */
  async lookUp(): Promise<void> {
    await expect(this.page.locator('ion-app')).toBeVisible();
  }

  /** What the till wasn't there for. A terminal with printers of its own has nothing of the kind. */
  async printMissing(): Promise<void> {
    const notice = notPrinted(this.page);
    if (!this.evening.printTill || !(await notice.isVisible())) return;
    this.count('printed later');
    // It may have heard from the till meanwhile.
    await this.tapIfThere(button(notice, 'Print'));
  }

  async goToCounter(): Promise<void> {
    this.evening.atCounter = true;
    await this.open(field(this.page, 'Item code'), () => openFromMenu(this.page, 'Take away'));
    await saveRestored(this);
  }

  async goToRooms(): Promise<void> {
    this.evening.atRooms = true;
    await openFromMenu(this.page, 'Room service');
    const again = button(this.page, 'Try again');
    const [first] = this.evening.ownRooms;
    await expect(async () => {
      await this.tapIfThere(again);
      await expect(this.room(first)).toBeVisible({ timeout: 3000 });
    }).toPass({ timeout: PATIENCE_MS });
  }

  room(name: string): Locator {
    return this.page.locator('page-room-service').getByRole('group', { name, exact: true });
  }

  async goToFloor(): Promise<void> {
    await this.page.goto('/');
    await this.onFloor();
    // Until then, a kill may bring back what was saved there last.
    this.evening.atCounter = false;
    this.evening.atRooms = false;
    this.evening.atSummary = false;
  }

  async signIn(): Promise<void> {
    if (!this.evening.online) await this.setOnline(true);
    await signIn(this.page, this.login, { outlet: 'Kitchen' });
    await this.onFloor();
  }

  async onFloor(): Promise<void> {
    await expect(this.floor).toBeVisible();
    await expect(this.page.locator('ion-modal, .screen-shield')).toHaveCount(0);
  }

  /** Taps until it stands there: a tap may be lost, or wait in vain for what it has brought. */
  async open(dialog: Locator, tap: () => Promise<void>): Promise<void> {
    await expect(async () => {
      if (!(await dialog.isVisible())) await tap();
      await expect(dialog).toBeVisible({ timeout: 20_000 });
    }).toPass({ timeout: 2 * PATIENCE_MS });
  }

  /** Taps what may go by itself at any moment. False if it has. */
  async tapIfThere(offer: Locator): Promise<boolean> {
    const isThere = () => this.lookUp().then(() => offer.isVisible());
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end;) {
      // A notice that has just come hides it, too.
      if (!(await isThere()) && !(await isThere())) return false;
      const isTapped = offer.tap({ timeout: 20_000 }).then(
        () => true,
        () => false,
      );
      if (await isTapped) return true;
    }
    throw new Error(`Something lies on ${String(offer)}.`);
  }

  /** Its panel or, if it has no order any more, the form for new guests. */
  async openTable(table: string): Promise<void> {
    await this.open(panel(this.page).or(this.guestForm).first(), () => tapTable(this.page, table));
  }

  /** The orders of a table, from the floor and back. `seen` looks at the rest of the panel. */
  async lookAt(table: string, seen?: () => Promise<void>): Promise<Shown[]> {
    const tile = this.page.locator('floor-tiles').getByRole('group', { name: table, exact: true });
    if (!(await tile.innerText()).includes('Running')) return [];
    await this.openTable(table);
    const sheets = await this.readCards();
    await seen?.();
    await this.closePanel();
    await this.onFloor();
    return sheets;
  }

  /** Or the form for new guests, which a tap brings if the last order has just gone. The panel may have gone by itself, too. */
  async closePanel(): Promise<void> {
    await this.tapIfThere(button(panel(this.page).or(this.guestForm), 'Close').first());
  }

  /** In the open panel of a table, behind what its guests have asked for by phone. It goes with the table's last order. */
  async readCards(): Promise<Shown[]> {
    const cards = panel(this.page).locator('order-card');
    const running = panel(this.page).getByRole('tab', { name: /^Running/ });
    // An order that couldn't be read is an alert.
    const others = panel(this.page).locator('[role=alert], .note');
    const closed = this.page.locator('ion-app:not(:has(table-action))');
    const read = () => expect(cards.or(others).or(closed).first()).toBeVisible();
    await read();
    if (await running.isVisible()) {
      await this.tapIfThere(running);
      await expect(panel(this.page).locator('pending-orders')).toHaveCount(0);
      await read();
    }
    return Promise.all((await cards.all()).map(readSheet));
  }

  /** With an order on the screen: a few changes to it, and then away. It goes by itself if its room has paid it meanwhile. */
  async finishOrder(): Promise<void> {
    for (let changes = this.dice.below(4); changes > 0 && (await this.hasOrder()); changes--)
      await this.do('order');
    if (await this.hasOrder()) await this.do('leaving');
    else this.count('left by themselves');
  }

  async hasOrder(): Promise<boolean> {
    return Object.keys((await this.read()).items).length > 0;
  }

  /** For a while. */
  async isIdle(): Promise<boolean> {
    const work = this.page.locator('ion-modal:not(:has(settlement)), .screen-shield');
    for (let looks = 0; looks < 10; looks++, await setTimeout(200)) if (await work.count()) return false;
    return true;
  }

  /** With an order that was just recalled, or whose recall was refused. */
  async carryOn(): Promise<void> {
    const takesOver = this.dice.oneIn(2);
    const lines = this.page.locator('order-detail .order-line').first();
    await expect(lines.or(this.alert).first()).toBeVisible();
    const unlock = button(this.alert, 'Unlock');
    if (takesOver && (await unlock.isVisible())) {
      await this.acknowledge('Unlock');
      await expect(lines.or(this.alert).first()).toBeVisible();
    }
    if (await this.alert.isVisible()) {
      this.count('locked');
      return void (await this.acknowledge());
    }
    this.count('recalls');
    this.evening.books.orders.recalled(this.login, await this.read());
    await this.finishOrder();
  }

  /**
   * Taps what makes the screen leave the order, which confirms that `items` are stored. False if the other terminal
   * was quicker, and this one's changes are given up. `inDoubt` leaves it otherwise when a hotel hasn't answered.
   */
  async leaveOrder(
    items: Items,
    tap: () => Promise<unknown>,
    inDoubt?: () => Promise<unknown>,
  ): Promise<boolean> {
    const { page } = this;
    const sheet = await this.read();
    const [dish] = Object.keys(sheet.items);
    const hasLeft = async () => !(dish in (await this.read()).items);
    const attempt = this.evening.books.orders.attempt(this.login, sheet, { ...sheet, items });
    if (this.dice.oneIn(4)) await this.disturb();
    this.takeRisk();
    // What is paid may leave by itself, right under his finger.
    const tapAway = () =>
      tap().catch(async (failure: unknown) => {
        if (!(await hasLeft())) throw failure;
      });
    await tapAway();
    let { noticesRead } = this;
    const isOver = async () => {
      // A hotel has refused the payment, or given no answer.
      if (this.noticesRead > noticesRead && (await this.isIdle()) && !(await hasLeft())) {
        noticesRead = this.noticesRead;
        await tapAway();
      }
      if (await this.cashQuestion.isVisible()) attempt.becomes(await this.giveCashBack({ ...sheet, items }));
      return (await hasLeft()) || this.alert.isVisible();
    };
    let refusal = '';
    while (!refusal) {
      await this.until(isOver);
      if (await hasLeft()) {
        attempt.told();
        return true;
      }
      refusal = await this.acknowledge();
    }
    if (UNSAVED.test(refusal)) {
      this.count('saved again');
      // What was paid may wait on the order for its next save.
      const { isPaid } = await this.read();
      return this.leaveOrder(items, isPaid ? () => press(page, 'Save') : tap, inDoubt);
    }
    if (inDoubt && refusal.includes(IN_DOUBT)) {
      await inDoubt();
      return false;
    }
    const isTooLate =
      refusal.includes(CHANGED_ELSEWHERE) ||
      (refusal.includes(DAY_CLOSED) && (await this.isOver(dish))) ||
      (refusal.includes(ON_A_ROOM) && (await this.isPostedElsewhere(sheet.items)));
    if (!isTooLate) throw new Error(`A save was refused: ${refusal}`);
    attempt.refused();
    const close = button(this.page.locator('settlement'), 'Close');
    if (await close.isVisible()) await close.tap();
    this.count('outdated');
    await press(page, 'Close');
    await answer(page, 'Yes');
    await this.until(hasLeft);
    return false;
  }

  /** Whether the day of the order with this dish has been closed. */
  private async isOver(dish: string): Promise<boolean> {
    const { office, books } = this.evening;
    return (await foliosWith(office, dish)).some((folio) => books.night.isOver(folio as StoredFolio));
  }

  /** Whether somebody else has posted the order with these dishes to a room. */
  private async isPostedElsewhere(items: Items): Promise<boolean> {
    const { office } = this.evening;
    const [{ userunkid }] = await office.demo<{ userunkid: string }[]>(`table/user?username=${this.login}`);
    const orders = (await office.demo<PaidFolio[]>('table/folio')).filter(({ orderdata }) =>
      orderdata.some(({ product_name }) => product_name in items),
    );
    return orders.some(({ paymentdata }) =>
      paymentdata.some((line) => isOwnPosting(line) && line.userunkid !== userunkid),
    );
  }

  private get cashQuestion(): Locator {
    return this.page.getByRole('dialog').filter({ hasText: CASH_BACK });
  }

  /** The bill costs less than was paid. Gives the order without that money. */
  private async giveCashBack(order: Shown): Promise<Items> {
    const { items } = order;
    const { books, office } = this.evening;
    const [, amount] = CASH_BACK.exec(await this.cashQuestion.innerText())!;
    await books.payments.correct(this.login, order, office);
    books.orders.oneLess(this.login, items, PAID);
    await this.cashQuestion.getByRole('option').first().tap();
    await this.cashQuestion.waitFor({ state: 'detached' });
    this.count('cash given back');
    return { ...items, [PAID]: items[PAID]! - Number(amount) };
  }

  count(event: string): void {
    this.done.push(event);
    this.evening.count(event);
  }

  /**
   * Presses a button of the alert, which may be on its way, and gives what it has said: nothing if it has gone. Without a
   * `reply`, he leaves it at that.
   */
  async acknowledge(reply?: string): Promise<string> {
    let message = '';
    // What may be asked at any time is answered by itself, also when it has come on top of this.
    for (const end = Date.now() + PATIENCE_MS; !message && (await hasCome(this.alert, 10_000));) {
      if (Date.now() > end)
        throw new Error(`Something lies on the question that "${reply ?? 'OK'}" answers.`);
      message = await readAlert(this.alert, (words) => reply ?? (LOCKED.test(words) ? 'Cancel' : 'OK'));
      await this.lookUp();
    }
    return message;
  }

  /** The order on the screen. Without one it has no items. */
  read(): Promise<Shown> {
    return readSheet(orderSide(this.page));
  }

  /** All waiting for the application to finish something goes through here. Something else may be asked first. */
  async until(holds: () => Promise<boolean>): Promise<void> {
    const isOver = () => this.lookUp().then(holds);
    for (const end = Date.now() + PATIENCE_MS; !(await isOver()); await setTimeout(30)) {
      if (Date.now() > end) throw new Error('Nothing happens any more.');
      if (Date.now() < this.reloadAt) continue;
      this.reloadAt = Infinity;
      this.count('reloads');
      await this.page.reload();
      throw new Reloaded();
    }
  }

  async setOnline(online: boolean): Promise<void> {
    if (online) this.takeRisk();
    else this.count('outages');
    this.evening.online = online;
    await this.page.context().setOffline(!online);
  }

  /** What must not happen twice is sent once, so it isn't doubled here. */
  async spoil(path: string, kinds = FAULTS.filter((kind) => kind !== 'twice')): Promise<void> {
    const { dice, evening, login: user } = this;
    this.count('faults');
    const fault = { path, kind: dice.pick(kinds), times: 1 + dice.below(6), ms: dice.below(600), user };
    await evening.office.demo('faults', fault);
  }

  /** A hotel or the tax office refuses whoever asks next, is late, or gives no answer. */
  async disturb(): Promise<void> {
    const { dice, evening } = this;
    this.count('neighbours disturbed');
    const fault = {
      path: dice.pick(evening.books.outsiders.paths),
      kind: dice.pick(['lose-request', 'lose-reply', 'delay', 'http']),
      times: 1 + dice.below(2),
      ms: dice.oneIn(3) ? LATE_MS : dice.below(600),
    };
    await evening.office.demo('faults', fault);
  }
}
