import { TestBed } from '@angular/core/testing';
import type { PrintJob } from '../engine/routing.ts';
import { BluetoothPlugin } from './bluetooth-plugin.fixture.ts';
import { BluetoothPrinters } from './bluetooth-printers.ts';

const TICKET: PrintJob = {
  ...{ deviceaddress: 'Belt', connectiontype: 'BLUETOOTH', devicetype: 'KOT', isTextPrint: true },
  htmlarray: [{ htmldata: ['Soup, no nuts'] }],
};

describe('with a plugin that says of a lost link only what it does', () => {
  let plugin: BluetoothPlugin;
  beforeEach(() => vi.stubGlobal('bluetoothClassicSerial', (plugin = new BluetoothPlugin())));
  afterEach(() => vi.unstubAllGlobals());

  it('gives one printer a ticket of text and a bill as a picture, each over a link of its own', async () => {
    const bill = {
      ...TICKET,
      ...{ isTextPrint: false, paperWidth: '288px', htmlarray: [{ htmldata: '<p>Soup 4.00</p>' }] },
    };
    const printers = TestBed.inject(BluetoothPrinters);
    const outcomes = [TICKET, bill, TICKET].flatMap((job) => printers.sendToBluetooth([job]));
    expect(await Promise.all(outcomes)).toEqual(['printed', 'printed', 'printed']);
    const [first, picture, last] = plugin.received;
    expect(first).toContain('Soup, no nuts');
    expect([picture.slice(0, 5), picture.slice(-4)]).toEqual(['\x1b@\x1dv0', '\x1dVB\0']);
    expect(last).toBe(first);
  });

  it.each([true, false])(
    'counts no job as printed whose printer was lost, as text: %s',
    async (isTextPrint) => {
      const job = { ...TICKET, isTextPrint, paperWidth: '288px' };
      const [outcome] = TestBed.inject(BluetoothPrinters).sendToBluetooth([job]);
      await expect.poll(() => plugin.received.join()).toContain('\x1b@');
      plugin.lose('Belt');
      expect(await outcome).toBe('perhaps');
    },
  );
});

it('gives a printer up from which no answer comes, and goes on with the next', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const calls: string[] = [];
  const call =
    (name: string, silent?: string) =>
    (...args: unknown[]) => {
      const [address] = args;
      calls.push(`${name} ${String(address)}`);
      if (address !== silent) (args.at(-2) as () => void)();
    };
  vi.stubGlobal('bluetoothClassicSerial', {
    isEnabled: (success: () => void) => success(),
    connect: call('connect', 'Away'),
    write: call('write', 'Stuck'),
    disconnect: call('disconnect'),
  });
  const outcomes = Promise.all(
    TestBed.inject(BluetoothPrinters).sendToBluetooth(
      ['Away', 'Stuck', 'Fine'].map((deviceaddress) => ({
        ...{ deviceaddress, connectiontype: 'BLUETOOTH', devicetype: 'KOT', isTextPrint: true },
        htmlarray: [{ htmldata: ['Soup'] }],
      })),
    ),
  );
  await vi.advanceTimersByTimeAsync(63_000);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  expect(await outcomes).toEqual(['not printed', 'perhaps', 'printed']);
  const repeated = calls.filter((one, at) => !one.endsWith('Fine') && calls.indexOf(one) < at);
  expect(repeated).toEqual([]);
});
