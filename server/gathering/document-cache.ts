/** Loads data from a source at regular intervals, tries again after a failure, and stores the last valid data. */
import { MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';
import type { Database } from '../database';
import type { FetchSource } from '../outside/source';
import { runDetached } from '../requests/waiting/work';
import { SourceReader, NO_ANSWER, describeFailure } from './source-reader';
import { load, save } from './store';

const RETRY_MS = 2 * MINUTE;
/**
 * The longest time between two attempts. It only applies after refusals, because a missing connection may work again
 * soon.
 */
const LONGEST_MS = 30 * MINUTE;

export interface DocumentSpec<Data> {
  id: string;
  intervalMs: number;
  /** Loads all data. Parts that the source no longer returns are taken from the previous data. */
  fetchData(reader: SourceReader, previous: Data | undefined): Promise<Data>;
}

export interface CachedDocument<Data> {
  data?: Data;
  changedAt?: number;
  okAt?: number;
  /** When the last attempt failed; missing after a successful one. */
  failAt?: number;
  error?: string;
}

export class DocumentCache<Data> {
  kept: CachedDocument<Data>;
  private readonly ask: SourceReader;
  private reading: Promise<void> | null = null;
  private refusals = 0;

  constructor(
    private readonly db: Database,
    source: FetchSource,
    private readonly gathered: DocumentSpec<Data>,
  ) {
    this.ask = new SourceReader(source);
    this.kept = load(db, gathered.id);
  }

  get busy(): boolean {
    return this.reading !== null;
  }

  /** Loads new data if it is due, and waits for a load that is running. Never throws. */
  async refresh(): Promise<void> {
    const { okAt = 0, failAt } = this.kept;
    // The difference may be negative after the clock was set back, and that must not stop the updates.
    const waited = Math.abs(Date.now() - (failAt ?? okAt));
    const retryMs = getBackoffDelay(RETRY_MS, Math.max(0, this.refusals - 1), LONGEST_MS);
    if (waited >= (failAt ? retryMs : this.gathered.intervalMs)) {
      this.reading ??= runDetached(() => this.read())
        .then((kept) => this.keep(kept))
        .catch(console.error)
        .finally(() => (this.reading = null));
    }
    await this.reading;
  }

  private async read(): Promise<CachedDocument<Data>> {
    const { data: previous, changedAt = 0 } = this.kept;
    try {
      const data = await this.gathered.fetchData(this.ask, previous);
      const isUnchanged = JSON.stringify(data) === JSON.stringify(previous);
      return { data, changedAt: isUnchanged ? changedAt : Math.max(Date.now(), changedAt + 1), okAt: Date.now() };
    } catch (error) {
      this.ask.clearReadTimes();
      return { ...this.kept, failAt: Date.now(), error: describeFailure(error) };
    }
  }

  private keep(kept: CachedDocument<Data>): void {
    this.kept = kept;
    this.refusals = kept.failAt && kept.error !== NO_ANSWER ? this.refusals + 1 : 0;
    // The database may have been closed during a slow response.
    if (!this.db.open) return;
    save(this.db, this.gathered.id, kept);
  }
}
