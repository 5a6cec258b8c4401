import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { InAppBrowser } from '../../platform/in-app-browser.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { Failures } from '../../ui/failures.ts';
import { NavigatorService } from '../navigator.service.ts';
import { WindowGuard } from '../window-guard.service.ts';
import { startLink, type StartLink } from './session.rules.ts';

/** What reaches a running application from outside its pages: links, other tabs and the card gateway. */
@Injectable({ providedIn: 'root' })
export class OutsideCalls {
  private readonly auth = inject(AuthService);
  private readonly eventListener = inject(EventBus);
  private readonly nav = inject(NavigatorService);
  private readonly windowGuard = inject(WindowGuard);
  private readonly appLifecycle = inject(AppLifecycle);
  private readonly inAppBrowser = inject(InAppBrowser);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly log = new Failures('APP').log;
  private readonly running = new AbortController();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.running.abort());
  }

  listen(): void {
    const { signal } = this.running;
    this.eventListener.subscribe('app:manageInAppBrowser', ({ action, url = '' }) =>
      action === 'open' ? this.inAppBrowser.open(url) : this.inAppBrowser.close(),
    );
    this.eventListener.subscribe('socket:pgNotification', (result) =>
      this.settlementDialog.showGatewayResult(result),
    );
    this.appLifecycle.onDeepLink('/switchToFront', () => void this.switchToFront()).catch(this.log);
    addEventListener('hashchange', () => void this.followLink(), { signal });
    addEventListener('storage', (change) => this.followOtherTab(change), { signal });
  }

  /** The link that has started the application. It works once. */
  takeLink(): StartLink | undefined {
    const link = startLink(location.hash);
    if (link) forgetLink();
    return link;
  }

  private async followLink(): Promise<void> {
    if (!startLink(location.hash)) return;
    if (await this.nav.mayLeave()) this.windowGuard.reload();
    else forgetLink();
  }

  /** Its success publishes `user:switchToFront`; a failure is in the log already. */
  private switchToFront(): Promise<boolean> {
    return this.auth.processSwitchToFront().catch(() => false);
  }

  /**
   * Tabs share one session. That the marker was cleared is no news to a tab that is signing in. Without a key, a page of the
   * back office has emptied the whole storage: a new start brings back what is this application's own.
   */
  private followOtherTab({ key, newValue }: StorageEvent): void {
    const isMarker = key === 'logout-event' && (newValue || this.nav.active !== 'LoginPage');
    if (isMarker || key === null) this.windowGuard.reload();
  }
}

/** Out of the address and of the browser's history. */
function forgetLink(): void {
  history.replaceState(null, '', location.pathname + location.search);
}
