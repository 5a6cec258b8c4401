import { Injectable, type ViewContainerRef } from '@angular/core';
import { later } from '../../core/later.ts';

/** The alerts are made for the first session that takes online orders. */
@Injectable({ providedIn: 'root' })
export class AlertPlace {
  private readonly alerts = later(async () => (await import('./order-alerts.service.ts')).OrderAlerts);
  private place?: ViewContainerRef;

  attach(place: ViewContainerRef): void {
    this.place = place;
  }

  /** Ends as soon as they listen; what was waiting follows. */
  async begin(): Promise<void> {
    const { OnlineOrderAlertsComponent } = await import('./online-order-alerts.component.ts');
    if (this.place?.length === 0) this.place.createComponent(OnlineOrderAlertsComponent);
    void (await this.alerts()).onLoginEvent();
  }
}
