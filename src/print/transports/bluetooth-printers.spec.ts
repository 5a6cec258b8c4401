import { TestBed } from '@angular/core/testing';
import { BluetoothPrinters } from './bluetooth-printers.ts';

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
  await vi.advanceTimersByTimeAsync(61_000);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  expect(await outcomes).toEqual(['not printed', 'perhaps', 'printed']);
  const repeated = calls.filter((one, at) => !one.endsWith('Fine') && calls.indexOf(one) < at);
  expect(repeated).toEqual([]);
});
