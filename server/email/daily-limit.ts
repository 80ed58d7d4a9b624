import type { RateLimiter } from '../requests/kit/rate-limiter';

/** A code for whoever asks, or for somebody who has shown that an account is his; what its owner is told of, at first and then. */
export type EmailKind = 'code' | 'ownCode' | 'firstNews' | 'news' | 'toTeam';

/** What became of a letter: the mail server knows no such mailbox, or wasn't to be had. */
export type DeliveryResult = 'went' | 'refused' | 'failed';

/** Of a day's letters. The others are for whoever comes late. */
const SHARED_OUT = 3 / 4;
/** Of each kind, for an address that comes late. */
const LEAST = 3;
const ALL = 'all';

/**
 * A mail server sends only so many letters a day, for everybody. So an address may cause as many of a kind as half of what is
 * left to share out, and always a few. Each kind counts by itself: a flood of one keeps back no other.
 */
export class DailyEmailLimit {
  /** Each by what it will count for. */
  private readonly underway: string[] = [];

  constructor(
    private readonly gone: RateLimiter,
    private readonly most: number,
  ) {}

  hasRoom(kind: EmailKind, cause: string): boolean {
    return !this.gone.isLimitReached(`${kind} ${cause}`, this.roomFor(kind, cause));
  }

  /**
   * Refuses when the address has had its share, and answers whether the letter went. To nobody's mailbox it counts as well: of
   * somebody who sends there without end a mail server soon takes none at all.
   */
  async count(kind: EmailKind, cause: string, send: () => Promise<DeliveryResult>, recipients = 1): Promise<boolean> {
    const key = `${kind} ${cause}`;
    this.gone.check(key, this.roomFor(kind, cause));
    this.underway.push(key);
    try {
      const fate = await send();
      for (const counted of fate === 'failed' ? [] : [key, ALL]) this.gone.add(counted, recipients);
      return fate === 'went';
    } finally {
      this.underway.splice(this.underway.indexOf(key), 1);
    }
  }

  private roomFor(kind: EmailKind, cause: string): number {
    const left = SHARED_OUT * this.most - this.gone.count(ALL) - this.underway.length;
    const own = this.underway.filter((key) => key === `${kind} ${cause}`).length;
    return Math.max(LEAST, Math.floor(left / 2)) - own;
  }
}
