import { onTestFinished } from 'vitest';
import type { OrderRecord, StoredPart } from '../../order/engine/order-record.ts';
import { readOrder } from '../../order/engine/read-order.ts';
import type { ServiceMessage } from './sync-messages.ts';
import { OrderSyncWorker } from './sync-run.ts';

interface Request {
  url: string;
  data: string;
  apiCallCount?: number;
}
type Args = Record<string, string>;

/** A read without an answer is sent three times. */
const LAST_REPEAT = 2;
const LISTS = ['orderdata', 'paymentdata', 'extrachargedata', 'discountdata', 'tipdata', 'roundoff'] as const;

/** The worker on the test's own thread, where its requests can be answered. */
class NearWorker extends EventTarget {
  private readonly awaited: ((forms: string) => void)[] = [];

  postMessage(message: ServiceMessage): void {
    if (message.action === 'orders') return this.awaited.shift()?.(message.data);
    const send = (data: object) => void this.dispatchEvent(new MessageEvent('message', { data }));
    const ask = (keys: string[]) =>
      new Promise<string>((resolve) => {
        this.awaited.push(resolve);
        send({ action: 'sendOrders', keys });
      });
    void new OrderSyncWorker(message.data, send, ask).run();
  }

  terminate(): void {
    this.awaited.length = 0;
  }
}

/** A back office that stores what it is sent and recognises nothing: whatever comes without an id is new. */
export class PlainOffice {
  readonly orders: OrderRecord[] = [];
  /** How many orders it has been sent. */
  received = 0;
  /** For the next request to a path, with its repeats. */
  readonly faults = new Map<string, 'lose-request' | 'lose-reply'>();
  private lastId = 0;

  /** Answers the order paths until the test ends; the demo back office goes on answering the others. */
  constructor() {
    const realFetch = fetch;
    vi.stubGlobal('Worker', NearWorker);
    vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
      const request = url.includes('/index.php/') && (JSON.parse(init.body as string) as Request);
      return request && request.url?.startsWith('order/')
        ? Response.json(this.answer(request, url.includes('/sync/')))
        : realFetch(url, init);
    });
    onTestFinished(() => void vi.unstubAllGlobals());
  }

  private answer({ url, data, apiCallCount = 0 }: Request, fromWorker: boolean): object {
    const fault = this.faults.get(url);
    if (fromWorker || url.startsWith('order/save') || apiCallCount === LAST_REPEAT) this.faults.delete(url);
    const reply = fault === 'lose-request' ? {} : this.carryOut(url, JSON.parse(data) as Args);
    if (fault) throw new TypeError('Failed to fetch');
    return { status: 'success', statusCode: 200, ...reply };
  }

  private carryOut(path: string, args: Args): object {
    if (path.startsWith('order/save')) {
      const saved_orders = Object.values(args as object).map((order) =>
        this.store(readOrder(order as OrderRecord)),
      );
      return { ...saved_orders[0], saved_orders };
    }
    if (path === 'order/get') {
      const ids = args['foliounkid'].split(',');
      return { data: this.orders.filter(({ guestdata }) => ids.includes(guestdata.foliounkid!)) };
    }
    const list = this.orders
      .filter(({ paymentdata }) => args['order_status'] === (paymentdata.length ? 'settled' : 'running'))
      .map(({ guestdata }) => ({ ...guestdata, order_timestamp: guestdata.guestunkid }));
    return { list };
  }

  private store(sent: OrderRecord) {
    this.received++;
    const foliounkid = (sent.guestdata.foliounkid ||= String(++this.lastId));
    const index = this.orders.findIndex(({ guestdata }) => guestdata.foliounkid === foliounkid);
    for (const list of LISTS) {
      const parts: StoredPart[] = sent[list];
      for (const part of parts) part.foliodetailunkid ??= String(++this.lastId);
      const before: StoredPart[] = this.orders[index]?.[list] ?? [];
      parts.unshift(
        ...before.filter((old) => !parts.some((part) => part.foliodetailunkid === old.foliodetailunkid)),
      );
    }
    this.orders[index < 0 ? this.orders.length : index] = sent;
    return { guestunkid: sent.guestdata.guestunkid, foliounkid };
  }
}
