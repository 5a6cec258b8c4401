import { DestroyRef, Directive, type DoCheck, ElementRef, inject, Input, NgZone } from '@angular/core';

/**
 * On the `tbody` of a long table in a `.scroll`, whose rows are equally high: only those around the view are
 * drawn. `<tbody #view="rowWindow" [rowWindow]="rows">`, then `@for (row of view.drawn; ...)`.
 */
@Directive({
  selector: '[rowWindow]',
  exportAs: 'rowWindow',
  host: { class: 'row-window', '[style.--before.px]': 'before', '[style.--after.px]': 'after' },
})
export class RowWindowDirective<Row> implements DoCheck {
  /** Another array after every change. */
  @Input({ required: true }) rowWindow: readonly Row[] = [];

  /** Rows drawn at a time; the window moves by a quarter of them. At least twice as many as fit the view. */
  @Input() drawnAtOnce = 80;

  drawn: Row[] = [];
  protected before = 0;
  protected after = 0;

  private readonly body = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private drawnOf?: readonly Row[];
  private first = 0;
  /** Where the window would begin if there were rows enough: those added at the end are drawn at once. */
  private wanted = 0;
  private rowHeight = 48;

  constructor() {
    const follow = ({ target }: Event) => {
      if (target instanceof Element && target.contains(this.body)) this.follow(target);
    };
    this.zone.runOutsideAngular(() => document.addEventListener('scroll', follow, true));
    inject(DestroyRef).onDestroy(() => document.removeEventListener('scroll', follow, true));
  }

  ngDoCheck(): void {
    const due = Math.min(this.drawnAtOnce, this.rowWindow.length);
    if (this.rowWindow !== this.drawnOf || this.drawn.length !== due) this.draw(this.wanted);
  }

  private follow(scroller: Element): void {
    const height = this.body.firstElementChild?.getBoundingClientRect().height || this.rowHeight;
    const above = scroller.getBoundingClientRect().top - this.body.getBoundingClientRect().top;
    const step = Math.floor(this.drawnAtOnce / 4);
    const first = (Math.floor(above / height / step) - 1) * step;
    this.wanted = first;
    if (this.rowWindow.length <= this.drawnAtOnce) return;
    if (this.within(first) === this.first && Math.abs(height - this.rowHeight) < 1) return;
    this.rowHeight = height;
    this.zone.run(() => this.draw(first));
  }

  private within(first: number): number {
    return Math.max(0, Math.min(first, this.rowWindow.length - this.drawnAtOnce));
  }

  private draw(first: number): void {
    const rows = (this.drawnOf = this.rowWindow);
    this.first = this.within(first);
    this.drawn = rows.slice(this.first, this.first + this.drawnAtOnce);
    this.before = this.first * this.rowHeight;
    this.after = (rows.length - this.first - this.drawn.length) * this.rowHeight;
  }
}
