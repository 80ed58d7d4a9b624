/** Asks a source when it is time, asks again after a failure, and keeps the last good document. */
import { MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';
import type { Database } from '../database';
import type { FetchSource } from '../outside/source';
import { runDetached } from '../requests/waiting/work';
import { SourceReader, NO_ANSWER, describeFailure } from './source-reader';
import { load, save } from './store';

const RETRY_MS = 2 * MINUTE;
/** For a source that goes on refusing. One that gave no answer may be back with the connection. */
const LONGEST_MS = 30 * MINUTE;

export interface DocumentSpec<Data> {
  id: string;
  intervalMs: number;
  /** The whole document. What the source no longer tells comes from the one before. */
  fetchData(ask: SourceReader, before: Data | undefined): Promise<Data>;
}

export interface CachedDocument<Data> {
  data?: Data;
  changedAt?: number;
  okAt?: number;
  /** Set while the last reading is a failed one. */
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

  /** Reads the source if that is due, and ends with the reading that is on its way. Never fails. */
  async refresh(): Promise<void> {
    const { okAt = 0, failAt } = this.kept;
    // In either direction: a clock that was set back must not stop the reading.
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
    const { data: before, changedAt = 0 } = this.kept;
    try {
      const data = await this.gathered.fetchData(this.ask, before);
      const same = JSON.stringify(data) === JSON.stringify(before);
      return { data, changedAt: same ? changedAt : Math.max(Date.now(), changedAt + 1), okAt: Date.now() };
    } catch (error) {
      this.ask.clearReadTimes();
      return { ...this.kept, failAt: Date.now(), error: describeFailure(error) };
    }
  }

  private keep(kept: CachedDocument<Data>): void {
    this.kept = kept;
    this.refusals = kept.failAt && kept.error !== NO_ANSWER ? this.refusals + 1 : 0;
    // A slow answer may outlive the server.
    if (!this.db.open) return;
    save(this.db, this.gathered.id, kept);
  }
}
