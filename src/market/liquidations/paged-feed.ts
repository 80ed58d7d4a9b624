/**
 * Loads single liquidations in pages. The first page is updated live, unless the filter has a last day. The other pages
 * leave out liquidations that are newer than the first page, so that their rows don't move.
 */
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND, WEEK } from '../../foundation/time/durations';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { type LiquidationPageFilter, buildLiquidationQuery } from './filter';
import { fetchLiquidationFeed } from './requests';
import type { LiquidationFeed, Liquidation } from './types';

const FILE = 'qz-liq-feed';
/** If the first page was stored less than this time ago, only the liquidations since then are downloaded. */
const CATCH_UP_MAX_AGE = 10 * MINUTE;
const MAX_RETRY_DELAY = 30 * SECOND;
const LIVE_ROWS = 200;

interface FirstPage {
  /** Identifies the filter and the page size with which the page was loaded. */
  key: string;
  items: Liquidation[];
  last: number;
  top: number | null;
  total: number | null;
  capped: boolean;
  at: number;
}

let cachedPage: FirstPage | null = null;

/** The pages of one filter and page size. Create a new feed when either of them changes. */
export class PagedLiquidationFeed {
  /** The rows of the current page, newest first. */
  items: Liquidation[] = [];
  /** The number of rows at the start of `items` that the last live update added. */
  fresh = 0;
  page = 1;
  total: number | null = null;
  capped = false;
  busy = false;
  failed = false;
  readonly size: number;

  private readonly parameters: string[];
  private readonly hasNoEnd: boolean;
  /** The id of the newest liquidation on the server. The next live update requests the liquidations after this id. */
  private last: number | null = null;
  /**
   * The pages after the first show only liquidations whose id is lower than this number. Otherwise each new liquidation
   * would move the rows of these pages.
   */
  private top: number | null = null;
  /** The number of the latest request for a page. Responses to earlier ones are ignored. */
  private request = 0;
  private ticking = false;
  /** How many live updates in a row have failed. */
  private missedUpdates = 0;
  private failures = 0;
  private retry: ReturnType<typeof setTimeout> | undefined;

  constructor(
    filter: LiquidationPageFilter,
    private readonly onChange: () => void,
    private readonly firstRetryDelay = 5 * SECOND,
  ) {
    this.parameters = buildLiquidationQuery(filter, true);
    this.size = filter.size;
    this.hasNoEnd = !filter.to;
  }

  get isLive(): boolean {
    return this.hasNoEnd && this.page === 1;
  }

  /** Whether new liquidations can't be received. A single failed update doesn't mean that the connection is lost. */
  get isDisconnected(): boolean {
    return this.failed || this.missedUpdates > 1;
  }

  get pageCount(): number {
    return Math.max(1, Math.ceil((this.total ?? 0) / this.size));
  }

  private get key(): string {
    return `${JSON.stringify(this.parameters)}|${this.size}`;
  }

  /**
   * Shows the stored first page at once and then updates it. If no page is stored for this filter, or only one older
   * than a week, the first page is downloaded.
   */
  async start(): Promise<void> {
    const kept = cachedPage ?? store.loadAux<FirstPage>(FILE);
    if (kept?.key !== this.key || isOlderThan(kept.at, WEEK)) return this.load(1);
    const { items, last, top, total, capped } = kept;
    Object.assign(this, { items, last, top, total, capped });
    this.onChange();
    return isOlderThan(kept.at, CATCH_UP_MAX_AGE) ? this.load(1) : this.loadNewRows();
  }

  stop(): void {
    this.request++;
    clearTimeout(this.retry);
    if (cachedPage) store.saveAux(FILE, cachedPage);
  }

  async load(page: number): Promise<void> {
    const request = ++this.request;
    clearTimeout(this.retry);
    if (page !== this.page) Object.assign(this, { page, items: [], failed: false });
    this.busy = true;
    this.onChange();
    const further = page > 1 && this.top !== null ? [`before=${this.top}`, `offset=${(page - 1) * this.size}`] : [];
    const answer = await fetchLiquidationFeed([...this.parameters, `limit=${this.size}`, 'count=1', ...further]).catch(
      () => null,
    );
    if (request !== this.request) return;
    this.busy = false;
    this.failed = !answer;
    if (answer) this.showAnswer(answer);
    else this.scheduleRetry();
    // If the list has become shorter and the requested page no longer exists, the last page is loaded instead.
    if (answer?.items.length === 0 && this.pageCount < page) return this.load(this.pageCount);
    this.onChange();
  }

  private scheduleRetry(): void {
    const pause = getBackoffDelay(this.firstRetryDelay, Math.min(3, this.failures++), MAX_RETRY_DELAY);
    this.retry = setTimeout(() => void this.load(this.page), pause);
  }

  private showAnswer({ items, last, total, totalCapped = false }: LiquidationFeed): void {
    Object.assign(this, { items, fresh: 0, failures: 0, missedUpdates: 0, last });
    if (total !== undefined) Object.assign(this, { total, capped: totalCapped });
    if (this.page === 1) this.cacheFirstPage();
  }

  /**
   * Loads liquidations that are newer than the first page. The whole page is loaded again if there are too many for one
   * response, or if the server can't continue from the last known id.
   */
  async loadNewRows(): Promise<void> {
    const { request, last } = this;
    if (!this.isLive || this.busy || this.failed || this.ticking || last === null) return;
    this.ticking = true;
    const answer = await fetchLiquidationFeed([...this.parameters, `after=${last}`, `limit=${LIVE_ROWS}`]).catch(
      () => null,
    );
    this.ticking = false;
    if (request !== this.request) return;
    const wasDisconnected = this.isDisconnected;
    this.missedUpdates = answer ? 0 : this.missedUpdates + 1;
    if (this.isDisconnected !== wasDisconnected) this.onChange();
    if (!answer) return;
    if (answer.more || answer.gap) return this.load(1);
    this.last = Math.max(last, answer.last);
    this.items = [...answer.items.toReversed(), ...this.items].slice(0, this.size);
    this.cacheFirstPage(answer.items.length);
    if (answer.items.length === 0) return;
    this.fresh = answer.items.length;
    this.onChange();
  }

  private cacheFirstPage(added = 0): void {
    if (this.total !== null) this.total += added;
    this.top = (this.items[0]?.id ?? this.last ?? 0) + 1;
    const { key, items, last, top, total, capped } = this;
    if (this.isLive && items.length > 0 && last !== null)
      cachedPage = { key, items, last, top, total, capped, at: Date.now() };
  }
}
