import { isFailure } from '../../core/api/refusal.ts';

/** Which rows are wanted. Paths differ in what they call a page number, so both ways are given. */
export interface PageRequest {
  /** How many rows come before. */
  offset: number;
  /** The page's number, from 1. */
  number: number;
  size: number;
}

export interface Page<Row> {
  rows: Row[];
  /** Of all pages. Without it, the list ends with the first page that isn't full. */
  total?: number;
  /** How far the paging has moved on, where that isn't the number of `rows`. */
  length?: number;
}

export interface PagedListOptions<Row, Filter> {
  read: (filter: Filter, page: PageRequest) => Promise<Page<Row>>;
  filter: Filter;
  /** 30 unless given; `Infinity` for a source that gives all its rows at once. */
  pageSize?: number;
  /** With it a row is listed once, also when new rows have pushed it on to the next page. */
  keyOf?: (row: Row) => unknown;
  /** Rows that fail this aren't listed, but count for the paging. */
  keep?: (row: Row) => boolean;
  /** Hears of a refusal or a failed request, to log it: `list-state` shows it. */
  onFailure?: (failure: unknown) => void;
  /** After each reply that has brought the rows anew, whoever asked for it, and not just a further page. */
  onRenewed?: () => void;
}

/** The rows of a filter, read page by page. Only the latest request counts: a late reply is dropped. */
export class PagedList<Row, Filter extends object = object> {
  filter: Filter;
  /** Another array after every change. */
  rows: Row[] = [];
  /** Undefined until the filter's first reply: nobody knows yet, and 0 would be a lie. */
  total?: number;
  /** Of the latest request, be it for the first page or a later one. */
  state: 'loading' | 'loaded' | 'failed' = 'loading';
  failure: unknown;
  hasMore = false;

  private readonly options: PagedListOptions<Row, Filter>;
  private readonly size: number;
  private offset = 0;
  private latest?: PageRequest;

  constructor(options: PagedListOptions<Row, Filter>) {
    this.options = options;
    this.filter = options.filter;
    this.size = options.pageSize ?? 30;
  }

  get isEmpty(): boolean {
    return this.state === 'loaded' && !this.rows.length && !this.hasMore;
  }

  /**
   * Empties the list and reads the first page, or as many as `held` rows were on. Like the others, false when that
   * failed or was overtaken.
   */
  load(change?: Partial<Filter>, held = 0): Promise<boolean> {
    this.filter = { ...this.filter, ...change };
    this.rows = [];
    this.total = undefined;
    this.offset = held;
    return this.refresh();
  }

  /** Reads as many rows as are held again; they stay until the reply is there. */
  refresh(): Promise<boolean> {
    this.hasMore = false;
    return this.read({ offset: 0, number: 1, size: this.held || this.size });
  }

  async more(): Promise<boolean> {
    if (this.state !== 'loaded' || !this.hasMore) return false;
    const { offset, size } = this;
    return this.read({ offset, number: Math.ceil(offset / size) + 1, size });
  }

  /** Makes the latest request again. */
  retry(): Promise<boolean> {
    return this.latest ? this.read({ ...this.latest }) : this.load();
  }

  /** In whole pages. */
  private get held(): number {
    return this.size * Math.ceil(this.offset / this.size);
  }

  private async read(request: PageRequest): Promise<boolean> {
    this.latest = request;
    this.state = 'loading';
    try {
      const page = await this.options.read(this.filter, request);
      if (request !== this.latest) return false;
      // Rows have come or gone meanwhile, and with them the places of all others: one may have slipped past.
      const hasMoved = request.offset > 0 && page.total !== undefined && page.total !== this.total;
      if (hasMoved) return await this.read({ offset: 0, number: 1, size: this.held + this.size });
      this.take(page, request);
      if (!request.offset) this.options.onRenewed?.();
      return true;
    } catch (failure) {
      const isBug = !!failure && !isFailure(failure);
      if (request === this.latest) {
        this.state = 'failed';
        this.failure = failure;
        if (!isBug) this.options.onFailure?.(failure);
      }
      if (isBug) throw failure;
      return false;
    }
  }

  private take({ rows, total, length = rows.length }: Page<Row>, { offset, size }: PageRequest): void {
    const { keyOf = (row: Row) => row, keep = () => true } = this.options;
    const held = offset ? this.rows : [];
    const keys = new Set(held.map(keyOf));
    this.rows = [...held, ...rows.filter((row) => keep(row) && !keys.has(keyOf(row)))];
    this.offset = offset + length;
    this.total = total ?? this.offset;
    this.hasMore = length >= size && !(total !== undefined && this.offset >= total);
    this.state = 'loaded';
  }
}
