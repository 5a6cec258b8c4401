import { inject, Injectable, type OnDestroy } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { printsViaCloud } from '../../core/device/prints-via-cloud.ts';
import type { TerminalPrintSettings } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { StoredRecords } from '../../core/records/stored-records.ts';
import { type Id, type JsonText, type Numeric, sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { type PrinterJob, printerDataOf } from '../../platform/printing/shell-print-server.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import type { CloudPrintLink } from '../sockets/socket-messages.ts';
import { SocketService } from '../sockets/socket.service.ts';

export type CloudPrintStatus = StoredRecords['cloudPrintStatus'];

export interface TerminalDeviceUpdate extends TerminalPrintSettings {
  deviceid?: string;
  terminalunkid: Id;
  terminalname: string;
  devicelist: readonly object[];
}

/** A printer as the back office's items name it. */
export interface VirtualDevice {
  deviceunkid: Id;
  device_name: string;
  device_type: string;
}

export interface PrintTemplateOption {
  templateunkid: Id;
  template_name: string;
  /** The leading "--Select--" row has none. */
  type?: string;
}

/** The first screen of a session asks before the socket is there. */
const CONNECTION_WAIT_MS = 3000;
/** Right after a start, its first answer may say that nobody prints. */
const SERVER_WAIT_MS = 2000;
const PRINT_SERVER = { ip: '127.0.0.1', port: 8006 };

/** The back office's side of a terminal's devices, and the choice between printing here and through another terminal. */
@Injectable({ providedIn: 'root' })
export class PeripheralService implements OnDestroy {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly socketService = inject(SocketService);
  private readonly shell = inject(DesktopShell);
  private readonly databaseService = inject(DatabaseService);
  private readonly failures = new Failures('PERIPHERAL');
  private readonly common = new Common();
  private stopListening?: () => void;

  ngOnDestroy(): void {
    this.stopListening?.();
  }

  /** For a desktop shell that runs a print server of its own. */
  startPrinterServer(): void {
    if (!AppPlatform.isDesktop) return;
    this.stopListening ??= this.shell.on('printer-wv-command', (reply) =>
      this.databaseService.logIt('INFO', reply, 'PERIPHERAL'),
    );
    for (const command of ['connect-server', 'connect-client'])
      this.shell.send('printer-ipc-command', { command, ...PRINT_SERVER });
  }

  sendPrinterData(jobs: PrinterJob[]): void {
    this.shell.send('printer-ipc-command', { command: 'send-printer-data', message: printerDataOf(jobs) });
  }

  connectPrinterClient(): void {
    // `startPrinterServer` has connected it.
  }

  printerTypeConnectionUpdate(update: TerminalDeviceUpdate): Promise<unknown> {
    return this.post('terminalapp/edit', update);
  }

  /** The templates by their ids. */
  checkTemplate(ids: Id[]): Promise<StoredRecords['APP_printingtemplates']> {
    return this.post('terminalapp/gettemplateid', ids);
  }

  async getCommonSettings(data: { terminalunkid: Id }): Promise<JsonText | undefined> {
    return (await this.get<{ commonsetting?: JsonText } | undefined>('terminalapp/getTerminal', data))
      ?.commonsetting;
  }

  async virtualDeviceList(): Promise<VirtualDevice[]> {
    const { data } = await this.API.doGetCombo<VirtualDevice[]>({ url: 'terminalapp/devicelist' });
    return Array.isArray(data) ? data : [];
  }

  getPrintingTemplete(): Promise<PrintTemplateOption[]> {
    return this.API.getCombo('printingtemplate') as Promise<object[]> as Promise<PrintTemplateOption[]>;
  }

  async linkOutletCloudPrint(link: CloudPrintLink): Promise<void> {
    await this.post('terminalapp/linkOutletCloudPrint', link);
    this.socketService.outletCloudPrintStatus(link);
  }

  /** For how many outlets the terminal prints. */
  async getLinkedOutletCloudPrintCount(data: { terminalunkid: Id }): Promise<number> {
    return Number(await this.get<Numeric>('terminalapp/getLinkedOutletCloudPrintCount', data));
  }

  checkOutletCloudPrintStatus(data: {
    outletunkid: Id;
  }): Promise<{ cloudserver_terminalunkid?: Id } | undefined> {
    return this.get('terminalapp/checkOutletCloudPrintStatus', data);
  }

  editDeviceOutletcloudPrint(wish: CloudPrintLink & { printViaCloudServer: boolean }): Promise<unknown> {
    return this.post('terminalapp/editDeviceOutletcloudPrint', wish);
  }

  /** Before anything is to be printed, a line that is still coming up is no reason to warn. */
  async prepareCloudPrint(): Promise<void> {
    const isConnected = await this.socketService.cloudPrintReady(CONNECTION_WAIT_MS);
    await unlessDismissed(this.checkCloudPrintStatus(!isConnected));
  }

  /**
   * Decides where the next job prints, stores that under `cloudPrintStatus`, and warns when it can't print at all.
   * Rejects with false when the back office can't be asked; the last decision stands then. `isKnown`: the user has been
   * warned.
   */
  async checkCloudPrintStatus(isKnown = false): Promise<CloudPrintStatus> {
    const decision = await this.decide();
    const status = typeof decision === 'string' ? 'not active' : decision;
    // A print may outlast its session, whose texts have gone: whoever signs in next finds it in the dock.
    if (typeof decision === 'string' && !isKnown && this.storage.read('islogin'))
      this.failures.tell(text('front_common.lbl_warning'), text(decision));
    if (status !== this.storage.read('cloudPrintStatus')) this.storage.add('cloudPrintStatus', status);
    return status;
  }

  /** Or why it prints nowhere. */
  private async decide(): Promise<boolean | TextKey> {
    const { terminalunkid = '', cloudserver_terminalunkid: server } =
      this.storage.read('selectedTerminal') ?? {};
    if (!this.common.isPeripheralMode()) return false;
    if (!server && AppPlatform.isWeb) return 'common.lbl_cloud_print_warning';
    // Whatever the count would be: a terminal with printers of its own prints without the back office.
    if (!server || !printsViaCloud(this.storage) || sameId(server, terminalunkid)) return false;

    const count = await this.getLinkedOutletCloudPrintCount({ terminalunkid }).catch(this.failures.log);
    if (count === undefined) return Promise.reject(false);
    if (count > 0) return false;
    const isConnected = await this.socketService.cloudPrintReady(CONNECTION_WAIT_MS);
    const servers = await this.socketService.getCloudPrintUsers();
    const isThere = servers.length > 0 || (isConnected && this.socketService.findPrintServer(SERVER_WAIT_MS));
    return (await isThere) || 'common.lbl_cloud_print_availablity_warning';
  }

  private async post<Data>(path: string, body: object): Promise<Data> {
    return accepted(await this.API.doPostArray<Data>(tunnel(path, body)), 'Success').data;
  }

  private async get<Data>(url: string, data: object): Promise<Data> {
    return accepted(await this.API.doGet<Data>({ url, data }), 'Success').data;
  }
}
