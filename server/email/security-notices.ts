/**
 * Informs the owner of an account by e-mail about new sign-ins, a changed e-mail address and a requested deletion, so
 * that a theft is noticed.
 * The notices are stored in the same transaction as the event and deleted after the e-mail was sent. So they survive
 * restarts and failures of the mail server.
 */
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import type { Account } from '../accounts/account-store';
import type { Database } from '../database';
import { type StatementCache, runWithoutWaitingForDisk } from '../database/statement-cache';
import { type ClientInfo, type Language, getClientNetwork } from '../requests/kit/client-info';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import type { Mailer } from './mailer';
import { type AccountEvent, createSecurityEmail } from './texts';

/**
 * How many e-mails per hour an address gets about each kind of event. Further events are put together in a later
 * e-mail.
 */
const MAX_EMAILS_PER_HOUR = 3;
/** The maximum number of events that one e-mail lists. Further events are replaced by "[…]". */
const MAX_EVENTS_PER_EMAIL = 50;

interface StoredNotice {
  id: number;
  language: Language;
  fact: string;
  cause: string;
}

const OF_ADDRESS_AND_EVENT = 'FROM owner_letters WHERE mail = ? AND deed = ?';

export class SecurityNoticeQueue {
  private readonly sentThisHour: RateLimiter;
  private readonly sentToday: RateLimiter;
  private readonly sending = new Set<string>();
  private currentRun: Promise<void> | null = null;

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
    private readonly mailer: Mailer,
    storedLimiters: StoredRateLimiters,
    unlimited: boolean,
  ) {
    this.sentThisHour = storedLimiters.createLimiter('told lately', unlimited ? Infinity : MAX_EMAILS_PER_HOUR, HOUR);
    this.sentToday = storedLimiters.createLimiter('told today', 1, DAY);
  }

  /**
   * Stores a notice for the e-mail address in the given account record, and sends it if the limits allow it. If the
   * address has just been changed, pass the record from before the change.
   */
  add({ id, mail }: Account, event: AccountEvent, { ip, language }: ClientInfo, fact: string): void {
    const waiting = this.sql(`SELECT 1 ${OF_ADDRESS_AND_EVENT}`).all(mail, event).length;
    if (waiting > MAX_EVENTS_PER_EMAIL) return;
    const row = [
      id,
      mail,
      event,
      language,
      waiting < MAX_EVENTS_PER_EMAIL ? fact : '[…]',
      getClientNetwork(ip),
      Date.now(),
    ];
    this.sql(
      'INSERT INTO owner_letters (account, mail, deed, language, fact, cause, at) VALUES (?, ?, ?, ?, ?, ?, ?)',
    ).run(row);
    // The microtask runs after the current transaction. If the transaction has failed, the notice isn't stored and no
    // e-mail is sent.
    queueMicrotask(() => void this.send(mail, event).catch((error: unknown) => console.error(error)));
  }

  /**
   * Sends the waiting notices that the limits allow. Stops when an e-mail couldn't be sent, because the mail server
   * probably doesn't work.
   */
  sendPending(): Promise<void> {
    this.currentRun ??= this.sendAllPending()
      .catch((error: unknown) => console.error(error))
      .finally(() => (this.currentRun = null));
    return this.currentRun;
  }

  private async sendAllPending(): Promise<void> {
    // Notices that couldn't be sent for a week are deleted, because the mailbox probably no longer exists.
    this.sql('DELETE FROM owner_letters WHERE at < ?').run(Date.now() - WEEK);
    const waiting = this.sql<{ mail: string; deed: AccountEvent }>(
      'SELECT mail, deed FROM owner_letters GROUP BY mail, deed ORDER BY max(tried), min(id)',
    );
    for (const { mail, deed: event } of waiting.all()) {
      await letOthersIn();
      if (!this.db.open || !(await this.send(mail, event))) return;
    }
  }

  /**
   * Sends the waiting notices about one kind of event to an address, if the limits allow it. Returns false if an e-mail
   * couldn't be sent; the notices are then kept for a later attempt.
   */
  private async send(mail: string, event: AccountEvent): Promise<boolean> {
    const limiterKey = `${event} ${mail}`;
    if (this.sending.has(limiterKey) || this.sentThisHour.isLimitReached(limiterKey)) return true;
    const rows = this.sql<StoredNotice>(`SELECT id, language, fact, cause ${OF_ADDRESS_AND_EVENT} ORDER BY id`).all(
      mail,
      event,
    );
    const last = rows.at(-1);
    const kind = this.sentToday.isLimitReached(limiterKey) ? 'news' : 'firstNews';
    if (!last || !this.mailer.canNotify(kind, last.cause)) return true;

    this.sending.add(limiterKey);
    const facts = rows.map(({ fact }) => fact);
    const wasSent = await this.mailer.sendNotice(
      kind,
      last.cause,
      mail,
      createSecurityEmail(last.language, event, facts),
    );
    this.sending.delete(limiterKey);
    if (!this.db.open) return false;
    const change = wasSent ? 'DELETE FROM owner_letters' : 'UPDATE owner_letters SET tried = 1';
    runWithoutWaitingForDisk(this.db, () =>
      this.sql(`${change} WHERE mail = ? AND deed = ? AND id <= ?`).run(mail, event, last.id),
    );
    if (!wasSent) return false;
    for (const limiter of [this.sentThisHour, this.sentToday]) limiter.add(limiterKey);
    return this.send(mail, event);
  }
}
