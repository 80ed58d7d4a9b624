import { BackoffTracker } from './backoff-tracker';
import { UnreachableDataSourceTracker } from './unreachable-data-source-tracker';
import type { DataSourceResponse } from './source';

interface RefusalOptions {
  /**
   * The network address of the client whose request was refused; undefined if the server has sent the request for
   * itself.
   */
  client: string | undefined;
  /** How long to wait, if known. Otherwise the time begins with `firstMs` and doubles with each refusal. */
  forMs?: number | undefined;
  firstMs?: number;
  isForAll?: boolean | undefined;
}

/**
 * Remembers which data sources have refused a request, and their responses. At first a refusal applies only to the
 * client that sent the request, because an unusual request may have caused it. It applies to all clients once several
 * clients or the server itself were refused, or at once if `isForAll` is set.
 */
export class RefusingDataSourceTracker {
  private readonly backoffs = new BackoffTracker();
  private readonly reports = new UnreachableDataSourceTracker();
  private readonly responses = new Map<string, DataSourceResponse>();

  /** Returns the data source's refusal if it still applies to this client, with the time that is left. */
  find(source: string, client: string | undefined): DataSourceResponse | undefined {
    for (const key of listKeys(source, client)) {
      const response = this.backoffs.isActive(key) && this.responses.get(key);
      if (response) return { ...response, retryAfterMs: this.backoffs.getRemainingMs(key) };
    }
    return undefined;
  }

  add(source: string, response: DataSourceResponse, { client, forMs, firstMs, isForAll }: RefusalOptions): void {
    this.reports.add(source, client);
    const key = isForAll || this.reports.has(source) ? source : getClientKey(source, client);
    this.backoffs.start(key, forMs, firstMs);
    for (const other of this.responses.keys()) if (!this.backoffs.isActive(other)) this.responses.delete(other);
    this.responses.set(key, response);
  }

  /**
   * Resets the back-off after a successful response. A back-off that is still running stays, because the response then
   * belongs to an earlier request.
   */
  clear(source: string, client: string | undefined): void {
    this.reports.clear(source);
    for (const key of listKeys(source, client)) if (!this.backoffs.isActive(key)) this.backoffs.clear(key);
  }
}

function getClientKey(source: string, client: string | undefined): string {
  return `${source} ${client}`;
}

function listKeys(source: string, client: string | undefined): string[] {
  return [source, getClientKey(source, client)];
}
