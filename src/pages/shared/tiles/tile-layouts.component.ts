import { ChangeDetectionStrategy, Component } from '@angular/core';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import type { TileRecord } from './tiles.rules.ts';
import { type TileLook, Tiles } from './tiles.ts';

@Component({
  selector: 'item-footer-color',
  imports: [CurrencyDecimalPipe, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './tiles.html',
})
export class ItemFooterColorComponent<Item extends TileRecord> extends Tiles<Item> {
  protected readonly look: TileLook = 'footer-color';
}

@Component({
  selector: 'item-fill-color',
  imports: [CurrencyDecimalPipe, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './tiles.html',
})
export class ItemFillColorComponent<Item extends TileRecord> extends Tiles<Item> {
  protected readonly look: TileLook = 'fill-color';
}

@Component({
  selector: 'item-image',
  imports: [CurrencyDecimalPipe, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './tiles.html',
})
export class ItemImageComponent<Item extends TileRecord> extends Tiles<Item> {
  protected readonly look: TileLook = 'image';
}

@Component({
  selector: 'item-list-view',
  imports: [CurrencyDecimalPipe, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './tiles.html',
})
export class ItemListViewComponent<Item extends TileRecord> extends Tiles<Item> {
  protected readonly look: TileLook = 'list';
}
