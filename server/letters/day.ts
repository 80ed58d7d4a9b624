import type { Tally } from '../requests/tally';

/** A code for whoever asks, or for somebody who has shown that an account is his; what its owner is told of, at first and then. */
export type Kind = 'code' | 'ownCode' | 'firstNews' | 'news' | 'toTeam';

const FOR_OWNERS: readonly Kind[] = ['ownCode', 'firstNews'];
/** Of the day's letters, for those alone. */
const KEPT_FOR_OWNERS = 1 / 4;
/** Always: a mail server may send more than it says here. */
const LEAST = 3;
const ALL = 'all';

/**
 * A mail server sends only so many letters a day, for everybody. So an address may cause as many of a kind as half of what
 * is left then: whoever comes later finds some, and none is kept back by a flood of another kind.
 */
export class DayOfLetters {
  /** Each by what it will count for. */
  private readonly underway: string[] = [];

  constructor(
    private readonly gone: Tally,
    private readonly most: number,
  ) {}

  hasRoom(kind: Kind, cause: string): boolean {
    return !this.gone.isFull(`${kind} ${cause}`, this.roomFor(kind, cause));
  }

  /** Refuses when the address has had its share. A letter counts once `send` has answered that it went. */
  async count(kind: Kind, cause: string, send: () => Promise<boolean>, recipients = 1): Promise<boolean> {
    const key = `${kind} ${cause}`;
    this.gone.check(key, this.roomFor(kind, cause));
    this.underway.push(key);
    try {
      const went = await send();
      for (const counted of went ? [key, ALL] : []) this.gone.add(counted, recipients);
      return went;
    } finally {
      this.underway.splice(this.underway.indexOf(key), 1);
    }
  }

  private roomFor(kind: Kind, cause: string): number {
    const kept = FOR_OWNERS.includes(kind) ? 0 : KEPT_FOR_OWNERS * this.most;
    const left = this.most - this.gone.count(ALL) - this.underway.length - kept;
    const own = this.underway.filter((key) => key === `${kind} ${cause}`).length;
    return Math.max(LEAST, Math.floor(left / 2)) - own;
  }
}
