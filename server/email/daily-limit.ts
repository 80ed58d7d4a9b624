import type { RateLimiter } from '../requests/kit/rate-limiter';

/**
 * The kinds of e-mails: a code that anybody can request, a code for a user who has already given a password or session,
 * the first and further security notices to an account's owner, and e-mails to the admins.
 */
export type EmailKind = 'code' | 'ownCode' | 'firstNews' | 'news' | 'toTeam';

/**
 * The result of sending an e-mail: sent, refused because the mailbox doesn't exist, or failed because the mail server
 * couldn't be used.
 */
export type DeliveryResult = 'went' | 'refused' | 'failed';

/** The part of a day's e-mails that clients may use up. The rest is reserved for clients that come later. */
const SHARED_OUT = 3 / 4;
/** How many e-mails of each kind a client may always cause. */
const LEAST = 3;
const ALL = 'all';

/**
 * Divides the number of e-mails per day that the mail server allows among the clients. Each may cause half of what is
 * left, but always a few. Each kind of e-mail is counted separately.
 */
export class DailyEmailLimit {
  /** The count keys of the e-mails that are being sent. */
  private readonly underway: string[] = [];

  constructor(
    private readonly gone: RateLimiter,
    private readonly most: number,
  ) {}

  hasRoom(kind: EmailKind, clientNetwork: string): boolean {
    return !this.gone.isLimitReached(`${kind} ${clientNetwork}`, this.roomFor(kind, clientNetwork));
  }

  /**
   * Sends an e-mail and counts it. Throws if the client has reached its limit. Returns whether the e-mail was sent.
   * E-mails to mailboxes that don't exist count, too, because a mail server blocks senders that cause many of them.
   */
  async count(
    kind: EmailKind,
    clientNetwork: string,
    send: () => Promise<DeliveryResult>,
    recipients = 1,
  ): Promise<boolean> {
    const key = `${kind} ${clientNetwork}`;
    this.gone.check(key, this.roomFor(kind, clientNetwork));
    this.underway.push(key);
    try {
      const result = await send();
      for (const countKey of result === 'failed' ? [] : [key, ALL]) this.gone.add(countKey, recipients);
      return result === 'went';
    } finally {
      this.underway.splice(this.underway.indexOf(key), 1);
    }
  }

  private roomFor(kind: EmailKind, clientNetwork: string): number {
    const left = SHARED_OUT * this.most - this.gone.count(ALL) - this.underway.length;
    const sendingForClient = this.underway.filter((key) => key === `${kind} ${clientNetwork}`).length;
    return Math.max(LEAST, Math.floor(left / 2)) - sendingForClient;
  }
}
