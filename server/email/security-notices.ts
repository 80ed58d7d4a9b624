/**
 * Informs the owner by e-mail about important changes to an account, so that a theft is noticed.
 * The notices are stored in the same transaction as the change and deleted after the e-mail was sent. So they survive
 * restarts and failures of the mail server.
 */
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { DAY, HOUR, WEEK } from '../../src/foundation/time/durations';
import type { Account } from '../accounts/account-store';
import type { Database } from '../database';
import { type StatementCache, withoutDiskSync } from '../database/prepared';
import { type ClientInfo, type Language, clientAddressOf } from '../requests/kit/client-info';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import type { Mailer } from './mailer';
import { type AccountEvent, createSecurityEmail } from './texts';

/** How many e-mails per hour are sent about each kind of event. Further events are put together in a later e-mail. */
const LETTERS_AN_HOUR = 3;
/** How many events one e-mail lists. */
const MOST_FACTS = 50;

interface Row {
  id: number;
  language: Language;
  fact: string;
  cause: string;
}

const OF_ONE = 'FROM owner_letters WHERE mail = ? AND deed = ?';

export class SecurityNotices {
  private readonly lately: RateLimiter;
  private readonly today: RateLimiter;
  private readonly underway = new Set<string>();
  private passing: Promise<void> | null = null;

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
    private readonly post: Mailer,
    kept: StoredRateLimiters,
    unlimited: boolean,
  ) {
    this.lately = kept.createLimiter('told lately', unlimited ? Infinity : LETTERS_AN_HOUR, HOUR);
    this.today = kept.createLimiter('told today', 1, DAY);
  }

  /** Adds a notice to the account's current address. Call this before the address changes. */
  tell({ id, mail }: Account, deed: AccountEvent, { ip, language }: ClientInfo, fact: string): void {
    const waiting = this.sql(`SELECT 1 ${OF_ONE}`).all(mail, deed).length;
    if (waiting > MOST_FACTS) return;
    const row = [id, mail, deed, language, waiting < MOST_FACTS ? fact : '[…]', clientAddressOf(ip), Date.now()];
    this.sql(
      'INSERT INTO owner_letters (account, mail, deed, language, fact, cause, at) VALUES (?, ?, ?, ?, ?, ?, ?)',
    ).run(row);
    // The e-mail is only sent after the current transaction has succeeded.
    queueMicrotask(() => void this.send(mail, deed).catch((error: unknown) => console.error(error)));
  }

  /** Sends all waiting notices that the limits allow. */
  sendPending(): Promise<void> {
    this.passing ??= this.sendWaiting()
      .catch((error: unknown) => console.error(error))
      .finally(() => (this.passing = null));
    return this.passing;
  }

  private async sendWaiting(): Promise<void> {
    // Notices that couldn't be sent for a week are deleted, because the mailbox probably no longer exists.
    this.sql('DELETE FROM owner_letters WHERE at < ?').run(Date.now() - WEEK);
    const waiting = this.sql<{ mail: string; deed: AccountEvent }>(
      'SELECT mail, deed FROM owner_letters GROUP BY mail, deed ORDER BY max(tried), min(id)',
    );
    for (const { mail, deed } of waiting.all()) {
      await letOthersIn();
      if (!this.db.open || !(await this.send(mail, deed))) return;
    }
  }

  /** Returns false if the mail server doesn't accept e-mails at the moment. */
  private async send(mail: string, deed: AccountEvent): Promise<boolean> {
    const name = `${deed} ${mail}`;
    if (this.underway.has(name) || this.lately.isLimitReached(name)) return true;
    const rows = this.sql<Row>(`SELECT id, language, fact, cause ${OF_ONE} ORDER BY id`).all(mail, deed);
    const last = rows.at(-1);
    const kind = this.today.isLimitReached(name) ? 'news' : 'firstNews';
    if (!last || !this.post.canNotify(kind, last.cause)) return true;

    this.underway.add(name);
    const facts = rows.map(({ fact }) => fact);
    const went = await this.post.tell(kind, last.cause, mail, createSecurityEmail(last.language, deed, facts));
    this.underway.delete(name);
    if (!this.db.open) return false;
    const change = went ? 'DELETE FROM owner_letters' : 'UPDATE owner_letters SET tried = 1';
    withoutDiskSync(this.db, () =>
      this.sql(`${change} WHERE mail = ? AND deed = ? AND id <= ?`).run(mail, deed, last.id),
    );
    if (!went) return false;
    for (const tally of [this.lately, this.today]) tally.add(name);
    return this.send(mail, deed);
  }
}
