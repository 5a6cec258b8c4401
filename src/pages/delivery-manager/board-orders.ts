import { inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import { Failures } from '../../ui/failures.ts';
import { type Page, PagedList, type PageRequest } from '../../ui/lists/paged-list.ts';
import {
  cancelOrderSort,
  type DeliveryTab,
  isUnderWay,
  keyOf,
  matchesSearch,
  processSingleOrder,
  sortOrders,
  tabCounts,
  tabOf,
} from './board.rules.ts';

interface BoardFilter {
  tab: DeliveryTab;
  searchText: string;
}

const PAGE_SIZE = 15;
const NOON = 12;
const MOST_OVER_NIGHT = 200;

/** The orders of the board's tab, and the counts of all tabs. Made where `inject` works. */
export class BoardOrders {
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly failures = new Failures('DELIVERYMANAGER');

  readonly morvelEnabled = !!new Common().getFromTerminalConfig('morvel_ref_id');
  readonly list = new PagedList<HubOrder, BoardFilter>({
    filter: { tab: this.morvelEnabled ? 'NEW' : 'PREPARING', searchText: '' },
    pageSize: PAGE_SIZE,
    read: (filter, page) => this.readPage(filter, page),
    keyOf,
    onFailure: this.failures.log,
  });
  counts?: ReturnType<typeof tabCounts>;

  private countRequests = 0;
  private isCounting = false;

  get tab(): DeliveryTab {
    return this.list.filter.tab;
  }

  get shown(): HubOrder[] {
    const { rows, filter } = this.list;
    if (filter.tab === 'NEW') return rows.filter((order) => matchesSearch(order, filter.searchText));
    return filter.tab === 'ALL' ? cancelOrderSort(rows) : rows;
  }

  /** The cards stay until the reply is there, so the list keeps its place. */
  async fetchOrders(): Promise<void> {
    await Promise.all([this.list.refresh(), this.fetchSavedOrdersCount()]);
  }

  /** Counted again, too: nobody tells the board what other terminals have done to a telephone order. */
  async open(tab: DeliveryTab): Promise<void> {
    await Promise.all([this.list.load({ tab }), this.fetchSavedOrdersCount()]);
  }

  /** New orders are searched among those at hand, the others at the back office. */
  searchOrder(searchText: string): void {
    if (this.tab === 'NEW') this.list.filter = { tab: this.tab, searchText };
    else void this.list.load({ searchText });
  }

  morvelOnNewOrder(order: HubOrder): void {
    const { rows, state } = this.list;
    // A reply that is under way may be from before this order or from after it, and the list may know it before the counts.
    if (state !== 'loaded' || this.isCounting || !this.counts) return void this.fetchOrders();
    const isSame = (row: HubOrder) => keyOf(row) === keyOf(order);
    const isListed = rows.some(isSame);
    if (isListed) this.list.rows = rows.map((row) => (isSame(row) ? processSingleOrder(order) : row));
    // One that the marketplace has edited comes again, and is counted already.
    if (isListed || this.tab !== 'NEW') return void this.fetchSavedOrdersCount();
    this.list.rows = [processSingleOrder(order), ...rows];
    this.counts.NEW++;
    this.counts.ALL++;
  }

  private async fetchSavedOrdersCount(): Promise<void> {
    const request = ++this.countRequests;
    this.isCounting = true;
    const replies = Promise.all([this.morvel._getSavedOrdersCount(), this.overNight('ALL')]);
    const [reply, before] = (await replies.catch(this.failures.log)) ?? [];
    if (request !== this.countRequests) return;
    this.isCounting = false;
    if (!reply || !before) return;
    const counts = tabCounts(reply.data ?? {});
    for (const order of before) counts[tabOf(order)]++;
    this.counts = { ...counts, ALL: counts.ALL + before.length };
  }

  private async readPage(
    { tab, searchText }: BoardFilter,
    { offset, size }: PageRequest,
  ): Promise<Page<HubOrder>> {
    const searchtext = tab === 'NEW' ? '' : searchText;
    const [{ data }, before] = await Promise.all([
      this.morvel._getSavedOrders({
        status: tab === 'PREPARING' && this.morvelEnabled ? 'inprogress' : tab,
        pageno: offset + 1,
        pagesize: size,
        searchtext,
      }),
      offset ? [] : this.overNight(tab, searchtext),
    ]);
    const rows = [...before, ...(data ?? [])].map(processSingleOrder);
    return { rows: sortOrders(rows, Date.now()), length: data?.length ?? 0 };
  }

  /** The working date may change at midnight, or when the day is closed early. The riders are still out. */
  private async overNight(tab: DeliveryTab, searchtext = ''): Promise<HubOrder[]> {
    const noon = DateTimeUtil.getWorkingDateTime().setHours(NOON, 0);
    if (Date.now() > noon || tab === 'COMPLETED') return [];
    const { data } = await this.morvel._getSavedOrders({
      status: 'ALL',
      pageno: 1,
      pagesize: MOST_OVER_NIGHT,
      searchtext,
      daysAgo: 1,
    });
    return (data ?? []).filter(
      (order) => isUnderWay(order, Date.now()) && (tab === 'ALL' || tab === tabOf(order)),
    );
  }
}
