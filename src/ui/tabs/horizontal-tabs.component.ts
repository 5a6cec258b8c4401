import {
  type AfterViewChecked,
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Input,
  output,
  ViewChild,
} from '@angular/core';
import { TextPipe } from '../../core/texts/text.ts';
import { ToolButtonComponent } from '../tool-button.component.ts';

export interface TabRecord {
  id: string | number;
  value: string;
  /** 1 on the selected tab; the strip writes it. */
  clicked?: number;
  /** 1 disables the tab. */
  disabled?: number;
  badgeContent?: string | number;
}

/** A row of chips that scrolls sideways. With the class `upper` it is names on a line. */
@Component({
  selector: 'horizontal-tabs',
  imports: [TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <div id="category">
      @if (overflows) {
        <button
          id="privious"
          tabindex="-1"
          icon="chevron-back-outline"
          [tool]="'common.lbl_previous' | text: 'Previous'"
          (click)="turn(-1)"
        ></button>
      }
      <div #row class="chips grow" [id]="listingFor">
        <div #chips>
          @for (tab of data; track tab.id) {
            <button
              class="chip"
              [id]="'btn-' + listingFor + tab.id + 'active' + (tab.clicked ?? 0)"
              [title]="tab.value"
              [attr.aria-pressed]="tab.clicked === 1"
              [disabled]="tab.disabled === 1"
              (click)="tabClicked(tab)"
            >
              <span class="cut">{{ tab.value }}</span>
              @if (tab.badgeContent !== undefined) {
                <span class="count">{{ tab.badgeContent }}</span>
              }
            </button>
          }
        </div>
      </div>
      @if (overflows) {
        <button
          id="next"
          tabindex="-1"
          icon="chevron-forward-outline"
          [tool]="'common.lbl14' | text: 'Next'"
          (click)="turn(1)"
        ></button>
      }
    </div>
  `,
})
export class HorizontalTabsComponent<Tab extends TabRecord = TabRecord>
  implements AfterViewInit, AfterViewChecked
{
  @Input() data: Tab[] = [];
  /** The strip's name, unique on its screen. */
  @Input() listingFor = '';
  readonly onTabChange = output<Tab>();

  protected overflows = false;

  @ViewChild('row', { static: true }) private row!: ElementRef<HTMLElement>;
  @ViewChild('chips', { static: true }) private chips!: ElementRef<HTMLElement>;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  private selectedId?: Tab['id'];

  ngAfterViewInit(): void {
    const chips = this.chips.nativeElement;
    const observer = new ResizeObserver(() => {
      const overflowed = this.overflows;
      this.overflows = chips.offsetWidth > 0 && chips.offsetWidth >= this.element.clientWidth;
      // The buttons take their room from the row with the next frame.
      if (this.overflows && !overflowed) requestAnimationFrame(() => setTimeout(() => this.revealSelected()));
    });
    observer.observe(this.element);
    observer.observe(chips);
    this.destroyRef.onDestroy(() => observer.disconnect());
  }

  /** Screens also select tabs themselves, by writing `clicked`. */
  ngAfterViewChecked(): void {
    const id = this.data.find((tab) => tab.clicked === 1)?.id;
    if (id !== this.selectedId && this.overflows) this.revealSelected();
    this.selectedId = id;
  }

  protected tabClicked(tapped: Tab): void {
    for (const tab of this.data) tab.clicked = tab === tapped ? 1 : 0;
    // Nothing moves under the finger.
    this.selectedId = tapped.id;
    this.onTabChange.emit(tapped);
  }

  protected turn(pages: 1 | -1): void {
    const row = this.row.nativeElement;
    const forward = getComputedStyle(row).direction === 'rtl' ? -1 : 1;
    row.scrollLeft += pages * forward * row.clientWidth;
  }

  /** Not `scrollIntoView`, which would also swipe a phone's panes. */
  private revealSelected(): void {
    const row = this.row.nativeElement;
    const chip = row.querySelector('[aria-pressed="true"]')?.getBoundingClientRect();
    if (!chip) return;
    const { left, right } = row.getBoundingClientRect();
    if (chip.left < left || chip.right > right) row.scrollLeft += (chip.left + chip.right - left - right) / 2;
  }
}
