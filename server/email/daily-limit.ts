import type { RateLimiter } from '../requests/kit/rate-limiter';

/**
 * The kinds of e-mails: a code that anybody can request (`code`), a code for a user who has given a password or session
 * (`ownCode`), the day's first security notice about a kind of event, such as sign-ins (`firstNews`), further notices
 * of the same kind (`news`), and e-mails to the admins (`toTeam`).
 */
export type EmailKind = 'code' | 'ownCode' | 'firstNews' | 'news' | 'toTeam';

/**
 * The result of sending an e-mail: `went` if it was sent, `refused` if the mail server rejected the recipient
 * permanently, usually because the mailbox doesn't exist, and `failed` for any other failure.
 */
export type DeliveryResult = 'went' | 'refused' | 'failed';

/**
 * The part of a day's e-mails that is shared among the clients. The rest is reserved, so that clients that come later
 * can still cause a few e-mails each.
 */
const CLIENTS_SHARE = 3 / 4;
/** A client may cause this many e-mails of each kind per day even if little is left of the server's daily number. */
const MIN_PER_CLIENT = 3;
const ALL_EMAILS = 'all';

/**
 * Limits how many e-mails a client can cause per day, so that a single client can't use up the mail server's daily
 * number. For each kind of e-mail, the limit is half of the number that is left for all clients, but at least
 * `MIN_PER_CLIENT`.
 */
export class DailyEmailLimit {
  /** For each e-mail that is being sent, the key under which the rate limiter will count it. */
  private readonly sending: string[] = [];

  constructor(
    private readonly sent: RateLimiter,
    private readonly maxPerDay: number,
  ) {}

  isAllowed(kind: EmailKind, clientNetwork: string): boolean {
    return !this.sent.isLimitReached(`${kind} ${clientNetwork}`, this.getLimit(kind, clientNetwork));
  }

  /**
   * Sends an e-mail and counts it. Throws if the client has reached its limit. Returns whether the e-mail was sent.
   * E-mails to mailboxes that don't exist count, too, because a mail server blocks senders that cause many of them.
   */
  async sendAndCount(
    kind: EmailKind,
    clientNetwork: string,
    send: () => Promise<DeliveryResult>,
    recipients = 1,
  ): Promise<boolean> {
    const key = `${kind} ${clientNetwork}`;
    this.sent.check(key, this.getLimit(kind, clientNetwork));
    this.sending.push(key);
    try {
      const result = await send();
      for (const countKey of result === 'failed' ? [] : [key, ALL_EMAILS]) this.sent.add(countKey, recipients);
      return result === 'went';
    } finally {
      this.sending.splice(this.sending.indexOf(key), 1);
    }
  }

  private getLimit(kind: EmailKind, clientNetwork: string): number {
    const left = CLIENTS_SHARE * this.maxPerDay - this.sent.count(ALL_EMAILS) - this.sending.length;
    const sendingForClient = this.sending.filter((key) => key === `${kind} ${clientNetwork}`).length;
    return Math.max(MIN_PER_CLIENT, Math.floor(left / 2)) - sendingForClient;
  }
}
