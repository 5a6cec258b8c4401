/*
 * Runs one synchronisation of the device's orders with the back office and reports the outcome as
 * messages. It reads the running orders there, lets `planSync` decide the direction of every
 * order, pushes in batches, and then fetches what is newer or lacking here. The plan is shared,
 * changing state: sorting the left-over orders adds to its pushes, and pushing adds to its pulls,
 * so the steps can't be reordered freely. Fetching runs as one chain of promises beside the
 * pushes, and its failures come to light when the chain is awaited at the end.
 */
import { isAccepted } from '../api/refusal.ts';
import type { SyncStart, WorkerMessage } from './sync-messages.ts';
import {
  chunks,
  type CloudEntry,
  FETCH_SIZE,
  isLater,
  planSync,
  type SyncOrder,
  type SyncPlan,
} from './sync-plan.ts';

/**
 * Orders in one push: 45 orders go up as 20, 20 and 5.
 */
export const BATCH_SIZE = 20;
/** Reading back slows the pushes down, so it waits for them; but a long run must keep what it has achieved. */
const READ_BACK_AFTER_MS = 5000;
/**
 * Holds for each single request, not for the run as a whole.
 */
const TIMEOUT_MS = 130_000;

/**
 * One shape for all replies: `list` answers the reading of running orders, `data` that of whole
 * orders, `saved_orders` a push. Nothing checks the parsed JSON against it, so its fields are
 * optional and callers must test them.
 */
interface SyncReply {
  statusCode?: number | string;
  list?: CloudEntry[];
  data?: SyncOrder[];
  saved_orders?: { guestunkid: string; oldguestunkid?: string; foliounkid: string }[];
}

/** The comparing and the network traffic of one run. Only the receiver of its messages touches the database. */
export class OrderSyncWorker {
  private readonly start: SyncStart;
  private readonly send: (message: WorkerMessage) => void;
  private readonly askForOrders: (keys: string[]) => Promise<string>;
  /** How many of the plan's pull updates have been asked for, and the end of fetching them. */
  private asked = 0;
  /**
   * The tail of the chain: new fetches are hung on it, so they run one after another. Once a link
   * has failed, those behind it are skipped and reject with the same error.
   */
  private pulled = Promise.resolve();

  constructor(
    start: SyncStart,
    send: (message: WorkerMessage) => void,
    askForOrders: (keys: string[]) => Promise<string>,
  ) {
    this.start = start;
    this.send = send;
    this.askForOrders = askForOrders;
  }

  /**
   * A failure in the run becomes an `error` message; messages sent before it stand, so their
   * receiver keeps what was achieved.
   */
  async run(): Promise<void> {
    try {
      this.send(await this.synchronise());
    } catch (error) {
      this.send({ action: 'error', data: { msg: error instanceof Error ? error.message : String(error) } });
    }
  }

  private async synchronise(): Promise<WorkerMessage> {
    const { url, data } = JSON.parse(this.start.runningOrderHit) as { url: string; data: object };
    const cloud = (await this.read(url, data)).list ?? [];
    const local = JSON.parse(this.start.localOrders) as SyncOrder[];
    const plan = planSync(local, this.start, cloud);

    // Only what the user is told depends on it.
    await this.showClosed(plan).catch(() => undefined);
    // Must come before the push, which counts and cuts up `pushUpdates` as it begins.
    const obsolete = await this.sortLeftOver(plan);
    const { accepted, refused } = await this.push(plan).catch(async (error: unknown) => {
      // What went up before the failure needn't go again.
      await this.pullUpdates(plan, 1).catch(() => undefined);
      throw error;
    });
    // Updates first: an order that got a new key frees its old one for the order that owns it.
    await this.pullUpdates(plan, 1);
    // `missing` dates from the planning, while the push has since added to `pullUpdates`. Without
    // the filter, an order that turned out to be one of ours would be fetched twice and also be
    // added as a new one.
    for await (const orders of this.fetchOrders(
      [...plan.missing].filter((id) => !plan.pullUpdates.has(id)),
    )) {
      this.send({ action: 'addOrderToLocal', data: JSON.stringify(orders) });
    }
    // Thrown only now, so that a refused order doesn't keep the others from being fetched. The
    // removals below are then not sent in this run.
    if (refused.length) throw new Error(`The back office didn't take the orders ${refused.join(', ')}.`);

    const settled = new Set(this.start.settledOrders);
    // An accepted order leaves the device only if it is among the settled ones; the obsolete ones
    // go in any case.
    const removals = [...obsolete, ...accepted.filter((order) => settled.has(order.guestdata.guestunkid))];
    if (removals.length) return { action: 'removeOrderFromLocal', data: JSON.stringify(removals) };
    const exchanged = plan.pullUpdates.size + plan.missing.size > 0;
    return { action: 'syncFinished', data: { msg: exchanged ? 'sync finished' : 'no changes' } };
  }

  private async showClosed({ closed }: SyncPlan): Promise<void> {
    for await (const orders of this.fetchOrders(closed)) {
      this.send({ action: 'ordersClosed', data: JSON.stringify(orders) });
    }
  }

  /** Left-over orders that are newer than the back office's join the push; the others are given back. */
  private async sortLeftOver({ leftOver, pushUpdates }: SyncPlan): Promise<SyncOrder[]> {
    const idOf = (order: SyncOrder) => String(order.guestdata.foliounkid);
    const headers = new Map<string, SyncOrder['guestdata']>();
    for await (const orders of this.fetchOrders(leftOver.map(idOf))) {
      for (const order of orders) headers.set(idOf(order), order.guestdata);
    }
    const obsolete: SyncOrder[] = [];
    for (const order of leftOver) {
      const header = headers.get(idOf(order));
      // `isLater` is strict, so an order with equal times counts as obsolete, as does one that the
      // back office didn't return. `pushUpdates` is the plan's own array: what is added here goes
      // up with the push.
      (header && isLater(order, header) ? pushUpdates : obsolete).push(order);
    }
    return obsolete;
  }

  private async push(plan: SyncPlan): Promise<{ accepted: SyncOrder[]; refused: string[] }> {
    const accepted: SyncOrder[] = [];
    const refused: string[] = [];
    // One timer for the whole push. Batches that finish earlier queue their read-back on it; for
    // later ones it starts right away.
    const isLongRun = new Promise((resolve) => setTimeout(resolve, READ_BACK_AFTER_MS));
    const batches = chunks([...plan.newOrders, ...plan.pushUpdates], BATCH_SIZE);
    let next: Promise<string> | undefined;
    for (const [index, batch] of batches.entries()) {
      const body = await (next ?? this.batchBody(plan, batch, index));
      // Made while this one is on its way.
      next = batches[index + 1] && this.batchBody(plan, batches[index + 1], index + 1);
      const reply = await this.post(this.start.syncOrderUrl, body);
      // A reply that names no saved order at all ends the run; one that merely leaves some out
      // marks those as refused.
      if (!reply.statusCode || !reply.saved_orders?.length) throw new Error(JSON.stringify(reply));
      // The old key comes first because it is the one the device sent, and the batch is looked up
      // by it below.
      const ids = new Map(
        reply.saved_orders.map((s) => [String(s.oldguestunkid || s.guestunkid), s.foliounkid]),
      );
      const taken: Record<string, string> = {};
      for (const order of batch) {
        const key = order.guestdata.guestunkid;
        if (ids.has(key)) {
          taken[key] = String(ids.get(key));
          // Queues the order for reading back, under the key by which the device still knows it.
          plan.pullUpdates.set(taken[key], key);
          accepted.push(order);
        } else refused.push(key);
      }
      this.send({ action: 'ordersAccepted', data: taken });
      // A failure surfaces with the last call, after everything has gone up.
      isLongRun.then(() => this.pullUpdates(plan, FETCH_SIZE)).catch(() => undefined);
    }
    return { accepted, refused };
  }

  /**
   * With 45 orders, index 2 gives batch 3 of 3, 5 orders in it and a `processing_count` of 2 * 20
   * + 5 = 45.
   */
  private async batchBody(
    { newOrders, pushUpdates }: SyncPlan,
    batch: SyncOrder[],
    index: number,
  ): Promise<string> {
    const total = newOrders.length + pushUpdates.length;
    const times = batch.map((order) => order.guestdata.time).sort();
    return this.withIdentity({
      current_batch: index + 1,
      total_batch: Math.ceil(total / BATCH_SIZE),
      new_orders: newOrders.length,
      updated_orders: pushUpdates.length,
      total_orders: total,
      orders_in_batch: batch.length,
      processing_count: index * BATCH_SIZE + batch.length,
      min_date: times[0],
      max_date: times.at(-1),
      syncservice: true,
      url: 'order/saveall',
      data: await this.askForOrders(batch.map((order) => order.guestdata.guestunkid)),
      workingdate: this.start.workingdate,
      istranworkingdate: this.start.istranworkingdate,
    });
  }

  /** Fetches the updates not yet asked for, once there are `least` of them; ends when all asked for are there. */
  private pullUpdates({ pullUpdates }: SyncPlan, least: number): Promise<void> {
    // `asked` is a position in the map, which works because a map keeps the order of insertion and
    // nothing is deleted from it. With 130 asked for and `least` 100, the next fetch waits until
    // there are 230.
    if (pullUpdates.size - this.asked < least) return this.pulled;
    const ids = [...pullUpdates.keys()].slice(this.asked);
    // Moved on before the fetch ends, so that overlapping calls don't ask for the same orders
    // again.
    this.asked = pullUpdates.size;
    return (this.pulled = this.pulled.then(async () => {
      for await (const orders of this.fetchOrders(ids)) {
        // Runs parallel to `orders`: the key at each position belongs to the order at that
        // position.
        const localKeys = orders.map(({ guestdata }) => pullUpdates.get(String(guestdata.foliounkid)) ?? '');
        this.send({ action: 'updateOrderToLocal', data: JSON.stringify(orders), localKeys });
      }
    }));
  }

  /**
   * Asks for the next chunk only when the caller has dealt with the last one: 250 ids make
   * requests of 100, 100 and 50, and no ids make none.
   */
  private async *fetchOrders(ids: string[]): AsyncGenerator<SyncOrder[]> {
    const { outletunkid } = this.start;
    for (const some of chunks(ids, FETCH_SIZE)) {
      yield (await this.read('order/get', { outletunkid, foliounkid: some.join() })).data ?? [];
    }
  }

  private async read(url: string, data: object): Promise<SyncReply> {
    const reply = await this.post(
      this.start.localOrderUrl,
      this.withIdentity({ url, data: JSON.stringify(data) }),
    );
    if (!isAccepted(reply, 200)) throw new Error(JSON.stringify(reply));
    return reply;
  }

  private withIdentity(body: object): string {
    const { companyunkid, userunkid, appdeviceunkid, appversion, platform } = this.start;
    // The identity is spread last, so it wins over a field of the same name in `body`.
    return JSON.stringify({ ...body, companyunkid, userunkid, appdeviceunkid, appversion, platform });
  }

  private async post(address: string, body: string): Promise<SyncReply> {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', acid: this.start.acid },
      body,
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (response.status !== 200) throw new Error(`The back office answered ${response.status}.`);
    return (await response.json()) as SyncReply;
  }
}
