/*
 * Drives `PagedList` through a reader that settles only when a test says so, so that replies can
 * come late, out of order or as failures. `listOf` records the requests in `asked`, and `answered`
 * settles the newest one and hands back the promise of the call behind it. Indexes into `asked`
 * therefore follow the order in which the list made its requests.
 */
import { describe, expect, it, vi } from 'vitest';
import { Refusal } from '../../core/api/refusal.ts';
import { type Page, PagedList, type PagedListOptions, type PageRequest } from './paged-list.ts';

/** A list of pages of two, whose requests the test answers when it likes. */
function listOf(options: Partial<PagedListOptions<string, { text: string }>> = {}) {
  const asked: (PageRequest & { answer(page: Page<string>): void; fail(reason: unknown): void })[] = [];
  const list = new PagedList<string, { text: string }>({
    filter: { text: '' },
    pageSize: 2,
    read: (_, page) => new Promise((answer, fail) => asked.push({ ...page, answer, fail })),
    ...options,
  });
  // The list calls `read` before its first await, so the request is already the last in `asked`
  // when this runs. Each letter of `rows` is a row: 'ab' is a full page of two.
  const answered = (request: Promise<boolean>, rows: string, total?: number) => {
    asked.at(-1)?.answer({ rows: [...rows], total });
    return request;
  };
  return { list, asked, answered };
}

describe('a paged list', () => {
  it('pages to its end, past rows that are hidden or came before, and refreshes all that it holds', async () => {
    const { list, asked, answered } = listOf({ keep: (row) => row !== 'a' });
    await answered(list.load(), 'ab', 6);
    await answered(list.more(), 'bc', 6);
    await answered(list.more(), 'de', 6);
    expect([list.rows.join(''), await list.more()]).toEqual(['bcde', false]);
    // Six places were paged through, though only four rows are listed, so the refresh must ask for
    // 2 * ceil(6 / 2) = 6.
    void list.refresh();
    expect(list.rows).toHaveLength(4);
    expect(asked.map(({ offset, number, size }) => `${offset} ${number} ${size}`)).toEqual([
      '0 1 2',
      '2 2 2',
      '4 3 2',
      '0 1 6',
    ]);
  });

  it('reads all again with a page before which a row has gone: the next one would have slipped past', async () => {
    const { list, asked, answered } = listOf();
    await answered(list.load(), 'ab', 5);
    // 'a' has gone, so offset 2 now gives 'de' and 'c' would be lost. The total of 4 instead of 5
    // gives it away, and 2 held + 2 further rows are read from the start.
    const more = answered(list.more(), 'de', 4);
    await vi.waitUntil(() => asked.length === 3);
    expect(asked[2]).toMatchObject({ offset: 0, size: 4 });
    await answered(more, 'bcde', 4);
    expect([list.rows.join(''), list.hasMore]).toEqual(['bcde', false]);
  });

  it('drops the replies and failures of requests that a new filter has overtaken', async () => {
    const { list, asked, answered } = listOf();
    await answered(list.load(), 'ab');
    // `more` has to come first: once `load` has set the state to loading, it would send nothing.
    const late = [list.more(), list.load({ text: 'x' })];
    await answered(list.load({ text: 'xy' }), '');
    asked[1].answer({ rows: ['c'] });
    asked[2].fail(new Refusal('No'));
    expect(await Promise.all(late)).toEqual([false, false]);
    expect(list.isEmpty).toBe(true);
  });

  it('keeps its rows when a page fails, asks for that page again, and hides no bug', async () => {
    const { list, asked, answered } = listOf();
    await answered(list.load(), 'ab');
    const failing = list.more();
    asked[1].fail(new Refusal('No'));
    expect([await failing, list.state, list.rows.length]).toEqual([false, 'failed', 2]);
    // 'c' is one row where two were asked for, which ends a list without a total.
    await answered(list.retry(), 'c');
    expect([list.rows.join(''), list.hasMore]).toEqual(['abc', false]);
    const broken = list.load();
    asked[3].fail(new TypeError('bug'));
    await expect(broken).rejects.toThrow('bug');
  });
});
