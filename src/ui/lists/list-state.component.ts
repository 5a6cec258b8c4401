import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type DoCheck,
  ElementRef,
  inject,
  Input,
} from '@angular/core';
import { text, TextPipe } from '../../core/texts/text.ts';
import { failureText } from '../failures.ts';
import { IconDirective } from '../icon.directive.ts';
import { NotLoadedComponent } from './not-loaded.component.ts';
import type { PagedList } from './paged-list.ts';

type ShownList = Pick<PagedList<unknown>, 'rows' | 'state' | 'failure' | 'isEmpty' | 'more' | 'retry'>;

/** Stands last in a list's `.scroll`: says loading, empty or failed, and asks for more when it comes into view. */
@Component({
  selector: 'list-state',
  imports: [IconDirective, NotLoadedComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.alone]': '!list.rows.length' },
  styleUrl: './list-state.component.css',
  template: `
    @if (list.state === 'loading') {
      <div class="note waiting" role="status" [attr.aria-label]="'front_common.lbl_loading' | text">
        <span class="spinner"></span>
      </div>
    } @else if (list.state === 'failed') {
      <not-loaded [reason]="reason" (retry)="list.retry()" />
    } @else if (list.isEmpty) {
      <div class="note">
        <app-icon [name]="icon" aria-hidden="true" />
        <h2>{{ emptyText }}</h2>
        <ng-content />
      </div>
    }
  `,
})
export class ListStateComponent implements DoCheck {
  @Input({ required: true }) list!: ShownList;
  @Input() emptyText = text('common.lbl35');
  @Input() icon = 'search-outline';

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)?.isIntersecting) void this.list.more();
  });
  private watchedRows?: unknown[];

  constructor() {
    inject(DestroyRef).onDestroy(() => this.observer.disconnect());
  }

  protected get reason(): string {
    return failureText(this.list.failure, '');
  }

  /** Looks afresh after every page: one that doesn't fill the screen leaves the end in view. */
  ngDoCheck(): void {
    if (this.list.rows === this.watchedRows) return;
    this.watchedRows = this.list.rows;
    this.observer.disconnect();
    this.observer.observe(this.element);
  }
}
