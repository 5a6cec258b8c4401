import { DestroyRef, Directive, type DoCheck, ElementRef, inject, Input, NgZone } from '@angular/core';

/**
 * On the `tbody` of a long table in a `.scroll`, whose rows are about equally high: only those around the view are
 * drawn. `<tbody #view="rowWindow" [rowWindow]="rows">`, then `@for (row of view.drawn; ...)`.
 */
@Directive({
  selector: '[rowWindow]',
  exportAs: 'rowWindow',
  host: { class: 'row-window', '[style.--before.px]': 'before', '[style.--after.px]': 'after' },
})
export class RowWindowDirective<Row extends object> implements DoCheck {
  /** Another array after every change. */
  @Input({ required: true }) rowWindow: readonly Row[] = [];

  /** Rows drawn at a time; the window moves by a quarter of them. At least twice as many as fit the view. */
  @Input() drawnAtOnce = 80;

  drawn: Row[] = [];
  /** The place of the first drawn row among all. */
  first = 0;
  protected before = 0;
  protected after = 0;

  private readonly body = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private drawnOf?: readonly Row[];
  /** Where the window would begin if there were rows enough: those added at the end are drawn at once. */
  private wanted = 0;
  /** On average. */
  private rowHeight = 48;
  /** Captions and opened rows have one of their own, which is known once they were drawn. */
  private heights = new WeakMap<Row, number>();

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
    const body = this.body.getBoundingClientRect();
    const rowHeight = (body.height - this.before - this.after) / this.drawn.length || this.rowHeight;
    const passed = scroller.getBoundingClientRect().top - body.top - this.before;
    const step = Math.floor(this.drawnAtOnce / 4);
    const first = (Math.floor((this.first + passed / rowHeight) / step) - 1) * step;
    this.wanted = first;
    if (this.rowWindow.length <= this.drawnAtOnce) return;
    const isOtherLayout = Math.abs(rowHeight / this.rowHeight - 1) > 0.2;
    if (this.within(first) === this.first && !isOtherLayout) return;
    if (isOtherLayout) this.heights = new WeakMap();
    this.rowHeight = rowHeight;
    const { children } = this.body;
    this.drawn.forEach((row, at) => this.heights.set(row, children[at].getBoundingClientRect().height));
    this.zone.run(() => this.draw(first));
  }

  private within(first: number): number {
    return Math.max(0, Math.min(first, this.rowWindow.length - this.drawnAtOnce));
  }

  private draw(first: number): void {
    const rows = (this.drawnOf = this.rowWindow);
    this.first = this.within(first);
    this.drawn = rows.slice(this.first, this.first + this.drawnAtOnce);
    this.before = this.heightOf(rows.slice(0, this.first));
    this.after = this.heightOf(rows.slice(this.first + this.drawn.length));
  }

  private heightOf(rows: readonly Row[]): number {
    return rows.reduce((sum, row) => sum + (this.heights.get(row) ?? this.rowHeight), 0);
  }
}
