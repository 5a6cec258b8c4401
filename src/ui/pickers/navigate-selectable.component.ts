/*
 * Walks down nested lists one level at a time and closes with the id and value picked at each.
 * `path` is the state: its last entry is the level on show, whose id and value stay empty until a
 * row is taken there. `selectItem` fills that entry and then either closes or calls `enter`, which
 * pushes the next one; `selectAction` cuts the path back to an earlier level.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { IconDirective } from '../icon.directive.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';
import { TapGuard } from '../modal/tap-guard.ts';
import { ChoiceListComponent } from './choice-list.component.ts';
import type { PathStep } from './picker-params.ts';

/**
 * Keeps the list beside the step, so that going back can show it again.
 */
interface SelectableLevel extends PathStep {
  list: ChoiceRow[];
}

/** Picks along a path through nested lists (floor, table, order) and answers with the whole path. */
@Component({
  selector: 'zq-navigate-selectable',
  imports: [ChoiceListComponent, DialogHeaderComponent, IonButton, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog picker' },
  template: `
    <header [dialogTitle]="title" (dismiss)="close()"></header>
    <nav class="chips trail">
      @for (level of path; track $index) {
        @if (!$first) {
          <app-icon name="chevron-forward-outline" aria-hidden="true" />
        }
        <button
          class="chip"
          [attr.aria-current]="$last ? 'step' : null"
          [title]="level.value"
          (click)="selectAction($index)"
        >
          {{ $last ? action[$index] : level.value }}
        </button>
      }
    </nav>
    <choice-list
      emptyText="No Record Found!"
      [rows]="items"
      [label]="action[path.length - 1]"
      [leadsOn]="!atFinalLevel"
      [secondLine]="atFinalLevel ? 'desc' : undefined"
      (choose)="selectItem($event)"
    />
    <footer class="only-for-thumbs">
      <ion-button fill="clear" (click)="close()">{{ 'common.lbl31' | text: 'Cancel' }}</ion-button>
    </footer>
  `,
})
export class NavigateSelectableComponent extends Dialog<PathStep[]> implements OnInit {
  data: ChoiceRow[] = [];
  title = '';
  /** One caption for each level. */
  action: string[] = [];
  /** The first level's row whose list is shown at once. */
  startAt?: ChoiceRow['id'];

  protected readonly path: SelectableLevel[] = [];
  protected items: ChoiceRow[] = [];

  private readonly tapGuard = inject(TapGuard);

  /**
   * The open level counts too: with three captions this turns true as soon as the third list is
   * shown, before anything is picked in it.
   */
  protected get atFinalLevel(): boolean {
    return this.path.length >= this.action.length;
  }

  ngOnInit(): void {
    this.enter(this.data);
    // A sole row is taken whatever `startAt` says.
    const start = this.data.find(({ id }) => this.data.length === 1 || sameId(id, this.startAt));
    if (start) this.selectItem(start);
  }

  protected selectItem({ id, value, list }: ChoiceRow): void {
    Object.assign(this.path[this.path.length - 1], { id, value });
    // A row without a list ends the path early, so the answer can be shorter than `action`. The
    // steps are copied without their lists. An empty list is still a list and is entered.
    if (!list || this.atFinalLevel) return this.close(this.path.map(({ id, value }) => ({ id, value })));
    // Must come before the recursion below, which writes to the last entry of `path`.
    this.enter(list);
    // The last choice is always the user's own.
    if (list.length === 1 && !this.atFinalLevel) this.selectItem(list[0]);
  }

  protected selectAction(index: number): void {
    // The chip of the final level does nothing. With three captions, indexes 0 and 1 can be gone
    // back to.
    if (index >= this.action.length - 1) return;
    // Going back from the third level to index 0 leaves one entry; its old id and value are
    // overwritten by the next pick.
    this.path.length = index + 1;
    this.items = [...this.path[index].list];
  }

  private enter(list: ChoiceRow[]): void {
    this.path.push({ id: '', value: '', list });
    // A new array each time, because the choice list resets its search and scroll position when
    // its `rows` input changes.
    this.items = [...list];
    // The new list appears under the finger, so the second half of a double tap would otherwise
    // pick a row in it.
    this.tapGuard.coverLastTap();
  }
}
