import { expect as quickExpect, type Locator, type Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { panel, tapTable } from '../e2e/floor-steps.ts';
import { answer, dialog, menuSide, pick, press, strip, tapItem, typeOnKeypad } from '../e2e/order-steps.ts';
import { chooseTender, openSettlement, payButton, settlement, tender } from '../e2e/settlement-steps.ts';
import { button } from '../e2e/steps.ts';
import { openFromMenu } from '../e2e/summary-steps.ts';
import type { Dice } from './dice.ts';
import { type Items, type Ledger, MARK, PAID, type Sheet, sumOf } from './ledger.ts';

const expect = quickExpect.configure({ timeout: 20_000 });

const DISHES = ['Greek salad', 'Tuna niçoise'];
const FAULTY_PATHS = [
  'order/save',
  'order/saveall',
  'order/get',
  'order/save_splite_merge_transfer',
  'frontservice/gettableguestlist',
  'appdevice/updatecounter',
];
/** Asked when an order comes back with its payment. */
const NOTHING_DUE = 'Nothing is due';
const CHANGED_ELSEWHERE = 'changed on another terminal';
/** A part payment whose dialog was cut off. */
const INTERRUPTED = /(Cash|Card) [\d.]+(,|:)/;

/** What outlives a terminal's kills. */
export interface Evening {
  readonly office: BackOffice;
  readonly ledger: Ledger;
  /** The login, and the name that the screen shows. */
  readonly user: { login: string; name: string };
  /** Only this terminal serves and splits these. */
  readonly ownTables: readonly string[];
  readonly sharedTables: readonly string[];
  online: boolean;
  /** Where it takes orders to take away, in place of the floor. */
  atCounter: boolean;
  count(event: string): void;
}

/** Works on the floor and the order screen by touch, and believes only what they show. */
export class Waiter {
  private readonly page: Page;
  private readonly evening: Evening;
  private readonly dice: Dice;
  private readonly floor: Locator;
  private readonly alert: Locator;
  /** Called just before the application has something to write. */
  onDelicateMoment?: () => void;

  constructor(page: Page, evening: Evening, dice: Dice) {
    this.page = page;
    this.evening = evening;
    this.dice = dice;
    this.floor = page.locator('page-dinein .table-tile').first();
    this.alert = page.locator('alert-modal');
  }

  /** Starts the application, which must still know its user, and saves what it has brought back. */
  async resume(): Promise<void> {
    const told = this.alert.filter({ hasText: INTERRUPTED });
    await this.page.addLocatorHandler(told, () => button(told, 'OK').tap());
    await this.page.goto('/');
    const login = this.page.locator('page-login');
    await expect(this.floor.or(login).first()).toBeVisible();
    if (await login.isVisible()) throw new Error('The session was lost.');
    await expect(button(this.page, this.evening.user.name)).toBeVisible();
    await this.onFloor();
    for (const left = this.page.locator('.chip.unsaved').first(); await left.isVisible();) {
      await left.tap();
      await this.saveRestored();
      await this.onFloor();
    }
    if (this.evening.atCounter) await this.goToCounter();
  }

  async work(): Promise<never> {
    if (!this.evening.atCounter && this.dice.oneIn(4)) await this.goToCounter();
    else if (this.evening.atCounter && !this.dice.oneIn(4)) await this.leaveCounter();
    for (;;) {
      if (this.dice.oneIn(4)) await this.setOnline(!this.evening.online);
      if (this.dice.oneIn(4)) await this.spoilRequests();
      if (!this.evening.atCounter) await this.serveTable();
      else await (this.dice.below(5) < 2 ? this.addToTakeAway() : this.takeOrder());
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

  private async goToCounter(): Promise<void> {
    this.evening.atCounter = true;
    await openFromMenu(this.page, 'Take away');
    await this.saveRestored();
  }

  private async leaveCounter(): Promise<void> {
    this.evening.atCounter = false;
    await this.page.goto('/');
    await this.onFloor();
  }

  private async onFloor(): Promise<void> {
    await expect(this.floor).toBeVisible();
    await expect(this.page.locator('ion-modal, .screen-shield')).toHaveCount(0);
  }

  /** One order after the other comes onto the screen. */
  private async saveRestored(): Promise<void> {
    const tile = menuSide(this.page).locator('.tile').first();
    const unlock = button(this.alert, 'Unlock');
    await expect(tile.or(unlock).first()).toBeVisible();
    if (await unlock.isVisible()) {
      // The other terminal has opened the order since the kill.
      await this.acknowledge('Unlock');
      await expect(tile).toBeVisible();
    }
    for (let sheet = await this.read(); sheet.mark; sheet = await this.read()) {
      this.evening.count('restored');
      this.evening.ledger.restored(this.evening.user.login, sheet);
      await this.finish('Save');
    }
    // A table that was seated without an order.
    if (!this.evening.atCounter && !(await this.floor.isVisible())) await press(this.page, 'Close');
  }

  private async serveTable(): Promise<void> {
    const { dice, page, evening } = this;
    const isShared = dice.oneIn(3);
    const name = dice.pick(isShared ? evening.sharedTables : evening.ownTables);
    const [which, splits] = [dice.below(1000), dice.oneIn(2)];
    const guestForm = page.locator('order-information');
    await this.onFloor();
    await tapTable(page, name);
    await expect(panel(page).or(guestForm).first()).toBeVisible();
    if (await guestForm.isVisible()) {
      await answer(page, 'Save');
      await expect(menuSide(page).locator('.tile').first()).toBeVisible();
      return this.takeOrder();
    }
    const cards = panel(page).locator('order-card');
    // The other terminal's order, after a lost request.
    const unread = panel(page).getByRole('alert');
    await expect(cards.or(unread).first()).toBeVisible();
    if (!(await cards.count())) return answer(page, 'Close');
    const card = cards.nth(which % (await cards.count()));
    const isHalf = (await card.innerText()).includes('/2');
    if (splits && evening.online && !isShared && (await cards.count()) === 1 && !isHalf) return this.split();
    await button(card, 'Recall').tap();
    await this.carryOn();
    if (await panel(page).isVisible()) await answer(page, 'Close');
  }

  private async split(): Promise<void> {
    await button(panel(this.page), 'Split').tap();
    await expect(this.alert).toBeVisible();
    if (await button(this.alert, 'Split').isVisible()) {
      await button(this.alert, 'Split').tap();
      await pick(this.page, 'Split equally');
      this.onDelicateMoment?.();
      await pick(this.page, 'Split equally in 2');
      await expect(panel(this.page).and(this.page.locator(':visible')).or(this.alert)).toHaveCount(0);
      this.evening.count('splits');
    }
    if (await this.alert.isVisible()) await this.acknowledge();
    if (await panel(this.page).isVisible()) await answer(this.page, 'Close');
  }

  private async takeOrder(): Promise<void> {
    await tapItem(this.page, 'Salads', MARK);
    await typeOnKeypad(this.page, String(this.evening.ledger.open(this.evening.user.login)));
    await this.addDishes(this.dice.below(3));
    await this.finish(this.dice.pick(['Save', 'Save', 'Save', 'Save', 'Quick pay', 'Settle'] as const));
  }

  private async addToTakeAway(): Promise<void> {
    const choice = this.dice.below(1000);
    const labels = (await strip(this.page).locator('button:not(.active)').allInnerTexts()).sort();
    if (!labels.length) return;
    // A synchronisation may take a paid order out of the strip at any moment.
    const chip = strip(this.page).getByTitle(labels[choice % labels.length].trim(), { exact: true });
    if (await succeeds(chip.first().tap({ timeout: 2000 }))) await this.carryOn();
  }

  /** Adds to the order that was just recalled, or pays it. */
  private async carryOn(): Promise<void> {
    const { dice, evening } = this;
    const [dishes, pays, takesOver] = [dice.below(3), dice.oneIn(2), dice.oneIn(2)];
    const how = dice.pick(['Quick pay', 'Settle'] as const);
    const lines = this.page.locator('order-detail .order-line').first();
    await expect(lines.or(this.alert).first()).toBeVisible();
    const unlock = button(this.alert, 'Unlock');
    if (takesOver && (await unlock.isVisible())) {
      await this.acknowledge('Unlock');
      await expect(lines.or(this.alert).first()).toBeVisible();
    }
    if (await this.alert.isVisible()) {
      evening.count('locked');
      return void (await this.acknowledge((await unlock.isVisible()) ? 'Cancel' : 'OK'));
    }
    const sheet = await this.read();
    evening.count('recalls');
    evening.ledger.recalled(evening.user.login, sheet);
    const isPaid = await this.page.getByRole('button', { name: /^Quick pay 0.00/ }).isVisible();
    if (!sheet.isHalf && !isPaid) await this.addDishes(dishes || Number(!pays));
    await this.finish((pays || sheet.isHalf) && !isPaid ? how : 'Save');
  }

  private async addDishes(count: number): Promise<void> {
    for (let added = 0; added < count; added++) {
      const dish = this.dice.pick(DISHES);
      const wanted = ((await this.read()).items[dish] ?? 0) + 1;
      await tapItem(this.page, 'Salads', dish);
      await this.until(async () => (await this.read()).items[dish] === wanted);
    }
  }

  /** The screen confirms a save by leaving the order. */
  private async finish(how: 'Save' | 'Quick pay' | 'Settle'): Promise<void> {
    const { page, evening } = this;
    const sheet = await this.read();
    const hasLeft = async () => (await this.read()).mark !== sheet.mark;
    if (how === 'Settle') await this.payPart();
    const items = how === 'Save' ? sheet.items : { ...sheet.items, [PAID]: sheet.total };
    const { told, refused } = evening.ledger.attempt(evening.user.login, { ...sheet, items });
    this.onDelicateMoment?.();
    if (how === 'Save') await press(page, 'Save');
    else if (how === 'Settle') await payButton(page).tap();
    else await page.getByRole('button', { name: /^Quick pay/ }).tap();
    const objection = this.alert.filter({ hasNotText: NOTHING_DUE }).filter({ hasNotText: INTERRUPTED });
    await this.until(async () => {
      // Also puts away the news of an interrupted payment, which may come up right now.
      await expect(page.locator('ion-app')).toBeVisible();
      if (await this.alert.getByText(NOTHING_DUE).isVisible()) await this.acknowledge('Yes');
      return (await hasLeft()) || objection.isVisible();
    });
    if (await hasLeft()) {
      told();
      return evening.count({ Save: 'saves', 'Quick pay': 'quick pays', Settle: 'settlements' }[how]);
    }
    const refusal = await this.acknowledge();
    if (!refusal.includes(CHANGED_ELSEWHERE)) throw new Error(`A save was refused: ${refusal}`);
    refused();
    evening.count('outdated');
    await press(page, 'Close');
    await answer(page, 'Yes');
    await this.until(hasLeft);
  }

  /** A little in cash; the rest stands ready to be paid by card. */
  private async payPart(): Promise<void> {
    await openSettlement(this.page);
    await tender(this.page, '1');
    await payButton(this.page).tap();
    await expect(button(settlement(this.page), 'Save')).toBeVisible();
    await chooseTender(this.page, 'Bank');
    await this.page.getByRole('option', { name: 'Card', exact: true }).tap();
    // The settlement beneath has a "Save" too.
    await expect(dialog(this.page)).toContainText('Payment details');
    await answer(this.page, 'Save');
    await expect(settlement(this.page).locator('.trail')).toContainText('Card');
  }

  private async setOnline(online: boolean): Promise<void> {
    if (online) this.onDelicateMoment?.();
    else this.evening.count('outages');
    this.evening.online = online;
    await this.page.context().setOffline(!online);
  }

  private async spoilRequests(): Promise<void> {
    const { dice, evening } = this;
    const [path, kind] = [dice.pick(FAULTY_PATHS), dice.pick(['lose-request', 'lose-reply', 'delay'])];
    const fault = { path, kind, times: 1 + dice.below(6), ms: dice.below(600), user: evening.user.login };
    evening.count('faults');
    await evening.office.demo('faults', fault);
  }

  private async acknowledge(reply = 'OK'): Promise<string> {
    const message = await this.alert.innerText();
    const shown = await this.alert.elementHandle();
    await button(this.alert, reply).tap();
    await shown?.waitForElementState('hidden');
    return message;
  }

  /** The order on the screen. Without one, its mark is 0. */
  private async read(): Promise<Sheet & { total: number }> {
    const rows = await this.page
      .locator('order-detail :is(.order-line, .total)')
      .evaluateAll((all) =>
        all.map((row): [string, string] => [
          row.ariaLabel ?? row.firstChild!.textContent!.trim().replace(/ \(.*/, ''),
          row.querySelector('.value, span')!.textContent,
        ]),
      );
    const numberOf = (name: string) => Number(rows.find(([label]) => label === name)?.[1].split('/')[0] ?? 0);
    const items: Items[] = rows
      .filter(([name]) => [MARK, PAID, ...DISHES].includes(name))
      .map(([name, value]) => {
        const [amount, divisor = 1] = value.split('/').map(Number);
        return { [name]: amount / divisor };
      });
    const isHalf = rows.some(([, value]) => value.includes('/'));
    return { mark: numberOf(MARK), isHalf, items: sumOf(items), total: numberOf('Total') };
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
