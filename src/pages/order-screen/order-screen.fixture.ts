/*
 * Drives the real order screen page in a browser test, from sign-in to saving and answering
 * dialogs. A Counter is made from a till, then open builds the page, and the other steps act on
 * that page or on the services behind it. Steps that need the page, such as add, turnTo and press,
 * work only after open. Orders, settings and recorded requests are reached through the same till.
 */
import type { Provider } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import type { IonNav } from '@ionic/angular';
import { page } from 'vitest/browser';
import { EventBus } from '../../core/event-bus.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { ItemService } from '../../order/items/item.service.ts';
import { requestsTo, Till } from '../../testing/till.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { OrderSwitch } from './open-orders/order-switch.service.ts';
import { OrderscreenPage } from './order-screen.page.ts';

/** The whole order screen on a signed-in till. */
export class Counter {
  till!: Till;
  private fixture!: ComponentFixture<OrderscreenPage>;

  static async signIn(user = 'manager', providers: Provider[] = []): Promise<Counter> {
    return Counter.at(await Till.open(user, providers));
  }

  static async at(till: Till): Promise<Counter> {
    const counter = new Counter();
    await page.viewport(1280, 800);
    counter.till = till;
    // Answers each change of root page with success but does nothing, so the screen under test
    // stays in place when the code navigates away.
    const stackThatStays = { setRoot: () => Promise.resolve(true) };
    TestBed.inject(NavigatorService).attach(stackThatStays as unknown as IonNav);
    return counter;
  }

  get order(): OrderRecord {
    return TestBed.inject(ItemService).order;
  }

  /** Opens the screen anew, with a new take-away order unless one is given. */
  async open(order?: OrderRecord): Promise<this> {
    // The old page goes first, so that its cleanup, such as letting go of its order locks, runs
    // before the new page takes its order.
    this.fixture?.destroy();
    this.fixture = TestBed.createComponent(OrderscreenPage);
    (this.fixture.nativeElement as HTMLElement).classList.add('ion-page');
    // Has to be set before the first change detection, which initialises the page.
    this.fixture.componentInstance.orderInfo = order ?? (await this.till.orderOp.initNewOrder(2));
    this.fixture.autoDetectChanges();
    // No Ionic stack shows the page here, so its enter hook is called by hand.
    this.fixture.componentInstance.ionViewDidEnter();
    // Later steps look up items, so this waits until a tile is drawn.
    await expect.poll(() => document.querySelector('.tile')).toBeTruthy();
    return this;
  }

  async savedOrder(): Promise<OrderRecord> {
    return this.till.save(await this.till.take());
  }

  async add(sku = '132'): Promise<void> {
    const items = TestBed.inject(ItemService);
    // The sku must exist among the loaded items; an unknown one passes undefined on.
    await items.addItem(items.findBySku(sku)!);
    this.fixture.detectChanges();
  }

  turnTo({ guestdata }: OrderRecord): Promise<void> {
    // OrderSwitch isn't provided in root, so it is taken from the page's injector, which gives the
    // instance the page works with.
    return this.fixture.debugElement.injector.get(OrderSwitch).loadOrder(guestdata);
  }

  press(name: string): Promise<void> {
    return page
      .elementLocator(document.querySelector('order-action-buttons')!)
      .getByRole('button', { name })
      .click();
  }

  /** Resolves once the screen is through with a save. */
  saveEnded(): Promise<unknown> {
    // Call this before the save is started: an event that has already passed isn't seen, and the
    // promise would stay open.
    return new Promise((resolve) => TestBed.inject(EventBus).subscribe('electron:ordersaved', resolve));
  }

  /**
   * Takes the codes parted by single spaces: 'A B' is stored as the JSON text of a list with A and
   * B. A user must be signed in.
   */
  setPrivileges(codes: string): void {
    const user = this.till.storage.read('userSetting')!;
    const privilege = JSON.stringify({ privileges: codes.split(' ') });
    this.till.storage.add('userSetting', { ...user, sysdefined: 0, privilege });
  }

  /**
   * The islock values sent for this order, in the order of the recorded requests: [1, 0] means
   * locked, then released.
   */
  async lockCalls({ guestdata }: OrderRecord): Promise<number[]> {
    const calls = await requestsTo<{ foliounkid: string; islock: number }>('frontservice/updatelockGuest');
    return calls
      .filter((call) => call.foliounkid === guestdata.foliounkid)
      .map((call) => Number(call.islock));
  }
}

/** Presses a button of the dialog that says this. */
export async function answer(question: string, name: string): Promise<void> {
  const dialog = page.getByRole('dialog').or(page.getByRole('alertdialog')).filter({ hasText: question });
  await dialog.getByRole('button', { name, exact: true }).click();
  // Waits for the dialog to go, so that the next step doesn't meet it while it closes.
  await expect.poll(() => dialog.elements()).toEqual([]);
}
