/**
 * No source is asked more at once than it bears: most count by seconds, and shut an address out for minutes. What would be
 * too much waits here, no longer than it must. Guests go in turns, and leave room for what the app gathers for everybody.
 */
import { longAgo } from '../../src/foundation/time/age';
import { SECOND } from '../../src/foundation/time/durations';
import { pause, withTimeLimit } from '../../src/foundation/time/waiting';
import { Refusal } from '../requests/refusal';
import { Turns } from '../requests/turns';
import { type Patience, patienceOf, pathOf, weightOf } from './patience';
import { guestsNow } from './shares';

const OF_GUESTS = 0.8;
/** What left a moment apart may arrive together. */
const LATE_MS = SECOND / 2;
/** Clients give up soon after, and would take the source for silent. */
const LONGEST_MS = 5 * SECOND;
const ONE_BY_ONE = { atOnce: 1, ofOne: 1, waiting: Infinity };

export function tooManyAsk(): Refusal {
  return new Refusal(429, 'busy', 'Too many ask this source just now', { retryAfter: LONGEST_MS / SECOND });
}

/** What one source counts together. */
class Count {
  private readonly guests = new Turns(ONE_BY_ONE);
  private readonly gathered = new Turns(ONE_BY_ONE);
  /** Of the last span, the oldest first. */
  private readonly asked: { at: number; weight: number }[] = [];
  private sum = 0;

  constructor(private readonly patience: Patience) {}

  async turn(weight: number, waitMs: number): Promise<void> {
    const { most } = this.patience;
    let waits = true;
    const stillWaits = (): boolean => waits;
    if (guestsNow().length === 0) return this.gathered.take(() => this.fit(weight, most, stillWaits));
    const late = (): Refusal => {
      waits = false;
      return tooManyAsk();
    };
    const turn = this.guests.take(() => this.fit(weight, OF_GUESTS * most, stillWaits));
    await withTimeLimit(turn, waitMs, late);
  }

  private async fit(weight: number, most: number, stillWaits: () => boolean): Promise<void> {
    const spanMs = this.patience.spanMs + LATE_MS;
    while (stillWaits()) {
      while (this.asked[0] && longAgo(this.asked[0].at, spanMs)) this.sum -= this.asked.shift()?.weight ?? 0;
      const [oldest] = this.asked;
      if (!oldest || this.sum + weight <= most) {
        this.asked.push({ at: Date.now(), weight });
        this.sum += weight;
        return;
      }
      await pause(oldest.at + spanMs - Date.now());
    }
  }
}

export class Unhurried {
  private readonly counts = new Map<Patience, Map<string, Count>>();

  /** Ends when the source may be asked this. */
  turn(url: URL, waitMs = LONGEST_MS): Promise<void> {
    const patience = patienceOf(url);
    const ofPaths = this.counts.get(patience) ?? new Map<string, Count>();
    this.counts.set(patience, ofPaths);
    const path = pathOf(url);
    const count = ofPaths.get(path) ?? new Count(patience);
    ofPaths.set(path, count);
    return count.turn(weightOf(url), waitMs);
  }
}
