import {
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  DestroyRef,
  type DoCheck,
  inject,
  Input,
  NgZone,
  output,
} from '@angular/core';
import { elapsedText } from '../../core/pipes/age-texts.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { OccasionIconComponent } from '../shared/occasion-icon.component.ts';
import type { TableTile } from './floor.rules.ts';

const CLOCK_MS = 30_000;
/** In seconds. What is shorter takes so many words that no waiter's name fits beside them. */
const A_MINUTE = 60;

/** The tables of one floor: with their orders, to tick for a waiter, or only to pick one. */
@Component({
  selector: 'floor-tiles',
  imports: [IconDirective, OccasionIconComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'scroll', '[class.floor]': 'tables.length' },
  templateUrl: './floor-tiles.component.html',
  styleUrl: './floor-tiles.component.css',
})
export class FloorTilesComponent implements DoCheck {
  @Input({ required: true }) tables: readonly TableTile[] = [];
  @Input() mode: 'orders' | 'assign' | 'pick' = 'orders';
  @Input() ticked: readonly Id[] = [];
  readonly tapped = output<TableTile>();
  readonly ordersTapped = output<TableTile>();
  readonly pendingTapped = output<TableTile>();
  readonly addTapped = output<TableTile>();

  /** What is longer is a name, which needs the row that a number shares with its marks. */
  protected readonly longestNumber = 5;
  // Looked up once, not in every tile.
  protected readonly captions = {
    running: text('dinein.lbl_running'),
    pending: text('dinein.lbl_pending'),
    printed: text('dinein.lbl_printed'),
    add: text('dinein.lbl_startneworder'),
    guests: text('dinein.lbl14'),
    seats: text('dinein.lbl_seats'),
    unsaved: text('order.lbl_unsaved_order'),
    noFloor: text('dinein.lbl_nofloor1'),
    noFloorAdvice: text('dinein.lbl_nofloor2'),
  };

  /** One clock for all tiles, read once for each time that they are drawn. */
  private now = Date.now();

  constructor() {
    const view = inject(ChangeDetectorRef);
    const tick = () => {
      this.now = Date.now();
      view.detectChanges();
    };
    const clock = inject(NgZone).runOutsideAngular(() => setInterval(tick, CLOCK_MS));
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  ngDoCheck(): void {
    this.now = Date.now();
  }

  protected elapsed(since: number): string {
    return elapsedText(Math.max(Math.round(this.now / 1000 - since), A_MINUTE));
  }
}
