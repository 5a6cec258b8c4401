import { ChangeDetectionStrategy, Component, type DoCheck, inject, type OnDestroy } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { memberOf } from '../../core/api/http.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { SteadyDirective } from '../../ui/directives/steady.directive.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NavigatorService } from '../navigator.service.ts';
import type { PageName } from '../pages.ts';
import { AlertActions } from './alert-actions.service.ts';
import { type AlertCard, cardOf } from './alert-card.rules.ts';
import { isShownBy, isToAnswer, leadsOn, type OrderAlert } from './alerts.rules.ts';
import { OrderAlerts } from './order-alerts.service.ts';

/** A row in the dock, which opens the cards of all alerts. */
@Component({
  selector: 'morvel-notification-alert',
  imports: [IconDirective, IonButton, SteadyDirective, TakesMoneyDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './online-order-alerts.component.html',
  styleUrl: './online-order-alerts.component.css',
})
export class OnlineOrderAlertsComponent implements DoCheck, OnDestroy {
  protected readonly alerts = inject(OrderAlerts);
  protected readonly actions = inject(AlertActions);
  protected readonly isToAnswer = isToAnswer;
  protected readonly leadsOn = leadsOn;
  protected cards: { alert: OrderAlert; card: AlertCard }[] = [];
  protected toAnswer = 0;
  protected isOpen = false;
  private readonly nav = inject(NavigatorService);
  private shownList?: OrderAlert[];
  private page?: PageName;
  private now = 0;
  private clock?: ReturnType<typeof setInterval>;

  ngDoCheck(): void {
    const list = this.alerts.notificationList;
    const page = this.nav.active;
    if (list === this.shownList && page === this.page) return;
    // Opened cards would cover the page that the user has turned to.
    if (page !== this.page) this.isOpen = false;
    this.shownList = list;
    this.page = page;
    const shown = list.filter((alert) => !isShownBy(page, alert));
    this.cards = shown.map((alert) => ({ alert, card: cardOf(alert) }));
    this.toAnswer = shown.filter(isToAnswer).length;
    this.isOpen &&= shown.length > 0;
    this.now = Date.now();
    clearInterval(this.clock);
    if (list.some(({ retryNow }) => retryNow)) this.clock = setInterval(() => (this.now = Date.now()), 1000);
  }

  ngOnDestroy(): void {
    clearInterval(this.clock);
  }

  /** Of the orders that wait for an answer, if there are any. */
  protected get newest(): AlertCard {
    return (this.cards.findLast(({ alert }) => isToAnswer(alert)) ?? this.cards[this.cards.length - 1]).card;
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
