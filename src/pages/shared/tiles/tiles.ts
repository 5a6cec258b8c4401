import {
  DestroyRef,
  Directive,
  ElementRef,
  inject,
  Input,
  NgZone,
  type OnChanges,
  type OnInit,
  output,
  type SimpleChanges,
  ViewChild,
} from '@angular/core';
import { Common } from '../../../core/common.ts';
import { isNonZero, isOn } from '../../../core/records/values.ts';
import { text, type TextKey } from '../../../core/texts/text.ts';
import { lightPressedTiles } from './press-light.ts';
import {
  DEFAULT_COLUMNS,
  fullName,
  gridName,
  keyOf,
  sameTiles,
  stockText,
  type TileDisplay,
  type TileRecord,
  type TileWindow,
  tileWindow,
  type Viewport,
} from './tiles.rules.ts';

/** A longer list gets rows of one height, of which only those in sight are drawn. */
const DRAWN_WHOLE = 48;
const LINES_OF_LONG_LISTS = 3;
const COLUMNS_IN_DIALOGS = 3;
/** Holds until the first tiles of a long list have been measured. */
const UNMEASURED: Viewport = { columns: DEFAULT_COLUMNS, rowPitch: 104, height: 624, scrollTop: 0 };

const FOOD_TYPES: Partial<Record<string, { dot: string; label: TextKey }>> = {
  VEG: { dot: 'veg', label: 'order.lbl_veg' },
  NONVEG: { dot: 'nonveg', label: 'order.lbl_nonveg' },
  EGG: { dot: 'egg', label: 'order.lbl_egg' },
};

export type TileLook = 'footer-color' | 'fill-color' | 'image' | 'list';

/** What stays the same while a tile is shown. Its marks change, and are read from the record. */
interface Tile<Item> {
  record: Item;
  key: unknown;
  name: string;
  fullName: string;
  color?: string;
  food?: { dot: string; label: string };
}

/** All that the four tile components do; they differ in their `look` alone. */
@Directive({ host: { class: 'scroll tile-area' } })
export abstract class Tiles<Item extends TileRecord> implements OnChanges, OnInit {
  /** Marks may change in place; other records take a new list. */
  @Input() data: readonly Item[] = [];
  @Input() displayConfig?: TileDisplay;
  @Input() isItemGroup = false;
  readonly onItemTapped = output<Item>();

  protected abstract readonly look: TileLook;
  protected tiles: Tile<Item>[] = [];
  protected drawn: TileWindow = { start: 0, end: 0, above: 0, below: 0 };
  protected columns?: number;
  /** Set when all rows are as high as that many lines of text need. */
  protected lines?: number;
  protected readonly brokenImages = new Set<string | undefined>();
  protected readonly isOn = isOn;
  protected readonly isNonZero = isNonZero;
  protected readonly stockText = stockText;

  @ViewChild('grid', { static: true }) private grid!: ElementRef<HTMLElement>;
  private readonly scroller = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly destroyRef = inject(DestroyRef);
  private readonly showDefaultName = new Common().showDefaultName();
  private viewport = UNMEASURED;

  ngOnChanges({ data }: SimpleChanges): void {
    if (data && !data.firstChange && !sameTiles(data.previousValue as Item[], this.data)) this.rewind();
    this.arrange();
    const all = { start: 0, end: this.data.length, above: 0, below: 0 };
    this.draw(this.isLong ? tileWindow(this.data.length, this.viewport) : all);
  }

  ngOnInit(): void {
    this.zone.runOutsideAngular(() => {
      const follow = () => this.followViewport();
      // The grid changes its size with every other list, column count or row height.
      const observer = new ResizeObserver(() => requestAnimationFrame(follow));
      observer.observe(this.scroller);
      observer.observe(this.grid.nativeElement, { box: 'border-box' });
      this.scroller.addEventListener('scroll', follow, { passive: true });
      lightPressedTiles(this.grid.nativeElement);
      this.grid.nativeElement.addEventListener('click', (tap) => this.itemTapped(tap));
      this.destroyRef.onDestroy(() => observer.disconnect());
    });
  }

  /** The marks, for those who don't see them. */
  /** For a screen reader, what others see as a mark. */
  protected describe({ record, food }: Tile<Item>): string {
    const isFrozen = isOn(record.isfreeze) && this.look !== 'list';
    const state = isFrozen ? 'order.lbl_tile_frozen' : record.ordered && 'order.lbl_tile_ordered';
    return [food?.label, state && text(state)].filter(Boolean).join(', ');
  }

  private get isLong(): boolean {
    return this.data.length > DRAWN_WHOLE;
  }

  /** A listener in the template would leave change detection to the next frame; here it fills the wait for it. */
  private itemTapped({ target }: Event): void {
    const index = Array.from(this.grid.nativeElement.children).findIndex((tile) =>
      tile.contains(target as Node),
    );
    if (index >= 0) this.zone.run(() => this.onItemTapped.emit(this.tiles[index].record));
  }

  private rewind(): void {
    // Touching the scroll position costs a layout, which most lists don't need.
    if (this.viewport.scrollTop) this.scroller.scrollTop = 0;
    this.viewport = { ...this.viewport, scrollTop: 0 };
  }

  private arrange(): void {
    const inDialog = this.isItemGroup || !!this.data.at(0)?.modifieritemtranunkid;
    const { column = DEFAULT_COLUMNS, noOfLines = 0 } = inDialog
      ? { column: COLUMNS_IN_DIALOGS }
      : (this.displayConfig ?? {});
    this.columns = column === DEFAULT_COLUMNS ? undefined : column;
    this.lines = noOfLines / 2 || (this.isLong ? LINES_OF_LONG_LISTS : undefined);
  }

  private followViewport(): void {
    const { scrollTop, clientHeight: height } = this.scroller;
    this.viewport = { ...this.viewport, scrollTop };
    const grid = this.grid.nativeElement;
    const tile = grid.firstElementChild;
    if (!this.isLong || !tile || !height) return;
    const style = getComputedStyle(grid);
    const columns = style.gridTemplateColumns.split(' ').length;
    const rowPitch = parseFloat(getComputedStyle(tile).height) + parseFloat(style.rowGap);
    this.viewport = { columns, rowPitch, height, scrollTop };
    const next = tileWindow(this.data.length, this.viewport);
    const moved = (['start', 'end', 'above', 'below'] as const).some((key) => next[key] !== this.drawn[key]);
    if (moved) this.zone.run(() => this.draw(next));
  }

  private draw(drawn: TileWindow): void {
    this.drawn = drawn;
    this.tiles = this.data
      .slice(drawn.start, drawn.end)
      .map((record, index) => this.tileOf(record, drawn.start + index));
  }

  private tileOf(record: Item, position: number): Tile<Item> {
    const food = FOOD_TYPES[record.food_type ?? ''];
    return {
      record,
      // Another list takes over the elements; but an old picture would stay until the new one has loaded.
      key: this.look === 'image' ? keyOf(record) : position,
      name: (this.look === 'list' ? fullName : gridName)(record, this.showDefaultName),
      fullName: fullName(record, this.showDefaultName),
      color: record.color && CSS.supports('color', record.color) ? record.color : undefined,
      food: food && { dot: food.dot, label: text(food.label) },
    };
  }
}
