/**
 * Remembers for a minute which data sources didn't respond. If an unusual request may have been the cause, the data
 * source counts as unreachable only for the client that sent the request, until several clients had no response.
 * Otherwise it counts as unreachable for all clients at once.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { UNREACHABLE_PAUSE_MS } from './backoff-tracker';

const CLIENTS_FOR_ALL = 3;

/**
 * The client whose request had no response. Undefined if the request can't have been the cause: it was the server's own
 * request, or there was no connection at all.
 */
type Client = string | undefined;

export class UnreachableDataSourceTracker {
  /**
   * For each data source, the latest time at which each client got no response. The data source with the most recent
   * failure is at the end.
   */
  private readonly failuresBySource = new Map<string, Map<Client, number>>();

  has(source: string, client?: Client): boolean {
    const clients = this.listRecentClients(source);
    return clients.length >= CLIENTS_FOR_ALL || clients.includes(client) || clients.includes(undefined);
  }

  add(source: string, client?: Client): void {
    const clients = this.failuresBySource.get(source) ?? new Map<Client, number>();
    this.failuresBySource.delete(source);
    this.failuresBySource.set(source, clients.set(client, Date.now()));
    // Old entries are deleted, because clients can make up any number of paths.
    for (const oldest of this.failuresBySource.keys()) {
      if (this.listRecentClients(oldest).length > 0) return;
      this.failuresBySource.delete(oldest);
    }
  }

  clear(source: string): void {
    this.failuresBySource.delete(source);
  }

  private listRecentClients(source: string): Client[] {
    return [...(this.failuresBySource.get(source) ?? [])].flatMap(([client, since]) =>
      isOlderThan(since, UNREACHABLE_PAUSE_MS) ? [] : [client],
    );
  }
}
