/*
 * Tests the relay over real WebSockets, in two settings. Where redis-server can be run, relays are
 * processes of their own on one Redis, and are flooded, cut off from it and measured from outside.
 * The single instance runs inside the test process without Redis, so its log can be read and its
 * timers replaced. In both, `client` opens a connection and collects what it hears, and `terminal`
 * also registers it for an outlet. The tests of the first group share `redis`, `a` and `b`, so
 * each takes outlets of its own.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocket } from 'ws';
import { ContactlessRelayServer } from './contactless-relay-server.ts';
import { logTo } from './log.ts';
import { connect, type Running, startRedis, startRelay } from './servers.fixture.ts';

async function client({ port }: { port: number }, event?: string, data?: object) {
  const socket = await connect(port, event, data);
  const heard: { event: string; data: Record<string, unknown> }[] = [];
  socket.on('message', (bytes: Buffer) => heard.push(JSON.parse(bytes.toString()) as (typeof heard)[0]));
  socket.on('error', () => undefined);
  onTestFinished(() => socket.terminate());
  // `extra` must not arrive: `wireForm` passes on `event` and `data` alone.
  const send = (event: unknown, data: unknown) => socket.send(JSON.stringify({ event, data, extra: 1 }));
  return { socket, heard, send, marks: () => heard.map(({ data }) => data['mark']) };
}

const terminal = (relay: { port: number }, outlet_id: unknown) =>
  client(relay, 'veltra_reg_outlet', { outlet_id });

const megabytesOf = ({ pid }: Running) => Number(execFileSync('ps', ['-o', 'rss=', '-p', `${pid}`])) / 1024;

/** Small messages for an outlet without terminals, as fast as they are taken. */
const FLOOD = `
  const socket = new (require('ws').WebSocket)('ws://127.0.0.1:' + process.argv[1]);
  const text = '{"event":"new_order","data":{"outletunkid":9}}';
  const send = () => { for (let n = 0; n < 500 && socket.bufferedAmount < 1e6; n++) socket.send(text); };
  socket.on('open', () => setInterval(send, 10));`;

const hasRedis = !spawnSync('redis-server', ['--version']).error;
if (!hasRedis) console.warn('There is no redis-server: the relay is tested as a single instance only.');

describe.runIf(hasRedis)('two instances on one Redis', () => {
  let redis: Running, a: Running, b: Running;

  beforeAll(async () => {
    redis = await startRedis();
    [a, b] = await Promise.all([startRelay(redis), startRelay(redis)]);
  });
  afterAll(() => Promise.all([a, b, redis].map((server) => server.kill())));

  it('bring each message to those whom it names, and only from those who may send it', async () => {
    // '12' and 12 name the same outlet, so till and tablet both stand for it, on different
    // instances.
    const [till, bar] = [await terminal(a, '12'), await terminal(a, 13)];
    const tablet = await terminal(b, 12);
    const phone = await client(b, 'cld_reg_device', { outlet_id: 12, device_id: 'p1' });
    const payer = await client(b, 'veltra_reg_pg', { cmnpgtransactionid: 7 });
    const page = await client(a, 'cmnpg_reg', { cmnpgtransactionid: '7' });
    const otherPage = await client(a, 'cmnpg_reg', { cmnpgtransactionid: '8' });
    const stranger = await client(a);
    const everybody = { till, bar, tablet, phone, payer, page, otherPage, stranger };
    const toAll = { outletunkid: 12, device_id: 'p1', cmnpgtransactionid: 7 };

    // Everyone tries all three restricted events. The bar, registered for outlet 13, may send a
    // status to any device but no `order_manipulated` for outlet 12; of the two pages, only the
    // one registered under 7 may answer the payer.
    for (const [name, { send, socket }] of Object.entries(everybody)) {
      for (const event of ['order_manipulated', 'order_status_update', 'cmnpg_res'])
        send(event, { ...toAll, mark: name });
      // The pong shows that the relay has read this client's three messages before the next one
      // sends.
      socket.ping();
      await once(socket, 'pong');
    }
    stranger.send('new_order', { outletunkid: '12', mark: 'order' });

    const sorted = ({ marks }: typeof till) => marks().sort();
    await expect
      .poll(() => Object.values(everybody).map(sorted))
      .toEqual([
        ['order', 'tablet', 'till'],
        [],
        ['order', 'tablet', 'till'],
        ['bar', 'tablet', 'till'],
        ['page'],
        [],
        [],
        [],
      ]);
    expect(payer.heard).toEqual([{ event: 'cmnpg_res', data: { ...toAll, mark: 'page' } }]);
  });

  it('outlive nonsense, a message of 10 MB and a client that never reads', async () => {
    const [listener, deaf] = [await terminal(b, 20), await terminal(b, 21)];
    const [vandal, glutton] = [await terminal(a, 22), await client(a)];
    // Valid JSON, but 100,000 arrays deep, for the case in which `wireForm` can't write it again.
    const deep = `{"event":"new_order","data":{"outletunkid":20,"a":${'['.repeat(1e5)}${']'.repeat(1e5)}}}`;
    listener.socket.removeAllListeners('message');
    let last = '';
    listener.socket.on('message', (bytes: Buffer) => (last = bytes.toString()));
    const texts = ['', '{', 'null', '[]', '{"event":"new_order"}', Buffer.from([255, 0]), deep];
    for (const text of texts) vandal.socket.send(text);
    // 'constructor' would be found on a plain object, though not in a Map, and String() throws on
    // an object whose `toString` is 1.
    for (const event of [null, 5, {}, 'constructor', 'new_order', 'veltra_reg_outlet'])
      for (const data of [null, [], 'x', { outletunkid: { toString: 1 }, outlet_id: { toString: 1 } }])
        vandal.send(event, data);
    glutton.send('new_order', { outletunkid: 20, text: 'x'.repeat(10_000_000) });
    await once(glutton.socket, 'close');

    deaf.socket.pause();
    const text = 'x'.repeat(1_000_000);
    for (let round = 0; round < 300; round++) {
      vandal.send('new_order', { outletunkid: 21, text });
      vandal.send('new_order', { outletunkid: 20, round });
      // The brace ends the number, so round 1 isn't mistaken for 11. Hearing each round before the
      // next is sent keeps the relays in step with the sender.
      while (!last.includes(`"round":${round}}`)) await once(listener.socket, 'message');
    }

    // Had `b` kept all that the deaf client left unread, it would hold 300 MB for that client
    // alone.
    expect(megabytesOf(b)).toBeLessThan(300);
    // A paused socket doesn't get as far as its close, so it must read again first.
    deaf.socket.resume();
    await once(deaf.socket, 'close');
    expect(deaf.heard.length).toBeLessThan(50);
  });

  it('stay small and deliver on time while a client floods one of them', async () => {
    const flooded = await startRelay(redis);
    onTestFinished(() => flooded.kill());
    const [till, sender] = [await terminal(b, 40), await client(flooded)];
    // A process of its own, so that the flood doesn't disturb the time measured here. With `-e`
    // there is no script path, and the port is `process.argv[1]`.
    const flooder = spawn(process.execPath, ['-e', FLOOD, `${flooded.port}`]);
    onTestFinished(() => void flooder.kill());
    // Sorted, the 60 delays have their upper median at index 30, so 29 slow deliveries do no harm.
    const delays: number[] = [];
    for (let mark = 1; mark <= 60; mark++) {
      const start = Date.now();
      sender.send('new_order', { outletunkid: 40, mark });
      await expect.poll(() => till.marks().at(-1), { interval: 10 }).toBe(mark);
      delays.push(Date.now() - start);
      // At most six or seven messages a second, below the 20 that a stranger such as `sender` is
      // granted.
      await new Promise((resolve) => setTimeout(resolve, 150));
    }
    // The usual one: this machine may have more to do than this.
    expect(delays.sort((x, y) => x - y)[30]).toBeLessThan(500);
    expect(megabytesOf(flooded)).toBeLessThan(350);
  });

  it('lose nothing that is sent while Redis is away or just back, and keep its order', async () => {
    // The sender registers too, because its 100 messages a second are more than a stranger may
    // send.
    const [here, there, sender] = [await terminal(a, 30), await terminal(b, 30), await terminal(a, 31)];
    const sent: number[] = [];
    // `push` returns the new length, which is also the number just added: 1, 2, 3.
    const send = () => sender.send('new_order', { outletunkid: 30, mark: sent.push(sent.length + 1) });
    for (let restart = 0; restart < 3; restart++) {
      await redis.kill();
      const sending = setInterval(send, 10);
      redis = await startRedis(redis.port);
      await expect.poll(() => sent.length).toBeGreaterThan(50 * (restart + 1));
      clearInterval(sending);
      send();
      // `sent` itself is the expected list, so a lost, doubled or swapped message fails.
      await expect.poll(() => [here.marks(), there.marks()]).toEqual([sent, sent]);
    }
  });
});

describe('a single instance', () => {
  /** Where the relay's timers are fake: a longer interval would move its clock on with each look. */
  const CLOCK_STANDS = { interval: 0 };

  async function start(heartbeatMs?: number) {
    const server = createServer();
    let logged = '';
    const relay = new ContactlessRelayServer(server, { log: logTo((text) => (logged += text)), heartbeatMs });
    await once(server.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => (relay.close(), void server.close()));
    return { port: (server.address() as AddressInfo).port, lines: () => logged.trimEnd().split('\n') };
  }

  it('delivers by the latest registration, answers the health check, and lets nobody forge a log line', async () => {
    const relay = await start();
    const till = await terminal(relay, 1);
    // Written raw, the text after the line break would make a log line without a time, which the
    // pattern below rejects.
    till.send('x\n[RELAY   ]: forged', {});
    till.send('veltra_reg_outlet', { outlet_id: 2 });
    // The message for outlet 1 goes first, so it would be heard before 2 if the old registration
    // still held.
    for (const outletunkid of [1, 2]) till.send('updated_order', { outletunkid, mark: outletunkid });
    await expect.poll(till.marks).toEqual([2]);

    const address = `http://127.0.0.1:${relay.port}`;
    expect(await (await fetch(`${address}/qnu/healthcheck8994`)).text()).toBe('hi from contactless');
    expect((await fetch(address)).status).toBe(404);
    for (const line of relay.lines()) expect(line).toMatch(/^\[[A-Z ]{8}\]:\[.+\] - /);
  });

  it('takes 20 messages a second from a stranger, and all from a terminal', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const relay = await start();
    const [till, bar, stranger] = [await terminal(relay, 1), await terminal(relay, 2), await client(relay)];
    for (let mark = 0; mark < 50; mark++) stranger.send('new_order', { outletunkid: 1, mark });
    for (let mark = 0; mark < 500; mark++) till.send('new_order', { outletunkid: 2, mark });
    await expect.poll(() => bar.heard.length, CLOCK_STANDS).toBe(500);
    // Of 50 messages, 20 pass at once, 20 after a second and the last 10 after another: held back,
    // not dropped.
    for (const count of [20, 40, 50]) {
      await expect.poll(() => till.heard.length, CLOCK_STANDS).toBe(count);
      vi.advanceTimersByTime(1000);
    }
    expect(till.marks()).toEqual(Array.from({ length: 50 }, (_, mark) => mark));
  });

  it('cuts a connection that answers no ping, and keeps one that does', async () => {
    vi.useFakeTimers({ toFake: ['setInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const relay = await start(300);
    const { socket: awake } = await client(relay);
    const asleep = new WebSocket(`ws://127.0.0.1:${relay.port}`, { autoPong: false });
    let pings = 0;
    let end = 0;
    awake.on('ping', () => pings++);
    asleep.on('close', (code) => (end = code));
    await once(asleep, 'open');
    for (const beat of [1, 2]) {
      vi.advanceTimersByTime(300);
      await expect.poll(() => pings, CLOCK_STANDS).toBe(beat);
      // Once this is answered, the relay has read the answer to its own.
      awake.ping();
      await once(awake, 'pong');
    }
    // 1006 is what `ws` reports for a connection that ended without a close frame.
    await expect.poll(() => end, CLOCK_STANDS).toBe(1006);
  });
});
