/**
 * Remembers which data sources didn't respond. An unusual request may be the cause, so at first this only applies to
 * the client that sent it, and to all clients once several had no response.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { UNREACHABLE_PAUSE_MS } from './backoffs';

const SEVERAL = 3;

/** The client that sent the request. Undefined for the server itself, whose requests are never unusual. */
type Guest = string | undefined;

export class UnreachableSources {
  /** For each data source, when each client last had no response. The most recent source is last. */
  private readonly met = new Map<string, Map<Guest, number>>();

  has(source: string, client?: Guest): boolean {
    const clients = this.guestsOf(source);
    return clients.length >= SEVERAL || clients.includes(client) || clients.includes(undefined);
  }

  begin(source: string, client?: Guest): void {
    const clients = this.met.get(source) ?? new Map<Guest, number>();
    this.met.delete(source);
    this.met.set(source, clients.set(client, Date.now()));
    // Old entries are deleted, because clients can make up any number of paths.
    for (const oldest of this.met.keys()) {
      if (this.guestsOf(oldest).length > 0) return;
      this.met.delete(oldest);
    }
  }

  end(source: string): void {
    this.met.delete(source);
  }

  private guestsOf(source: string): Guest[] {
    return [...(this.met.get(source) ?? [])].flatMap(([client, since]) =>
      isOlderThan(since, UNREACHABLE_PAUSE_MS) ? [] : [client],
    );
  }
}
