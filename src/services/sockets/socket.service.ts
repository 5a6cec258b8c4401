import { DestroyRef, inject, Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { AppEnvironment, EnvironmentType } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { later } from '../../core/later.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import type { OutletChannel } from '../../order/ports.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import type { HandedPrint } from '../../print/cloud-print.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { CloudPrintNotices } from './cloud-print-notices.ts';
import { type SocketHandlers, SocketLink } from './socket-link.ts';
import type {
  CloudPrintJob,
  CloudPrintLink,
  DineInRefresh,
  OutletUser,
  SocketEvent,
} from './socket-messages.ts';

const RECONNECT_MS = 3000;
const SIGNED_IN_AFTER_MS = 800;
const PRINT_SERVERS_WAIT_MS = 400;
const PRINT_SERVER_BACK_MS = 10_000;
const OUTLET_USERS_WAIT_MS = 1000;
/** With the time to connect. */
const SECOND_WAIT_MS = 3000;
const BROWSER = 'Browser';

const bold = (name: string | undefined) => `<b>${escapeHtml(name)}</b>`;

/** The terminal's connections to the presence and cloud-print servers. Injected as `socketService`. */
@Injectable({ providedIn: 'root' })
export class SocketService implements OutletChannel {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly notices = inject(CloudPrintNotices);
  private readonly appLifecycle = inject(AppLifecycle);
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly common = new Common();

  private readonly presence = new SocketLink();
  private readonly cloudPrint = new SocketLink();
  private readonly Emiiter$ = new Subject<SocketEvent>();
  private readonly EmiiterDineIn$ = new Subject<SocketEvent<DineInRefresh>>();

  /** The company's signed-in users, once for each connection. */
  userlist: Id[] = [];
  /** The print servers that were there at the last answer. */
  printTerminalActive: unknown[] = [];
  /** This tab's cloud-print connection, to which a card gateway sends its verdict. */
  cloudPrintId?: string;

  /** By floor, the last change that came while nobody could see it. */
  private readonly unseen = new Map<Id | undefined, DineInRefresh>();
  /** By this time the server's list shows which entry is this connection's. */
  private announcedAt = '';

  constructor() {
    const life = new AbortController();
    this.appLifecycle.onResume(() => this.tellUnseen(), life.signal);
    inject(DestroyRef).onDestroy(() => {
      life.abort();
      this.close();
    });
  }

  async connect(): Promise<void> {
    const { urls } = AppEnvironment;
    await Promise.all([
      this.presence.open(urls.daycloseNotificationSocket, this.presenceHandlers()),
      this.cloudPrint.open(urls.cloudprintNotificationSocket, this.cloudPrintHandlers(), {
        reconnectionDelay: RECONNECT_MS,
      }),
    ]);
  }

  disconnect(): void {
    this.eventListener.publish('socket:disconnected');
    if (this.presence.connected) void this.presence.send('disconnectUser');
    this.close();
  }

  /** Items that another terminal has frozen or freed. */
  isEventOccured(): Observable<SocketEvent> {
    return this.Emiiter$.asObservable();
  }

  /** Tables that another terminal has changed, on the way back also while the application was in the background. */
  isEventOccuredDineIn(): Observable<SocketEvent<DineInRefresh>> {
    return this.EmiiterDineIn$.asObservable();
  }

  emitEvent(event: string, data: object = {}): void {
    void this.presence.send(event, data);
  }

  /** The list as it is known now; `refreshShiftList` tells when the server's has come. */
  getUsers(): Id[] {
    void this.presence.send('getUsers', this.common.getCompanyunkid());
    return this.userlist;
  }

  /** Those who work at the outlet in a browser; nobody when the server doesn't answer, over a new connection either. */
  async getOutletUsers(outletunkid: Id): Promise<OutletUser[]> {
    const ask = (ms: number) => this.presence.ask('getoutletusers', outletunkid, 'onoutletusers', ms);
    let users = await ask(OUTLET_USERS_WAIT_MS);
    if (!users && this.presence.renew()) users = await ask(SECOND_WAIT_MS);
    const isSelf = ({ id, logindatetime }: OutletUser) =>
      sameId(id, this.common.getUserID()) && logindatetime === this.announcedAt;
    return (Array.isArray(users) ? (users as OutletUser[]) : [])
      .map((user) => ({
        ...user,
        login_from: user.login_from || BROWSER,
        ...(isSelf(user) && { isSelf: true }),
      }))
      .filter((user) => user.login_from.toUpperCase() === BROWSER.toUpperCase());
  }

  notifyForDayclose(outletunkid: Id): void {
    this.emitEvent('initdayclose', { outletunkid });
  }

  notifyForShiftEnd(userid: Id): void {
    void this.presence.send('notifyEndShift', userid);
  }

  /** Whether the cloud-print socket is connected, or gets so within `ms`. */
  cloudPrintReady(ms: number): Promise<boolean> {
    return this.cloudPrint.ready(ms);
  }

  /** With a `caller`, the footer hears the result too. */
  async getCloudPrintUsers(caller = ''): Promise<unknown[]> {
    await this.cloudPrint.ask(
      'getCloudPrintUsers',
      this.version,
      'cloudPrintServerStatus',
      PRINT_SERVERS_WAIT_MS,
    );
    if (caller) this.notices.showStatus(this.printTerminalActive.length > 0);
    return this.printTerminalActive;
  }

  /** After an outage this terminal may be back some seconds before the one that prints. */
  async findPrintServer(ms: number): Promise<boolean> {
    for (const end = Date.now() + ms; Date.now() < end;) {
      if (this.printTerminalActive.length || (await this.getCloudPrintUsers()).length) return true;
      await new Promise((resolve) => setTimeout(resolve, PRINT_SERVERS_WAIT_MS));
    }
    return false;
  }

  async notifyForCloudPrint(job: CloudPrintJob): Promise<boolean> {
    if (!(await this.findPrintServer(PRINT_SERVER_BACK_MS))) return false;
    return this.cloudPrint.send('initCloudPrint', {
      type: job.type,
      printData: job.printData,
      isReprint: job.isReprint ?? false,
      printOnCaptainPrinter: job.printOnCaptainPrinter ?? false,
      companyunkid: this.common.getCompanyunkid(),
      ...this.version,
      printedby: this.common.getUserSetting().name,
      mark: job.mark,
    });
  }

  /** Tells the terminal that sent a job why it wasn't printed. */
  getPrintResponse(reply: object): void {
    void this.cloudPrint.send('printResponse', { ...reply, ...this.version });
  }

  outletCloudPrintStatus(status: CloudPrintLink): void {
    void this.cloudPrint.send('outletCloudPrintStatus', { ...status, ...this.version });
  }

  private get version(): { apiversion: string } {
    return { apiversion: AppEnvironment.dataVersion };
  }

  private close(): void {
    this.presence.close();
    this.cloudPrint.close();
  }

  private connectMe(): void {
    this.announcedAt = dateTimeText(new Date());
    this.emitEvent('adduser', {
      socketname: this.common.getUserSetting().name,
      outletunkid: String(this.common.getOutletID()),
      room: `company_${this.common.getCompanyunkid()}`,
      id: this.common.getUserID(),
      logindatetime: this.announcedAt,
      login_from: this.storage.read('appSetting')?.device_name ?? BROWSER,
    });
    this.eventListener.publish('socket:connected');
  }

  private connectCloudPrint(): void {
    const terminalunkid = this.common.getFromTerminalConfig('terminalunkid');
    const outletunkids = (this.storage.read('APP_outlet') ?? [])
      .filter((outlet) => terminalunkid && sameId(outlet.cloudserver_terminalunkid, terminalunkid))
      .map((outlet) => outlet.outletunkid);
    void this.cloudPrint.send('addCloudPrintUser', {
      socketname: this.common.getUserSetting().name,
      isCloudPrintServer: outletunkids.length > 0,
      outletunkid: this.common.getOutletID(),
      terminalunkid,
      companyunkid: this.common.getCompanyunkid(),
      ...this.version,
      outletunkids,
    });
    setTimeout(() => this.cloudPrint.connected && this.getCloudPrintUsers('connect'), SIGNED_IN_AFTER_MS);
  }

  private presenceHandlers(): SocketHandlers {
    const isOwnOutlet = (id: Id) => sameId(id, this.common.getOutletID());
    const isMe = (id: Id) => sameId(id, this.common.getUserID());
    return {
      connect: () => this.connectMe(),
      userList: (ids: Id[]) => this.setUsers(ids),
      iamingroup: ({ id }: { id: Id }) => this.setUsers([...this.userlist, id]),
      userLeft: ({ id }: { id: Id }) => {
        const place = this.userlist.findIndex((other) => sameId(other, id));
        this.setUsers(this.userlist.filter((_, index) => index !== place));
      },
      daycloseStarted: ({ outletunkid, username }: { outletunkid: Id; username: string }) => {
        if (!isOwnOutlet(outletunkid) || !isOn(this.common.getOutletConfig('general')?.activatedayclose))
          return;
        const outlet = bold(this.common.getFromTerminalConfig('outletname'));
        void this.zqAlert.showAlertMessage(
          'Dayclose',
          `${bold(username)} from your team has initiated Day close for ${outlet}. Please stop all your operations and log out.`,
        );
      },
      doLogOutForEndShift: ({ id, uname }: { id: Id; uname: string }) => {
        if (!isMe(id)) return;
        this.eventListener.publish('shift:end-wanted');
        // Ended in this very browser.
        if (this.storage.read('ShiftClosed')) return;
        void this.zqAlert.showAlertMessage(
          'Shift',
          `${bold(uname)} wants to end your Shift, Please logout from the system so that he can end your Shift.`,
        );
      },
      checkping: ({ id }: { id: Id }) => {
        if (AppEnvironment.ENV === EnvironmentType.DEVELOPMENT && isMe(id))
          void this.presence.send('pong', this.common.getUserID());
      },
      itemFreezeUnfreeze: (data: unknown) => this.Emiiter$.next({ event: 'itemFreezeUnfreeze', data }),
      DineInRefreshList: (data: DineInRefresh) => {
        this.unseen.set(data.floorUnkID, data);
        if (!this.appLifecycle.isAppInBackground) this.tellUnseen();
      },
      itemMenustock: ({ outletunkid, data }: { outletunkid: Id; data: MenuStock[] }) => {
        if (!isOwnOutlet(outletunkid) || !Array.isArray(data)) return;
        this.storage.add('APP_stockitem', data);
        this.Emiiter$.next({ event: 'itemMenustock', data });
      },
    };
  }

  private cloudPrintHandlers(): SocketHandlers {
    return {
      connect: () => this.connectCloudPrint(),
      // A print server that can't be reached is none.
      disconnect: () => {
        this.printTerminalActive = [];
        this.notices.showStatus(false);
      },
      getSocketId: (id: string) => (this.cloudPrintId = id),
      cloudPrintServerStatus: (terminals: unknown) => {
        this.printTerminalActive = Array.isArray(terminals) ? terminals : [];
      },
      iamingroup: (id: Id) => this.notices.serverCameOrWent(id, true),
      cloudPrintUserLeft: (id: Id) => this.notices.serverCameOrWent(id, false),
      outletCloudPrintStatusChange: (link: CloudPrintLink) => {
        this.notices.linkChanged(link);
        void this.getCloudPrintUsers('linkChanged');
      },
      startCloudPrint: async ({ param, sender }: { param: HandedPrint; sender: string }) =>
        (await this.printService()).printReceived(param, sender),
      showPrintResponse: async (sent: unknown) => {
        const message = String(sent);
        if (!(await this.printService()).hearsOfOwnJob(message)) this.warn(message);
      },
      pgNotification: (result: string) => this.notices.paymentEnded(result),
    };
  }

  /** In a waiter's pocket, a colleague's change costs nothing. */
  private tellUnseen(): void {
    const changes = [...this.unseen.values()];
    this.unseen.clear();
    for (const data of changes) this.EmiiterDineIn$.next({ event: 'DineInRefreshList', data });
    if (changes.some(({ outletUnkID }) => sameId(outletUnkID, this.common.getOutletID())))
      this.eventListener.publish('socket:ordersChanged');
  }

  private setUsers(ids: Id[]): void {
    this.userlist = ids;
    this.eventListener.publish('refreshShiftList');
  }

  private warn(message: string): void {
    void this.zqAlert.showAlertMessage('Warning', escapeHtml(message));
  }
}
