import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';
import { Common } from '../../../core/common.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { ItemService } from '../../../order/items/item.service.ts';
import { CodeReader } from '../../../ui/keypad/code-reader.service.ts';
import { mayBeNumber } from '../../../ui/keypad/key-buffer.ts';
import { Layers } from '../../../ui/modal/layers.ts';
import { fullName } from '../../shared/tiles/tiles.rules.ts';
import { OrderSwitch } from '../open-orders/order-switch.service.ts';

/**
 * What a barcode reader sends is for the order on the screen. While that is being stored it is for the next one, and an item
 * that is scanned over a dialog is named.
 */
@Injectable()
export class ScannedCodes {
  private readonly codes = inject(CodeReader);
  private readonly layers = inject(Layers);
  private readonly orderSwitch = inject(OrderSwitch);
  private readonly itemService = inject(ItemService);
  private readonly life = inject(DestroyRef);
  private early: string[] = [];
  /** The order that was on the screen when they came. */
  private orderBefore?: OrderRecord;
  private add!: (code: string) => void;

  /** Has them added while the menu side is in sight. In `field` a hand types codes, and may press Enter quickly, too. */
  start(menuSide: HTMLElement, field: HTMLInputElement, add: (code: string) => void): void {
    const { codes, layers, orderSwitch, life } = this;
    this.add = (code) => {
      add(code);
      codes.added(this.nameOf(code));
    };
    codes.listen((code) => {
      if (!menuSide.offsetParent) return undefined;
      const isTyped = field.matches(':focus') && field.value !== code && field.value.endsWith(code);
      return isTyped ? false : this.take(code);
    }, life);
    merge(layers.removed, orderSwitch.shown)
      .pipe(takeUntilDestroyed(life))
      .subscribe(() => this.early.length && setTimeout(() => this.takeEarly()));
    life.onDestroy(() => this.miss(this.early));
  }

  private take(code: string): true | undefined {
    const { whose } = this;
    if (whose === 'this') {
      // The timer that takes the early ones may not have run yet.
      this.takeEarly();
      this.add(code);
    } else if (whose === 'next') this.keep(code);
    else if (!mayBeNumber(code) && this.itemService.findBySku(code)) this.miss([code]);
    else return undefined;
    return true;
  }

  private keep(code: string): void {
    if (!this.early.length) this.orderBefore = this.itemService.order;
    this.early.push(code);
  }

  private takeEarly(): void {
    const { whose } = this;
    if (whose === 'next') return;
    const { order } = this.itemService;
    // One that had been set aside may come instead of a new one.
    const isTheirs = order === this.orderBefore || !order.orderdata.length;
    const codes = this.early.splice(0);
    if (whose === 'this' && isTheirs) codes.forEach(this.add);
    else this.miss(codes);
  }

  private miss(codes: string[]): void {
    if (codes.length) this.codes.refuse(...codes.map((code) => this.nameOf(code)));
  }

  private nameOf(code: string): string | undefined {
    const product = this.itemService.findBySku(code);
    return product && fullName(product, new Common().showDefaultName());
  }

  /** The order that they are for. Over a dialog, there is none. */
  private get whose(): 'this' | 'next' | undefined {
    if (this.layers.top && !this.layers.isOnlyLoading) return undefined;
    return this.layers.top || this.orderSwitch.showsStandIn ? 'next' : 'this';
  }
}
