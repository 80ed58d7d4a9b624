/** A list that the server gives page by page: a feed, a thread's replies, a person's records, the library. */
import { parseRecords } from './parse-records';

export interface PageResponse<Item> {
  items?: readonly Item[] | null;
  next?: string | null;
}

/** How a request ended. Null: there is nothing to draw, for none was made or the list has started over since. */
export type PageLoadResult<Item, Page> = { ok: true; added: Item[]; page: Page } | { ok: false; error: unknown } | null;

export class Pager<Item extends { id: string }, Page extends PageResponse<Item> = PageResponse<Item>> {
  next: string | null = null;
  private held = new Map<string, Item>();
  private ask: ((cursor: string | null) => Promise<Page>) | null = null;
  /** The request under way, with what the person did to the list meanwhile: its answer may not know of that. */
  private asked: { since: (() => void)[] } | null = null;

  /** `take` makes the record to hold of each new row of an answer that counts. */
  constructor(private readonly take = (row: Item): Item => row) {}

  get items(): Item[] {
    return [...this.held.values()];
  }

  get size(): number {
    return this.held.size;
  }

  get loading(): boolean {
    return this.asked !== null;
  }

  get(id: string): Item | undefined {
    return this.held.get(id);
  }

  /** Asks for the first page. What is held stays until that arrives, and when it fails. */
  start(ask: (cursor: string | null) => Promise<Page>): Promise<PageLoadResult<Item, Page>> {
    this.ask = ask;
    return this.load(null);
  }

  /** One further page at a time. A failure keeps the rows and the cursor. */
  async more(): Promise<PageLoadResult<Item, Page>> {
    return this.loading || this.next === null ? null : this.load(this.next);
  }

  /** Empties the list; an answer still to come is dropped. */
  clear(): void {
    this.held = new Map();
    this.next = this.asked = null;
  }

  /** False for an id that is held already. */
  add(item: Item, place: 'first' | 'last'): boolean {
    this.asked?.since.push(() => this.add(item, place));
    if (this.held.has(item.id)) return false;
    if (place === 'first') this.held = new Map([[item.id, item], ...this.held]);
    else this.held.set(item.id, item);
    return true;
  }

  remove(id: string): boolean {
    this.asked?.since.push(() => this.remove(id));
    return this.held.delete(id);
  }

  private async load(cursor: string | null): Promise<PageLoadResult<Item, Page>> {
    if (!this.ask) return null;
    const asked = (this.asked = { since: [] as (() => void)[] });
    const answer = await this.ask(cursor).then(
      (page) => ({ page }),
      (error: unknown) => ({ error }),
    );
    if (this.asked !== asked) return null;
    this.asked = null;
    if ('error' in answer) return { ok: false, error: answer.error };

    const { page } = answer;
    if (cursor === null) this.held = new Map();
    const fresh = parseRecords<Item>(page?.items)
      .filter(({ id }) => !this.held.has(id))
      .map(this.take)
      .filter((item) => this.add(item, 'last'));
    for (const again of asked.since) again();
    this.next = page?.next || null;
    return { ok: true, page, added: cursor === null ? this.items : fresh.filter(({ id }) => this.held.has(id)) };
  }
}
