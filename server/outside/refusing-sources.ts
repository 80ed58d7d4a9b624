import { Backoffs } from './backoffs';
import { UnreachableSources } from './unreachable-sources';
import type { SourceResponse } from './source';

interface How {
  /** Undefined when the server has sent the request for itself. */
  guest: string | undefined;
  /** How long to wait, if known. Otherwise the time begins with `firstMs` and doubles with each refusal. */
  forMs?: number | undefined;
  firstMs?: number;
  /** Whether the refusal applies to all clients at once. */
  isForAll?: boolean | undefined;
}

/**
 * Remembers which data sources have refused a request, and their responses. A refusal may be caused by an unusual
 * request, so at first it only applies to the client that sent it. It applies to all clients once several were refused,
 * or the server itself.
 */
export class RefusingSources {
  private readonly rests = new Backoffs();
  private readonly met = new UnreachableSources();
  private readonly answers = new Map<string, SourceResponse>();

  /** Returns the data source's refusal if it still applies to this client, with the time that is left. */
  find(source: string, client: string | undefined): SourceResponse | undefined {
    for (const key of namesOf(source, client)) {
      const response = this.rests.has(key) && this.answers.get(key);
      if (response) return { ...response, retryAfterMs: this.rests.left(key) };
    }
    return undefined;
  }

  begin(source: string, response: SourceResponse, { guest: client, forMs, firstMs, isForAll }: How): void {
    this.met.begin(source, client);
    const key = isForAll || this.met.has(source) ? source : ownName(source, client);
    this.rests.begin(key, forMs, firstMs);
    for (const other of this.answers.keys()) if (!this.rests.has(other)) this.answers.delete(other);
    this.answers.set(key, response);
  }

  /**
   * Ends the refusal after a successful response. A response to a request that was sent before the refusal changes
   * nothing.
   */
  end(source: string, client: string | undefined): void {
    this.met.end(source);
    for (const key of namesOf(source, client)) if (!this.rests.has(key)) this.rests.end(key);
  }
}

function ownName(source: string, client: string | undefined): string {
  return `${source} ${client}`;
}

function namesOf(source: string, client: string | undefined): string[] {
  return [source, ownName(source, client)];
}
