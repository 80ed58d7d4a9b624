/**
 * Loads data from a source when the stored data is too old, tries again after a failure, and stores the latest valid
 * data.
 */
import { MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';
import type { Database } from '../database';
import type { DataSourceFetcher } from '../data-sources/source';
import { runEvenIfClientDisconnects } from '../requests/load-control/server-task';
import { UncachedDataSourceReader, NO_RESPONSE_MESSAGE, getDataSourceErrorMessage } from './data-source-reader';
import { type CachedDataset, loadCachedDatasetAndFetchStatus, saveCachedDatasetAndFetchStatus } from './dataset-store';

const RETRY_MS = 2 * MINUTE;
/**
 * The longest delay before a failed load is tried again. The delay only grows while the source responds with errors or
 * unusable data. Without any response it stays short, because the connection may work again soon.
 */
const MAX_RETRY_MS = 30 * MINUTE;

export interface DatasetSpec<Data> {
  id: string;
  intervalMs: number;
  /**
   * Loads the data. `previous` is the last valid data, from which parts can be taken that the source no longer returns.
   */
  fetchData(reader: UncachedDataSourceReader, previous: Data | undefined): Promise<Data>;
}

export class DatasetCache<Data> {
  cached: CachedDataset<Data>;
  private readonly reader: UncachedDataSourceReader;
  private currentLoad: Promise<void> | null = null;
  private refusals = 0;

  constructor(
    private readonly db: Database,
    source: DataSourceFetcher,
    private readonly spec: DatasetSpec<Data>,
  ) {
    this.reader = new UncachedDataSourceReader(source);
    this.cached = loadCachedDatasetAndFetchStatus(db, spec.id);
  }

  get isLoading(): boolean {
    return this.currentLoad !== null;
  }

  /** Loads new data if it is due, and waits for a load that is running. Never throws. */
  async refresh(): Promise<void> {
    const { okAt = 0, failAt } = this.cached;
    // The difference may be negative after the clock was set back, and that must not stop the updates.
    const waited = Math.abs(Date.now() - (failAt ?? okAt));
    const retryMs = getBackoffDelay(RETRY_MS, Math.max(0, this.refusals - 1), MAX_RETRY_MS);
    if (waited >= (failAt ? retryMs : this.spec.intervalMs)) {
      this.currentLoad ??= runEvenIfClientDisconnects(() => this.load())
        .then((dataset) => this.saveResult(dataset))
        .catch(console.error)
        .finally(() => (this.currentLoad = null));
    }
    await this.currentLoad;
  }

  private async load(): Promise<CachedDataset<Data>> {
    const { data: previous, changedAt = 0 } = this.cached;
    try {
      const data = await this.spec.fetchData(this.reader, previous);
      const isUnchanged = JSON.stringify(data) === JSON.stringify(previous);
      return { data, changedAt: isUnchanged ? changedAt : Math.max(Date.now(), changedAt + 1), okAt: Date.now() };
    } catch (error) {
      this.reader.clearReadTimes();
      return { ...this.cached, failAt: Date.now(), error: getDataSourceErrorMessage(error) };
    }
  }

  private saveResult(dataset: CachedDataset<Data>): void {
    this.cached = dataset;
    this.refusals = dataset.failAt && dataset.error !== NO_RESPONSE_MESSAGE ? this.refusals + 1 : 0;
    // The database may have been closed during a slow response.
    if (!this.db.open) return;
    saveCachedDatasetAndFetchStatus(this.db, this.spec.id, dataset);
  }
}
