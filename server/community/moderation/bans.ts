/** Stores which accounts are banned from writing, and their appeals. Each ban can be appealed once. */
import { DAY } from '../../../src/foundation/time/durations';
import type { DatabaseHandle } from '../../database/handle';

export interface Ban {
  account: string;
  reason: string;
  /** When the ban ends; null if it is permanent. If an admin has lifted the ban, this is the time of that decision. */
  until: number | null;
  appeal: string | null;
  status: 'new' | 'accepted' | 'rejected' | null;
  answer: string | null;
}

/** How long the app tells a user about an accepted appeal. */
const ACCEPTED_APPEAL_SHOWN_MS = 30 * DAY;
const SELECT_ACTIVE = 'SELECT * FROM bans WHERE NOT lifted AND (until IS NULL OR until > ?)';

export class BanStore {
  constructor(private readonly store: DatabaseHandle) {}

  findActive(account: string): Ban | undefined {
    return this.store.sql<Ban>(`${SELECT_ACTIVE} AND account = ?`).get(Date.now(), account);
  }

  /** Returns the account's latest ban, even if the ban has ended. */
  findLatest(account: string): Ban | undefined {
    return this.store.sql<Ban>('SELECT * FROM bans WHERE account = ?').get(account);
  }

  wasLiftedRecently(account: string): boolean {
    const { status, until } = this.findLatest(account) ?? {};
    return status === 'accepted' && (until ?? 0) > Date.now() - ACCEPTED_APPEAL_SHOWN_MS;
  }

  listAppealed(): Ban[] {
    return this.store.sql<Ban>(`${SELECT_ACTIVE} AND status = 'new'`).all(Date.now());
  }

  add(account: string, until: number | null, reason: string): void {
    this.store.sql('REPLACE INTO bans (account, reason, until) VALUES (?, ?, ?)').run(account, reason, until);
  }

  /** Ends a ban. If there is an appeal, it counts as accepted. */
  lift(account: string, answer: string | null = null): void {
    this.store
      .sql(
        `UPDATE bans SET lifted = 1, until = ?, status = iif(appeal IS NULL, NULL, 'accepted'), answer = ? WHERE account = ?`,
      )
      .run(Date.now(), answer, account);
  }

  saveAppeal(account: string, text: string): void {
    this.store.sql(`UPDATE bans SET appeal = ?, status = 'new' WHERE account = ?`).run(text, account);
  }

  rejectAppeal(account: string, answer: string | null): void {
    this.store.sql(`UPDATE bans SET status = 'rejected', answer = ? WHERE account = ?`).run(answer, account);
  }
}
