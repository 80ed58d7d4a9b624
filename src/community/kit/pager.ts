/** Loads a list from the server page by page, for example a feed, the replies of a thread or the library. */
import { parseRecords } from './parse-records';

export interface PageResponse<Item> {
  items?: readonly Item[] | null;
  next?: string | null;
}

/**
 * The result of loading a page. Null if no request was made, or if the list was reloaded or cleared in the meantime.
 */
export type PageLoadResult<Item, Page> = { ok: true; added: Item[]; page: Page } | { ok: false; error: unknown } | null;

export class Pager<Item extends { id: string }, Page extends PageResponse<Item> = PageResponse<Item>> {
  next: string | null = null;
  private itemsById = new Map<string, Item>();
  private fetchPage: ((cursor: string | null) => Promise<Page>) | null = null;
  /**
   * The running request, or null. `since` holds the changes that were made to the list after the request began. They
   * are applied again to the received items, because the response may not include them.
   */
  private request: { since: (() => void)[] } | null = null;

  /** `toItem` converts a received row into the item that is stored in the list. */
  constructor(private readonly toItem = (row: Item): Item => row) {}

  get items(): Item[] {
    return [...this.itemsById.values()];
  }

  get size(): number {
    return this.itemsById.size;
  }

  get isLoading(): boolean {
    return this.request !== null;
  }

  get(id: string): Item | undefined {
    return this.itemsById.get(id);
  }

  /** Loads the first page. The current items stay until it arrives, and also if the request fails. */
  loadFirstPage(fetchPage: (cursor: string | null) => Promise<Page>): Promise<PageLoadResult<Item, Page>> {
    this.fetchPage = fetchPage;
    return this.load(null);
  }

  /**
   * Loads the next page. Does nothing if there is no next page, or if a request is running. After a failure, the same
   * page can be loaded again.
   */
  async loadNextPage(): Promise<PageLoadResult<Item, Page>> {
    return this.isLoading || this.next === null ? null : this.load(this.next);
  }

  /** Empties the list and ignores the response to a running request. */
  clear(): void {
    this.itemsById = new Map();
    this.next = this.request = null;
  }

  /** Adds an item at the start or the end of the list. Returns false if the list already has an item with this id. */
  add(item: Item, place: 'first' | 'last'): boolean {
    this.request?.since.push(() => this.add(item, place));
    if (this.itemsById.has(item.id)) return false;
    if (place === 'first') this.itemsById = new Map([[item.id, item], ...this.itemsById]);
    else this.itemsById.set(item.id, item);
    return true;
  }

  remove(id: string): boolean {
    this.request?.since.push(() => this.remove(id));
    return this.itemsById.delete(id);
  }

  private async load(cursor: string | null): Promise<PageLoadResult<Item, Page>> {
    if (!this.fetchPage) return null;
    const request = (this.request = { since: [] as (() => void)[] });
    const result = await this.fetchPage(cursor).then(
      (page) => ({ page }),
      (error: unknown) => ({ error }),
    );
    if (this.request !== request) return null;
    this.request = null;
    if ('error' in result) return { ok: false, error: result.error };

    const { page } = result;
    if (cursor === null) this.itemsById = new Map();
    const fresh = parseRecords<Item>(page?.items)
      .filter(({ id }) => !this.itemsById.has(id))
      .map(this.toItem)
      .filter((item) => this.add(item, 'last'));
    for (const reapply of request.since) reapply();
    this.next = page?.next || null;
    return { ok: true, page, added: cursor === null ? this.items : fresh.filter(({ id }) => this.itemsById.has(id)) };
  }
}
