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
  find(source: string, guest: string | undefined): SourceResponse | undefined {
    for (const name of namesOf(source, guest)) {
      const answer = this.rests.has(name) && this.answers.get(name);
      if (answer) return { ...answer, retryAfterMs: this.rests.left(name) };
    }
    return undefined;
  }

  begin(source: string, answer: SourceResponse, { guest, forMs, firstMs, isForAll }: How): void {
    this.met.begin(source, guest);
    const name = isForAll || this.met.has(source) ? source : ownName(source, guest);
    this.rests.begin(name, forMs, firstMs);
    for (const other of this.answers.keys()) if (!this.rests.has(other)) this.answers.delete(other);
    this.answers.set(name, answer);
  }

  /**
   * Ends the refusal after a successful response. A response to a request that was sent before the refusal changes
   * nothing.
   */
  end(source: string, guest: string | undefined): void {
    this.met.end(source);
    for (const name of namesOf(source, guest)) if (!this.rests.has(name)) this.rests.end(name);
  }
}

function ownName(source: string, guest: string | undefined): string {
  return `${source} ${guest}`;
}

function namesOf(source: string, guest: string | undefined): string[] {
  return [source, ownName(source, guest)];
}
