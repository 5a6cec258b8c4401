import { DestroyRef, inject, Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { NetworkMonitor } from '../../platform/network-monitor.ts';
import { ApiService } from '../api/api.service.ts';
import { RequestError } from '../api/server-reply.ts';
import { AppEnvironment, EnvironmentType } from '../app-environment.ts';
import { EventBus } from '../event-bus.ts';
import { UserMessages } from '../ports.ts';
import { StorageService } from '../records/storage.service.ts';
import { OrderSyncService } from '../sync/order-sync.service.ts';
import { CentralizeOrderService } from './centralize-order.service.ts';

export const NetworkState = { Online: 0, Offline: 1 } as const;
export type NetworkState = (typeof NetworkState)[keyof typeof NetworkState];

const SYNC_CALLER = 'onInternetConnect';

/** Knows whether the back office can be reached, and acts when that changes. Injected as `internetService`. */
@Injectable({ providedIn: 'root' })
export class NetworkStatusService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(UserMessages);
  private readonly orderSyncService = inject(OrderSyncService);
  private readonly centralizeOrder = inject(CentralizeOrderService);
  private readonly networkMonitor = inject(NetworkMonitor);
  private readonly appLifecycle = inject(AppLifecycle);

  private readonly state = new BehaviorSubject<NetworkState>(NetworkState.Offline);
  private running?: AbortController;
  private ping?: Promise<void>;
  private linkChanges = 0;
  /** When the device last lost its network, by `performance.now()`. */
  private lostAt = 0;
  private stopAwaitingSync?: () => void;

  /** Milliseconds after `start`; `patience` counts from a request. Without a line, the browser build can't even sell. */
  readonly timing = {
    firstPing: 2000,
    firstLook: 3000,
    pingEvery: AppPlatform.isWeb ? 5000 : 30_000,
    patience: 1500,
  };

  /** False until a ping has been answered or has failed; till then `online` is only the last known state. */
  pinged = false;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  /** For templates: whether the back office counts as reachable. */
  get online(): boolean {
    return this.isInternetAccessible();
  }

  /** Whether the back office can be reached; if not, the user is told. */
  checkOnline(): boolean {
    if (!this.online) this.zqAlert.showNoInternetMessage();
    return this.online;
  }

  /** Looks again before it says no, so that nobody waits for the next ping once the line is back. */
  async isReachable(): Promise<boolean> {
    if (!this.online) await this.pingServer();
    return this.online;
  }

  /** Watches the network and pings the back office until `stop`. The root component calls it once. */
  start(): void {
    this.stop();
    const { signal } = (this.running = new AbortController());
    if (AppEnvironment.ENV === EnvironmentType.DEVELOPMENT) this.storage.addRaw('isoffline', 'false');

    const firstPing = setTimeout(() => AppPlatform.isWeb || this.pingServer(), this.timing.firstPing);
    const firstLook = setTimeout(() => void this.watchNetwork(signal), this.timing.firstLook);
    const pings = setInterval(() => this.pingIfDue(), this.timing.pingEvery);
    this.appLifecycle.onResume(() => this.pingIfDue(), signal);
    const stopListening = this.eventListener.subscribe('app:NetworkStatus', () => this.pingServer());
    signal.addEventListener('abort', () => {
      clearTimeout(firstPing);
      clearTimeout(firstLook);
      clearInterval(pings);
      stopListening();
    });
  }

  stop(): void {
    this.running?.abort();
  }

  /** Pings now and takes the consequences. Callers share a ping under way, so no old verdict overtakes a new one. */
  pingServer(): Promise<void> {
    return (this.ping ??= this.pingOnce().finally(() => (this.ping = undefined)));
  }

  /**
   * For requests that a waiter stands waiting for. A line that is up but carries nothing would hold them for
   * minutes, so a slow one is accompanied by pings and given up when those fail too.
   */
  async whileReachable<R>(request: (signal: AbortSignal) => Promise<R>): Promise<R> {
    const abort = new AbortController();
    const check = () => void this.pingServer().then(() => this.online || abort.abort());
    const checks = setInterval(check, this.timing.patience);
    try {
      return await request(abort.signal);
    } finally {
      clearInterval(checks);
    }
  }

  /** False only when there is no network and the back office doesn't answer. */
  isInternetConnected(): boolean {
    return this.storage.getRaw('isoffline') !== 'true' || this.isInternetAccessible();
  }

  isInternetAccessible(): boolean {
    return this.storage.read('noInternetAccess') !== true;
  }

  onNetworkChange(): Observable<NetworkState> {
    return this.state.asObservable();
  }

  getCurrentNetworkStatus(): NetworkState {
    return this.state.value;
  }

  updateNoInternetAccess(flag = false): void {
    this.storage.add('noInternetAccess', flag);
  }

  onNetworkConnect(): void {
    this.updateNoInternetAccess(false);
    this.setState(NetworkState.Online);
    if (!this.storage.read('islogin')) return;
    // The browser build keeps nothing that would have to go up first.
    if (AppPlatform.isWeb) return this.tellOnline();
    const restricted = this.storage.read('block') === true || this.storage.read('isOfflineRestricted');
    if (!restricted) this.synchronise();
  }

  onNetworkDisconnect(): void {
    this.stopAwaitingSync?.();
    this.updateNoInternetAccess(true);
    this.setState(NetworkState.Offline);
    this.eventListener.publish('app:InternetStatus', { action: 'networkStatus', data: 'offline' });
    if (AppPlatform.isWeb) return this.zqAlert.showNoInternetMessage();
    this.orderSyncService.setSyncingStatus(false);
    this.centralizeOrder.askConfirmation('offline');
  }

  private setState(state: NetworkState): void {
    this.storage.addRaw('isoffline', String(state === NetworkState.Offline));
    if (state !== this.state.value) this.state.next(state);
  }

  /** The browser build, and a terminal with `StopPing`, ping only to find their way back. */
  private pingIfDue(): void {
    if (this.appLifecycle.isAppInBackground) return;
    const isQuiet = AppPlatform.isWeb || Number(this.storage.read('StopPing'));
    if (!isQuiet || !this.online) void this.pingServer();
  }

  private async pingOnce(): Promise<void> {
    const { linkChanges } = this;
    let reachable = true;
    try {
      // It stops the pings, too, and nobody else would notice that it has been withdrawn.
      await this.API.isUpdateForced();
      if ((await this.API.doPing(this.lostAt)).status !== 200) return;
    } catch (error) {
      if (!(error instanceof RequestError)) throw error;
      reachable = false;
    }
    // The network went or came meanwhile, and this verdict is about the time before.
    if (linkChanges !== this.linkChanges) return this.pingOnce();
    this.pinged = true;
    if (reachable === this.online) this.setState(reachable ? NetworkState.Online : NetworkState.Offline);
    else if (reachable) this.onNetworkConnect();
    else this.onNetworkDisconnect();
  }

  private async watchNetwork(signal: AbortSignal): Promise<void> {
    await this.networkMonitor.watch((connected) => this.onLinkChange(connected), signal);
    const connected = await this.networkMonitor.isConnected();
    // A ping knows better than the network card, but the link may have changed since, while nobody watched.
    // And only a ping ends "offline": what was saved meanwhile goes up with that change.
    if (connected !== this.online && (connected || this.pinged)) return this.pingServer();
    if (!this.pinged) this.setState(connected ? NetworkState.Online : NetworkState.Offline);
  }

  private onLinkChange(connected: boolean): void {
    this.linkChanges++;
    if (!connected) this.lostAt = performance.now();
    const wasOnline = this.state.value === NetworkState.Online;
    if (wasOnline && !connected) this.onNetworkDisconnect();
    if (!wasOnline && connected)
      this.eventListener.publish('app:NetworkStatus', { action: 'networkConnected' });
  }

  /** Sends up what was saved offline, and only then offers central numbers again. One refused order holds up nothing. */
  private synchronise(): void {
    let isSecondTry = false;
    const startSync = () => this.orderSyncService.startSyncProcess(SYNC_CALLER);
    this.stopAwaitingSync?.();
    this.stopAwaitingSync = this.eventListener.subscribe('app:callFromSyncService', ({ action, value }) => {
      if (value !== SYNC_CALLER) return;
      if (action === 'error' && !isSecondTry) {
        isSecondTry = true;
        return startSync();
      }
      this.stopAwaitingSync?.();
      this.centralizeOrder.askConfirmation('online');
      this.tellOnline();
    });
    startSync();
  }

  private tellOnline(): void {
    this.eventListener.publish('app:InternetStatus', { action: 'networkStatus', data: 'online' });
  }
}
