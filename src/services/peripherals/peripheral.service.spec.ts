import { TestBed } from '@angular/core/testing';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OutletSetup } from '../../order/roads/outlet-setup.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { demo } from '../../testing/back-office.ts';
import { heard, otherTerminal } from '../../testing/other-terminal.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { SocketService } from '../sockets/socket.service.ts';
import { PeripheralService } from './peripheral.service.ts';
import { TerminalDevices } from './terminal-devices.service.ts';

const common = new Common();
const storage = new StorageService();

beforeEach(async () => {
  await demo('reset', {});
  await signIn('manager');
});

describe('where a job prints', () => {
  const usual = {
    mode: '1',
    PLATFORM: 'electron',
    server: '999',
    wish: 1,
    serverOn: true,
    servesAnother: false,
  };

  async function arrange(changes: Partial<typeof usual>) {
    const { mode, PLATFORM, server, wish, serverOn, servesAnother } = { ...usual, ...changes };
    const terminal = storage.read('selectedTerminal')!;
    Object.assign(globalThis, { PLATFORM });
    storage.addAll({
      peripheralEnable: mode,
      selectedTerminal: { ...terminal, cloudserver_terminalunkid: server },
      appSetting: { ...storage.read('appSetting')!, print_via_cloudserver: wish },
    });
    if (servesAnother)
      await demo('table/outlet', { set: { cloudserver_terminalunkid: terminal.terminalunkid } });
    if (serverOn) {
      const socket = await otherTerminal(AppEnvironment.urls.cloudprintNotificationSocket);
      socket.emit('addCloudPrintUser', { terminalunkid: server, outletunkids: [terminal.outletunkid] });
      await heard(socket, 'iamingroup');
    }
    void TestBed.inject(SocketService).connect();
    return vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockResolvedValue(true);
  }

  it.each<[Partial<typeof usual>, boolean | string]>([
    [{}, true],
    [{ PLATFORM: 'web', wish: 0 }, true],
    [{ serverOn: false }, 'not active'],
    [{ PLATFORM: 'web', server: '' }, 'not active'],
    [{ server: '' }, false],
    [{ wish: 0 }, false],
    [{ servesAnother: true }, false],
    [{ mode: '0' }, false],
  ])('with %o: %s', async (changes, status) => {
    const alert = await arrange(changes);
    expect(await TestBed.inject(PeripheralService).checkCloudPrintStatus()).toBe(status);
    expect(storage.read('cloudPrintStatus')).toBe(status);
    expect(alert).toHaveBeenCalledTimes(status === 'not active' ? 1 : 0);
  });

  it('warns of no server before the first print until the line is there', async () => {
    const alert = await arrange({ serverOn: false });
    const socketService = TestBed.inject(SocketService);
    socketService.disconnect();
    await TestBed.inject(PeripheralService).prepareCloudPrint();
    expect(alert).not.toHaveBeenCalled();
    void socketService.connect();
    await TestBed.inject(PeripheralService).prepareCloudPrint();
    expect(alert).toHaveBeenCalledOnce();
  });

  it('tells nobody on the login page of a print that has outlasted its session', async () => {
    const alert = await arrange({ serverOn: false });
    storage.add('islogin', false);
    expect(await TestBed.inject(PeripheralService).checkCloudPrintStatus()).toBe('not active');
    expect(alert).not.toHaveBeenCalled();
  });

  it('stays as it was when the back office refuses the count', async () => {
    await arrange({ serverOn: false });
    storage.add('cloudPrintStatus', true);
    await demo('faults', { path: 'terminalapp/getLinkedOutletCloudPrintCount', kind: 'reply' });
    await expect(TestBed.inject(PeripheralService).checkCloudPrintStatus()).rejects.toBe(false);
    expect(storage.read('cloudPrintStatus')).toBe(true);
  });
});

it("a saved device list keeps the menu's layout and the switches, and stands even without its templates", async () => {
  const terminal = TestBed.inject(TerminalDevices);
  const { terminalunkid } = common.getTerminalConfig();
  await TestBed.inject(OutletSetup).saveMenuDisplayConfig({ column: 4 });
  await demo('faults', { path: 'terminalapp/getTerminal', kind: 'reply' });
  await terminal.savePrintSettings(() => ({ printonsave_dinein: false, printonvoid_dinein: true }));
  const templates = storage.read('APP_printingtemplates');
  const devices = [{ devicetype: 'KOTPRINTER', kottemplate: '12' }];

  await demo('faults', { path: 'terminalapp/gettemplateid', kind: 'reply' });
  expect(await terminal.saveDevices(devices)).toBe(false);

  const devicelist = [...devices, { displaySetting: { column: 4 } }];
  expect(await demo(`table/terminal?terminalunkid=${terminalunkid}`)).toMatchObject([
    { devicelist, printSettings: { printonsave_dinein: false, printonvoid_dinein: true } },
  ]);
  expect(common.getTerminalConfig().jsondata).toBe(JSON.stringify(devicelist));
  expect(storage.read('APP_printingtemplates')).toEqual(templates);

  await demo('faults', { path: 'terminalapp/edit', kind: 'reply' });
  await expect(terminal.saveDevices([])).rejects.toThrow();
  expect(terminal.devices).toEqual(devices);
});

it('a saved switch stands, however late the settings come that were read before', async () => {
  const terminal = TestBed.inject(TerminalDevices);
  const early = Promise.withResolvers<string>();
  vi.spyOn(TestBed.inject(PeripheralService), 'getCommonSettings').mockReturnValueOnce(early.promise);
  const fetched = terminal.fetchPrintSettings();
  await terminal.savePrintSettings(() => ({ printonsave_dinein: false }));
  early.resolve('[{"printonsave_dinein":true}]');
  await fetched;
  expect(terminal.printSettings).toMatchObject({ printonsave_dinein: false });
});

it("the shell's print server is started, and gets a message with every page", () => {
  Object.assign(globalThis, { PLATFORM: 'electron' });
  const send = vi.spyOn(TestBed.inject(DesktopShell), 'send');
  const service = TestBed.inject(PeripheralService);
  service.startPrinterServer();
  service.sendPrinterData([
    { devicetype: 'LABEL', devicename: 'Cups', htmlarray: [{ htmldata: 'a' }, { htmldata: 'b' }] },
    { devicetype: 'RECEIPT', order_id: 'D1-1', htmlarray: [{ htmldata: 'c' }] },
  ]);
  expect(send.mock.calls.map(([, payload]) => payload)).toMatchObject([
    { command: 'connect-server', port: 8006 },
    { command: 'connect-client', port: 8006 },
    {
      command: 'send-printer-data',
      message: [
        { html: 'a', devicetype: 'KOT', device: 'Cups', printTitle: '' },
        { html: 'b' },
        { html: 'c', devicetype: 'RECEIPT', printTitle: 'D1-1' },
      ],
    },
  ]);
});

it('changes and removes the device that was chosen, whatever another tab or terminal has changed since', async () => {
  const terminal = TestBed.inject(TerminalDevices);
  const printer = (devicename: string) => ({ devicetype: 'MINIREPORT', devicename });
  await terminal.saveDevices(['Bar', 'Terrace', 'Kitchen'].map(printer));
  const [, terrace, kitchen] = terminal.devices;
  await terminal.saveDevices([terrace, kitchen]);
  const names = () => terminal.devices.map(({ devicename }) => devicename);

  await terminal.change(terrace, printer('Garden'));
  expect(names()).toEqual(['Garden', 'Kitchen']);
  const { terminalunkid } = common.getTerminalConfig();
  const elsewhere = { devicelist: ['Garden', 'Kitchen', 'Cellar'].map(printer) };
  await demo('table/terminal', { where: { terminalunkid }, set: elsewhere });
  await expect(terminal.change(terrace)).rejects.toThrow('changed or deleted in another tab');
  await terminal.change(kitchen);
  expect(names()).toEqual(['Garden', 'Cellar']);
});
