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
const CLIENTS_SHARE = 3 / 4;
/** How many e-mails of each kind a client may always cause. */
const MIN_PER_CLIENT = 3;
const ALL_EMAILS = 'all';

/**
 * Shares the mail server's daily number of e-mails among the clients. Each client may cause half of the e-mails that
 * are left, but always a few. Each kind of e-mail is counted separately.
 */
export class DailyEmailLimit {
  /** The rate limiter's keys of the e-mails that are being sent. */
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
