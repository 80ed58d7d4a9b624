/**
 * Who gave no answer. It may lie in the question: some take a source for ever, and a stranger asks them. So what one guest
 * has met holds for him, and for everybody once several have met it.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { UNREACHABLE_PAUSE_MS } from './backoffs';

const SEVERAL = 3;

/** What the server asks of its own accord is no guest's, and no odd question. */
type Guest = string | undefined;

export class UnreachableSources {
  /** By source, and there by guest: since when. The latest stands last. */
  private readonly met = new Map<string, Map<Guest, number>>();

  has(source: string, guest?: Guest): boolean {
    const guests = this.guestsOf(source);
    return guests.length >= SEVERAL || guests.includes(guest) || guests.includes(undefined);
  }

  begin(source: string, guest?: Guest): void {
    const guests = this.met.get(source) ?? new Map<Guest, number>();
    this.met.delete(source);
    this.met.set(source, guests.set(guest, Date.now()));
    // Strangers make up sources.
    for (const oldest of this.met.keys()) {
      if (this.guestsOf(oldest).length > 0) return;
      this.met.delete(oldest);
    }
  }

  end(source: string): void {
    this.met.delete(source);
  }

  private guestsOf(source: string): Guest[] {
    return [...(this.met.get(source) ?? [])].flatMap(([guest, since]) =>
      isOlderThan(since, UNREACHABLE_PAUSE_MS) ? [] : [guest],
    );
  }
}
