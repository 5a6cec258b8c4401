import {
  ChangeDetectionStrategy,
  Component,
  type DoCheck,
  ElementRef,
  inject,
  type OnDestroy,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { memberOf } from '../../core/api/http.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { AlertActions } from './alert-actions.service.ts';
import { type AlertCard, cardOf } from './alert-card.rules.ts';
import { isAboutLine, type OrderAlert } from './alerts.rules.ts';
import { OrderAlerts } from './order-alerts.service.ts';

/** The column of cards that floats over every page. */
@Component({
  selector: 'morvel-notification-alert',
  imports: [IconDirective, IonButton, TakesMoneyDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { 'aria-live': 'polite' },
  templateUrl: './online-order-alerts.component.html',
  styleUrl: './online-order-alerts.component.css',
})
export class OnlineOrderAlertsComponent implements DoCheck, OnDestroy {
  protected readonly alerts = inject(OrderAlerts);
  protected readonly actions = inject(AlertActions);
  protected readonly isAboutLine = isAboutLine;
  protected cards: { alert: OrderAlert; card: AlertCard }[] = [];
  private shownList?: OrderAlert[];
  private now = 0;
  private clock?: ReturnType<typeof setInterval>;
  /** Tells the page below how much room the cards take. */
  private readonly size = new ResizeObserver(([{ contentRect }]) =>
    document.documentElement.style.setProperty('--alerts-height', `${contentRect.height}px`),
  );

  constructor() {
    this.size.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }

  ngDoCheck(): void {
    const list = this.alerts.notificationList;
    if (list === this.shownList) return;
    this.shownList = list;
    this.cards = list.map((alert) => ({ alert, card: cardOf(alert) }));
    this.now = Date.now();
    clearInterval(this.clock);
    if (list.some(({ retryNow }) => retryNow)) this.clock = setInterval(() => (this.now = Date.now()), 1000);
  }

  ngOnDestroy(): void {
    clearInterval(this.clock);
    this.size.disconnect();
    document.documentElement.style.removeProperty('--alerts-height');
  }

  protected countdown({ data, received_time }: OrderAlert): string {
    const left = Math.max(
      Math.round(Number(memberOf(data, 'retryingIn')) - (this.now - received_time) / 1000),
      0,
    );
    return `${Math.floor(left / 60)}m ${left % 60}s`;
  }

  protected retrySocketConnection(alert: OrderAlert): void {
    this.alerts.remove(alert);
    alert.retryNow?.();
  }
}
