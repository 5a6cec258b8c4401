import { connectOnPhone } from './phone-connection.ts';

/** As the plugin does, it serves one call after another. */
const plugin = vi.hoisted(() => {
  const calls: string[] = [];
  let last = Promise.resolve();
  const connect = ({ ipAddress }: { ipAddress: string }) => {
    const [takes, answer] = { off: [20_000, 'timed out'], busy: [5, 'ECONNREFUSED'] }[ipAddress] ?? [5];
    calls.push(ipAddress);
    const reply = last
      .then(() => new Promise((resolve) => setTimeout(resolve, takes as number)))
      .then(() => {
        if (answer) throw new Error(`Connection failed: ${answer}`);
        return { client: 0 };
      });
    last = reply.then(
      () => undefined,
      () => undefined,
    );
    return reply;
  };
  return { calls, TcpSocket: { connect } };
});
vi.mock('capacitor-tcp-socket', () => plugin);

it('a printer that is off holds the phone up once in half a minute, and one that is busy is asked again', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const asked = async (...addresses: string[]) => {
    plugin.calls.length = 0;
    const results = Promise.allSettled(addresses.map((ip) => connectOnPhone(ip, 9100)));
    await vi.advanceTimersByTimeAsync(21_000);
    await results;
    return plugin.calls.join();
  };
  expect(await asked('off', 'off', 'busy', 'on')).toBe('off,busy,on');
  expect(await asked('off', 'busy', 'on')).toBe('busy,on');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await asked('off')).toBe('off');
});
