import { ChangeDetectionStrategy, Component, inject, Input, type OnInit, output } from '@angular/core';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { onQueueChange } from '../../services/online-orders/queue-changes.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';

/** Leads to the contactless orders, and says how many wait. */
@Component({
  selector: 'contactless-button',
  imports: [ClickDebounceDirective, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    @if (cld.isActive) {
      <button
        class="chip"
        no-double-click
        title="Contactless Orders"
        [class.active]="pending"
        (click)="open()"
      >
        <app-icon name="qr-code-outline" aria-label="Contactless Orders" />
        <span class="count">{{ pending }}</span>
      </button>
    }
  `,
})
export class ContactlessButtonComponent implements OnInit {
  @Input() openAtOnce = false;
  readonly queueChanged = output();

  protected readonly cld = inject(ContactlessOrderService);
  private readonly nav = inject(NavigatorService);
  private readonly log = new Failures('CONTACTLESS').log;
  protected pending?: number;

  constructor() {
    onQueueChange(() => {
      this.count();
      this.queueChanged.emit();
    });
  }

  ngOnInit(): void {
    this.count();
    if (this.openAtOnce) void this.open();
  }

  protected open(): Promise<void> {
    return this.nav.push('ContactlessOrdersPage');
  }

  private count(): void {
    this.cld._getOrderCount().then(({ data }) => (this.pending = Number(data['pending']) || 0), this.log);
  }
}
