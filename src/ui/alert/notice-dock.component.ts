import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, NgZone } from '@angular/core';

/**
 * The one place for what stays until it is answered: on the bars of the page, one above the other, under every dialog.
 * The page ends above it (`theme/notices.css`).
 */
@Component({
  selector: 'notice-dock',
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { 'aria-live': 'polite' },
  template: '<ng-content />',
})
export class NoticeDockComponent {
  constructor() {
    const { style } = document.documentElement;
    const size = inject(NgZone).runOutsideAngular(
      () =>
        new ResizeObserver(([{ target }]) => {
          const { clientHeight } = target;
          if (clientHeight) style.setProperty('--dock', `${clientHeight}px`);
          else style.removeProperty('--dock');
        }),
    );
    size.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
    inject(DestroyRef).onDestroy(() => {
      size.disconnect();
      style.removeProperty('--dock');
    });
  }
}
