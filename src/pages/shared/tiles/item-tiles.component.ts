import { ChangeDetectionStrategy, Component, inject, Input, output, ViewEncapsulation } from '@angular/core';
import { StorageService } from '../../../core/records/storage.service.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import {
  ItemFillColorComponent,
  ItemFooterColorComponent,
  ItemImageComponent,
  ItemListViewComponent,
} from './tile-layouts.component.ts';
import type { TileDisplay, TileRecord } from './tiles.rules.ts';

/** The tile component of the terminal's layout. It scrolls by itself: stand it in a flex column. */
@Component({
  selector: 'item-tiles',
  imports: [
    IconDirective,
    ItemFillColorComponent,
    ItemFooterColorComponent,
    ItemImageComponent,
    ItemListViewComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  template: `
    @switch (layout) {
      @case ('withBottomBorderColor') {
        <item-footer-color
          [data]="data"
          [displayConfig]="displayConfig"
          [isItemGroup]="isItemGroup"
          (onItemTapped)="onItemTapped.emit($event)"
        />
      }
      @case ('withBackgroundColor') {
        <item-fill-color
          [data]="data"
          [displayConfig]="displayConfig"
          [isItemGroup]="isItemGroup"
          (onItemTapped)="onItemTapped.emit($event)"
        />
      }
      @case ('withImage') {
        <item-image
          [data]="data"
          [displayConfig]="displayConfig"
          [isItemGroup]="isItemGroup"
          (onItemTapped)="onItemTapped.emit($event)"
        />
      }
      @case ('retailModeView') {
        <item-list-view [data]="data" (onItemTapped)="onItemTapped.emit($event)" />
      }
      @default {
        <div class="note">
          <app-icon name="options-outline" aria-hidden="true" />
          <p>{{ 'order.lbl_no_layout' | text }}</p>
        </div>
      }
    }
  `,
  styleUrl: './item-tiles.component.css',
})
export class ItemTilesComponent<Item extends TileRecord> {
  @Input() layout: string | undefined = inject(StorageService).read('MenuItemLayout');
  @Input() data: readonly Item[] = [];
  @Input() displayConfig?: TileDisplay;
  @Input() isItemGroup = false;
  readonly onItemTapped = output<Item>();
}
