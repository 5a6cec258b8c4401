import { expect as quickExpect, type Locator, type Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { answer, lines, menuSide, press, strip, tapItem, typeOnKeypad } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import type { Dice } from './dice.ts';
import { type Items, itemsOf, type Ledger, MARK } from './ledger.ts';

const expect = quickExpect.configure({ timeout: 20_000 });

const DISHES = ['Greek salad', 'Beetroot and feta', 'Tuna niçoise'];
const FAULTY_PATHS = ['order/save', 'order/saveall', 'order/get', 'appdevice/updatecounter'];
/** Asked when an order comes back with its payment. */
const NOTHING_DUE = 'Nothing is due';
const CHANGED_ELSEWHERE = 'changed on another terminal';

/** What outlives a kill. */
export interface Evening {
  office: BackOffice;
  ledger: Ledger;
  online: boolean;
  count(event: 'saves' | 'payments' | 'recalls' | 'restored' | 'outdated' | 'outages' | 'faults'): void;
}

/** Works on the order screen by touch, and believes only what it shows. */
export class Waiter {
  private readonly page: Page;
  private readonly evening: Evening;
  private readonly dice: Dice;
  /** Called just before the application has something to write. */
  onDelicateMoment?: () => void;

  constructor(page: Page, evening: Evening, dice: Dice) {
    this.page = page;
    this.evening = evening;
    this.dice = dice;
  }

  /** Starts the application, which must still know its user, and saves what it has brought back. */
  async resume(): Promise<void> {
    await this.page.goto('/');
    const login = this.page.locator('page-login');
    await expect(menuSide(this.page).locator('.tile').or(login).first()).toBeVisible();
    if (await login.isVisible()) throw new Error('The session was lost.');
    for (let items = await this.read(); items[MARK]; items = await this.read()) {
      this.evening.count('restored');
      this.evening.ledger.checkRestored(items);
      await this.finish(false);
    }
  }

  async work(): Promise<never> {
    for (;;) {
      if (this.dice.oneIn(3)) await this.setOnline(!this.evening.online);
      if (this.dice.oneIn(4)) await this.spoilRequests();
      await (this.dice.below(5) < 2 ? this.addToOrder() : this.takeOrder());
    }
  }

  /** Lets everything go up, as it does when the network comes back. */
  async synchronise(): Promise<void> {
    const status = this.page.getByRole('button', { name: /^Status/ });
    await this.evening.office.demo('faults', undefined, 'DELETE');
    await this.setOnline(false);
    await expect(status).toHaveAccessibleName(/Offline/);
    await this.setOnline(true);
    await expect(status).toHaveAccessibleName(/^Status: (Online|Own numbers)$/);
  }

  private async takeOrder(): Promise<void> {
    await tapItem(this.page, 'Salads', MARK);
    await typeOnKeypad(this.page, String(this.evening.ledger.open()));
    await this.addDishes(this.dice.below(3));
    await this.finish(this.dice.oneIn(4));
  }

  private async addToOrder(): Promise<void> {
    const [choice, dishes, pays] = [this.dice.below(1000), this.dice.below(3), this.dice.oneIn(3)];
    const labels = (await strip(this.page).locator('button:not(.active)').allInnerTexts()).sort();
    if (!labels.length) return;
    // A synchronisation may take a paid order out of the strip at any moment.
    const chip = strip(this.page).getByTitle(labels[choice % labels.length].trim(), { exact: true });
    if (!(await succeeds(chip.first().tap({ timeout: 2000 })))) return;
    await expect(lines(this.page).or(this.alert).first()).toBeVisible();
    if (await this.alert.isVisible()) return void (await this.acknowledge());

    const items = await this.read();
    this.evening.count('recalls');
    this.evening.ledger.checkRecalled(items);
    if (this.evening.ledger.mayBePaid(items)) return this.finish(false);
    await this.addDishes(dishes || Number(!pays));
    await this.finish(pays);
  }

  private async addDishes(count: number): Promise<void> {
    for (let added = 0; added < count; added++) {
      const dish = this.dice.pick(DISHES);
      const wanted = ((await this.read())[dish] ?? 0) + 1;
      await tapItem(this.page, 'Salads', dish);
      await this.until(async () => (await this.read())[dish] === wanted);
    }
  }

  /** The screen confirms a save by leaving the order. */
  private async finish(pays: boolean): Promise<void> {
    const items = await this.read();
    const hasLeft = async () => (await this.read())[MARK] !== items[MARK];
    const confirm = this.evening.ledger.attempt(items, pays);
    this.onDelicateMoment?.();
    await (pays ? this.page.getByRole('button', { name: /^Quick pay/ }).tap() : press(this.page, 'Save'));
    await this.until(async () => {
      if (await this.alert.getByText(NOTHING_DUE).isVisible()) await this.acknowledge('Yes');
      return (await hasLeft()) || this.alert.filter({ hasNotText: NOTHING_DUE }).isVisible();
    });
    if (await hasLeft()) {
      confirm();
      return this.evening.count(pays ? 'payments' : 'saves');
    }
    const refusal = await this.acknowledge();
    if (!refusal.includes(CHANGED_ELSEWHERE)) throw new Error(`A save was refused: ${refusal}`);
    this.evening.count('outdated');
    await press(this.page, 'Close');
    await answer(this.page, 'Yes');
    await this.until(hasLeft);
  }

  private async setOnline(online: boolean): Promise<void> {
    if (online) this.onDelicateMoment?.();
    else this.evening.count('outages');
    this.evening.online = online;
    await this.page.context().setOffline(!online);
  }

  private async spoilRequests(): Promise<void> {
    const { dice } = this;
    const [path, kind] = [dice.pick(FAULTY_PATHS), dice.pick(['lose-request', 'lose-reply', 'delay'])];
    this.evening.count('faults');
    await this.evening.office.demo('faults', { path, kind, times: 1 + dice.below(6), ms: dice.below(600) });
  }

  private get alert(): Locator {
    return this.page.locator('alert-modal');
  }

  private async acknowledge(reply = 'OK'): Promise<string> {
    const message = await this.alert.innerText();
    const shown = await this.alert.elementHandle();
    await button(this.alert, reply).tap();
    await shown.waitForElementState('hidden');
    return message;
  }

  private async read(): Promise<Items> {
    const shown = await lines(this.page).evaluateAll((all) =>
      all.map((line): [string, number] => [
        line.ariaLabel!,
        Number(line.querySelector('.value')!.textContent),
      ]),
    );
    return itemsOf(shown);
  }

  private until(holds: () => Promise<boolean>): Promise<void> {
    return expect.poll(holds, { intervals: [30] }).toBe(true);
  }
}

const succeeds = (action: Promise<void>) =>
  action.then(
    () => true,
    () => false,
  );
