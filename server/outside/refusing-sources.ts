import { Backoffs } from './backoffs';
import { UnreachableSources } from './unreachable-sources';
import type { SourceResponse } from './source';

interface How {
  /** None when the server has asked of its own accord. */
  guest: string | undefined;
  /** As `Backoffs` takes them. */
  forMs?: number | undefined;
  firstMs?: number;
  /** It holds for everybody at once. */
  isForAll?: boolean | undefined;
}

/**
 * Who has refused an answer. It may lie in the question, since a guard before a source turns odd ones down: so what one guest has met
 * holds for him, and for everybody once several have met it, or the server itself.
 */
export class RefusingSources {
  private readonly rests = new Backoffs();
  private readonly met = new UnreachableSources();
  private readonly answers = new Map<string, SourceResponse>();

  /** What the source has said to him, with what is left of the time for which it holds. */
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

  /** It has answered him. What was under way when others were refused ends no rest. */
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
