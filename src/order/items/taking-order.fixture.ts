import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { allClosed } from '../../testing/dialog-gestures.ts';
import { DEMO_PASSWORD, signIn } from '../../testing/sign-in.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OrderParams } from '../engine/order-params.ts';
import { blankOrder, type OrderItemLine, type OrderRecord } from '../engine/order-record.ts';
import { markedAsSaved } from '../roads/save.rules.ts';
import { storedMaster } from '../stored-master.ts';
import { ItemDialogs } from './item-dialogs.ts';
import type { ProductTile } from './item-records.ts';
import { ItemService } from './item.service.ts';
import { hasLine, type LineAction, type LineActionContext, type LineChangeResult } from './line-action.ts';
import { nextItemOrderId } from './line.rules.ts';

/** Plays the order screen: holds an order, taps products and writes the answers of line actions back. */
export class OrderScreen {
  /** The screen's own dialogs; a test says what they answer. */
  readonly dialogs = {
    openItemWizard: vi.fn<ItemDialogs['openItemWizard']>(),
    openItemGroup: vi.fn<ItemDialogs['openItemGroup']>(),
    openModifiers: vi.fn<ItemDialogs['openModifiers']>(),
  };
  items!: ItemService;
  order!: OrderRecord;

  /** At noon: breakfast is over, the happy hour hasn't begun. */
  static async open(user = 'manager', type: number = OrderTypeCode.TakeAway): Promise<OrderScreen> {
    const screen = new OrderScreen();
    TestBed.configureTestingModule({ providers: [{ provide: ItemDialogs, useValue: screen.dialogs }] });
    await signIn(user, { outlet: 'Kitchen' });
    vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(12, 0), shouldAdvanceTime: true });
    const modalCtrl = TestBed.inject(ModalService);
    onTestFinished(async () => {
      vi.useRealTimers();
      modalCtrl.dismissAllOpenModel();
      await allClosed();
    });
    screen.items = TestBed.inject(ItemService);
    screen.newOrder(type);
    await screen.items.callOnInit();
    return screen;
  }

  get lines(): OrderItemLine[] {
    return this.order.orderdata;
  }

  newOrder(type: number): void {
    this.order = blankOrder(new OrderParams(storedMaster).initOrderParams(type));
    this.items.setOrder(this.order);
  }

  product(sku: string): ProductTile {
    const product = this.items.findBySku(sku);
    if (!product) throw new Error(`${sku} is not on offer`);
    return product;
  }

  async tap(sku: string, times = 1): Promise<void> {
    await Promise.all(Array.from({ length: times }, () => this.items.addItem(this.product(sku))));
  }

  /** A line of the untaxed open item, at any price. */
  async addOpenItem(product_name: string, price: number, quantity = 1): Promise<OrderItemLine> {
    this.dialogs.openItemWizard.mockResolvedValueOnce({
      action: 'punched',
      data: { product_name, price, quantity },
    });
    await this.tap('OPENNAME');
    return this.lines[this.lines.length - 1];
  }

  /** Only the back office gives ids. */
  save(where: 'online' | 'offline' = 'online'): void {
    this.order = markedAsSaved(this.order);
    if (where === 'online') this.lines.forEach((line, index) => (line.foliodetailunkid = String(index + 1)));
    this.items.setOrder(this.order);
  }

  async act(action: LineAction, item = this.lines[0]): Promise<LineChangeResult | undefined> {
    const pending = this.items.findPendingVoid(item);
    const context: LineActionContext = {
      index: this.lines.indexOf(item),
      action,
      item,
      itemPrivileges: new Common().itemPrivileges(
        item,
        this.order.guestdata.ordertype,
        this.items.screen.receiptType,
      ),
      originalItem: structuredClone(item),
      other_data: structuredClone(pending) ?? {},
      original_other_data: structuredClone(pending) ?? {},
    };
    const result = await this.run(context);
    if (!result) return undefined;
    if (pending) this.lines.splice(this.lines.indexOf(pending), 1);
    if (hasLine(result.other_data))
      this.lines.push({ ...result.other_data, itemorderid: nextItemOrderId(this.lines) });
    if (result.action === 'void' && item.addFlag === 1) item.addFlag = -1;
    return result;
  }

  private run(context: LineActionContext): Promise<LineChangeResult | undefined> {
    if (context.action === 'voiditem') return this.items.validateVoiditem(context);
    return context.action === 'askquantity'
      ? this.items.askQuntity(context)
      : this.items.validateQuntity(context);
  }
}

/** Longer than any step takes: other work may share the machine. */
const PATIENCE_MS = 20_000;

export function openDialogs(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('ion-modal')];
}

/** The dialog that shows this text, once it is there. */
export function dialogWith(words: string): Promise<HTMLElement> {
  return vi.waitFor(() => {
    const shown = openDialogs().filter((dialog) => dialog.classList.contains('show-modal'));
    const dialog = shown.findLast(({ textContent }) => textContent.includes(words));
    if (!dialog)
      throw new Error(
        `No dialog says "${words}": ${shown.map(({ textContent }) => textContent).join(' | ')}`,
      );
    return dialog;
  }, PATIENCE_MS);
}

export function buttonsOf(dialog: HTMLElement): Map<string, HTMLElement> {
  const buttons = [...dialog.querySelectorAll<HTMLElement>('button, ion-button')];
  return new Map(buttons.map((button) => [button.textContent.trim() || (button.ariaLabel ?? ''), button]));
}

export async function press(dialog: HTMLElement, ...captions: string[]): Promise<void> {
  for (const caption of captions)
    (await vi.waitUntil(() => buttonsOf(dialog).get(caption), PATIENCE_MS)).click();
}

/** Presses the buttons of the dialog that shows `words`, and waits until it has gone. */
export async function answer(words: string, ...captions: string[]): Promise<void> {
  const dialog = await dialogWith(words);
  await press(dialog, ...captions);
  await vi.waitUntil(() => !dialog.isConnected, PATIENCE_MS);
}

export async function typeInto(dialog: HTMLElement, name: string, value: string): Promise<void> {
  const input = await vi.waitUntil(
    () => dialog.querySelector<HTMLInputElement>(`input[name="${name}"]`),
    PATIENCE_MS,
  );
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

export async function approveAsManager(): Promise<void> {
  const prompt = await dialogWith('Manager approval');
  await typeInto(prompt, 'username', 'manager');
  await typeInto(prompt, 'password', DEMO_PASSWORD);
  await answer('Manager approval', 'Proceed');
}
