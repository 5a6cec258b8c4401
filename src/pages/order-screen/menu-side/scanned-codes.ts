import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';
import { Common } from '../../../core/common.ts';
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
  private add!: (code: string) => void;

  /** `menuSide` has them added as long as it is in sight. */
  start(menuSide: HTMLElement, add: (code: string) => void): void {
    const { codes, layers, orderSwitch, life } = this;
    this.add = add;
    codes.listen((code) => (menuSide.offsetParent ? this.take(code) : undefined), life);
    merge(layers.removed, orderSwitch.shown)
      .pipe(takeUntilDestroyed(life))
      .subscribe(() => this.early.length && setTimeout(() => this.takeEarly()));
    life.onDestroy(() => this.miss(this.early));
  }

  private take(code: string): true | undefined {
    const { order } = this;
    if (order === 'this') this.add(code);
    else if (order === 'next') this.early.push(code);
    else if (!mayBeNumber(code) && this.itemService.findBySku(code)) this.miss([code]);
    else return undefined;
    return true;
  }

  private takeEarly(): void {
    const { order } = this;
    if (order === 'next') return;
    const codes = this.early.splice(0);
    if (order === 'this') codes.forEach(this.add);
    else this.miss(codes);
  }

  private miss(codes: string[]): void {
    const products = codes.map((code) => this.itemService.findBySku(code));
    const showsDefault = new Common().showDefaultName();
    if (codes.length) this.codes.refuse(...products.map((one) => one && fullName(one, showsDefault)));
  }

  /** Whose they are. Over a dialog, nobody's. */
  private get order(): 'this' | 'next' | undefined {
    if (this.layers.top && !this.layers.isOnlyLoading) return undefined;
    return this.layers.top || this.orderSwitch.showsStandIn ? 'next' : 'this';
  }
}
